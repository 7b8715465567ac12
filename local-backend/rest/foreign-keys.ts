export interface Column {
  name: string
  type: string
  /** The expression of its default. */
  default: string | null
}

/** A key of a table: primary, unique or foreign. */
export interface Key {
  name: string
  kind: 'p' | 'u' | 'f'
  columns: string[]
  target: string | null
  target_columns: string[]
}

export interface TableRow {
  name: string
  columns: Column[]
  keys: Key[]
  /** The tables that a view reads. */
  sources: string[]
}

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

/** The table and the views that show all its columns. They can be embedded like the table. */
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
