/*
 * Finds the one foreign key relationship that an embed of a request means. The schema's
 * relationships are narrowed to those that start at the given table and whose target name and hint
 * fit. One match is returned; none throws a 400, and several throw a 300 that lists them as
 * choices.
 */
import { RestError } from './errors'
import type { Embed } from './query'
import type { Relationship } from './foreign-keys'
import type { Schema } from './schema'

/**
 * The columns that hold the key, whichever side is near: those of `from` when it refers to `to`,
 * else those of `to`. A key of two columns gives `a,b`, without a space.
 */
const keyColumns = ({ columns, isReference }: Relationship) =>
  columns.map(([near, far]) => (isReference ? near : far)).join()

function isMeant(way: Relationship, { target, hint }: Pick<Embed, 'target' | 'hint'>): boolean {
  // A table may refer to itself. Its own name then means the children, the name of the key's column the parent.
  if (way.from === way.to) return target === (way.isReference ? keyColumns(way) : way.to)
  if (target === way.to) return hint === null || hint === way.constraint || hint === keyColumns(way)
  // The target may also be the constraint's name, or the key's column when `from` holds the key.
  // The hint plays no part then.
  return target === way.constraint || (way.isReference && target === keyColumns(way))
}

function describe({ constraint, from, to, columns, isReference, isMany }: Relationship) {
  // Side 0 collects the columns of `from`, side 1 those of `to`.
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
