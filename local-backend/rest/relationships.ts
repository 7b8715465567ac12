import { RestError } from './errors'
import type { Embed } from './query'
import type { Key, Schema, TableRow } from './schema'

/** One direction along a foreign key: from the rows of one table to those of another. */
export interface Relationship {
  constraint: string
  from: string
  to: string
  /** Pairs of equal columns: [of `from`, of `to`]. */
  columns: [string, string][]
  /** Whether `from` holds the key. */
  isReference: boolean
  isMany: boolean
}

/** The table itself, and the views that show all its columns: they are embedded as the table is. */
function namesOf(table: TableRow, tables: TableRow[]): string[] {
  const views = tables.filter(({ sources, columns }) => {
    const shown = new Set(columns.map(({ name }) => name))
    return sources.includes(table.name) && table.columns.every(({ name }) => shown.has(name))
  })
  return [table, ...views].map(({ name }) => name)
}

function waysAlong(key: Key, from: string, to: string, isUnique: boolean): Relationship[] {
  const constraint = key.name
  const pairs = key.columns.map((near, index) => [near, key.target_columns[index]!] as const)
  return [
    {
      constraint,
      from,
      to,
      columns: pairs.map(([near, far]) => [near, far]),
      isReference: true,
      isMany: false,
    },
    {
      constraint,
      from: to,
      to: from,
      columns: pairs.map(([near, far]) => [far, near]),
      isReference: false,
      isMany: !isUnique,
    },
  ]
}

export function relationshipsOf(tables: TableRow[]): Relationship[] {
  return tables.flatMap((table) =>
    table.keys.flatMap((key) => {
      const target = tables.find(({ name }) => key.kind === 'f' && name === key.target)
      if (!target) return []
      const isUnique = table.keys.some(
        ({ kind, columns }) => kind !== 'f' && columns.every((column) => key.columns.includes(column)),
      )
      return namesOf(table, tables).flatMap((from) =>
        namesOf(target, tables).flatMap((to) => waysAlong(key, from, to, isUnique)),
      )
    }),
  )
}

const keyColumns = ({ columns, isReference }: Relationship) =>
  columns.map(([near, far]) => (isReference ? near : far)).join()

function isMeant(way: Relationship, { target, hint }: Pick<Embed, 'target' | 'hint'>): boolean {
  // A table in itself: by its name the children, by the column of the key the parent.
  if (way.from === way.to) return target === (way.isReference ? keyColumns(way) : way.to)
  if (target === way.to) return hint === null || hint === way.constraint || hint === keyColumns(way)
  return target === way.constraint || (way.isReference && target === keyColumns(way))
}

function describe({ constraint, from, to, columns, isReference, isMany }: Relationship) {
  const [near, far] = [0, 1].map((side) => columns.map((pair) => pair[side]).join(', '))
  return {
    cardinality: isReference ? 'many-to-one' : isMany ? 'one-to-many' : 'one-to-one',
    embedding: `${from} with ${to}`,
    relationship: `${constraint} using ${from}(${near}) and ${to}(${far})`,
  }
}

export function findRelationship(schema: Schema, from: string, embed: Embed): Relationship {
  const ways = schema.relationships.filter((way) => way.from === from && isMeant(way, embed))
  if (ways.length === 1) return ways[0]!
  const { target, hint } = embed
  if (ways.length === 0) {
    const searched = `Searched for a foreign key relationship between '${from}' and '${target}'`
    throw new RestError(
      400,
      'PGRST200',
      `Could not find a relationship between '${from}' and '${target}' in the schema cache`,
      `${searched}${hint ? ` using the hint '${hint}'` : ''} in the schema 'public', but no matches were found.`,
    )
  }
  const choices = ways.map((way) => `'${target}!${way.constraint}'`).join(', ')
  throw new RestError(
    300,
    'PGRST201',
    `Could not embed because more than one relationship was found for '${from}' and '${target}'`,
    ways.map(describe),
    `Try changing '${target}' to one of the following: ${choices}. Find the desired relationship in the 'details' key.`,
  )
}
