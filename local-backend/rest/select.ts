/*
 * Builds the SQL that reads a request's rows together with their embedded tables. A level first
 * gets its `from ... where ...`, then its columns, order and page around that, and each embed
 * repeats both steps for its own level, so the SQL nests as the request does. All levels share one
 * Statement, which keeps table aliases distinct and numbers the bound values in the order in which
 * the text is built.
 */
import { COMPARISONS, STATES, type Condition } from './conditions'
import { RestError } from './errors'
import type { Field } from './field'
import type { Embed, Level, Output } from './query'
import { findRelationship } from './relationships'
import type { Relation, Schema } from './schema'
import { quote, type Statement } from './statement'

interface Context {
  schema: Schema
  statement: Statement
}

/** An embedded or top level of the request, with the rows that it reads: `from ... where ...`. */
interface Source extends Context {
  relation: Relation
  alias: string
  level: Level
  from: string
}

type Scope = Omit<Source, 'level' | 'from'>

function columnOf(relation: Relation, name: string) {
  const column = relation.columns.get(name)
  if (!column) throw new RestError(400, '42703', `column ${relation.name}.${name} does not exist`)
  return column
}

function fieldSql({ relation, alias, statement }: Scope, { column, path }: Field): string {
  const start = `${alias}.${quote(columnOf(relation, column).name)}`
  const steps = path.map(({ key, asText }) => {
    // A whole number stays in the text, where Postgres reads it as a place in an array; other keys
    // are bound as texts. With nothing bound before, `permissions->list->1->>x` becomes
    // `(t1."permissions" -> $1::text -> 1 ->> $2::text)`.
    const place = /^-?\d+$/.test(key) ? key : `${statement.bind(key)}::text`
    return ` ${asText ? '->>' : '->'} ${place}`
  })
  return steps.length > 0 ? `(${start}${steps.join('')})` : start
}

/**
 * The list is bound as one value: `a"b` and `x` give `{"a\"b","x"}`. An empty list gives `{}`,
 * which equals no value.
 */
const arrayLiteral = (values: string[]) =>
  `{${values.map((value) => `"${value.replace(/["\\]/g, '\\$&')}"`).join()}}`

export function conditionSql(scope: Scope, condition: Condition): string {
  const not = condition.isNegated ? 'not ' : ''
  // The kind of a group is itself the SQL word between its parts. The parentheses keep a nested
  // group, and a `not` before it, together.
  if (condition.kind !== 'test') {
    const parts = condition.parts.map((part) => conditionSql(scope, part))
    return `${not}(${parts.join(` ${condition.kind} `)})`
  }
  const field = fieldSql(scope, condition.field)
  const { operator, value } = condition.test
  if (operator === 'is') return `${not}(${field} is ${STATES[value]})`
  if (operator === 'in') return `${not}(${field} = any (${scope.statement.bind(arrayLiteral(value))}))`
  // Only in these two does a star stand for any characters: `jui*` is sent as `jui%`.
  const isPattern = operator === 'like' || operator === 'ilike'
  const bound = scope.statement.bind(isPattern ? value.replaceAll('*', '%') : value)
  return `${not}(${field} ${COMPARISONS[operator]} ${bound})`
}

/** `link` connects the rows to those of the level above. */
export function openSource(
  context: Context,
  relation: Relation,
  level: Level,
  table: string,
  link: (alias: string) => string[] = () => [],
): Source {
  const alias = context.statement.alias()
  const scope = { schema: context.schema, statement: context.statement, relation, alias }
  // An inner embed also filters this level: a row stays only if its embed finds a row. embedSql
  // opens the same embed again, with an alias and bound values of its own.
  const conditions = [
    ...link(alias),
    ...level.conditions.map((condition) => conditionSql(scope, condition)),
    ...level.embeds
      .filter(({ isInner }) => isInner)
      .map((embed) => `exists (select ${openEmbed(scope, embed).source.from})`),
  ]
  const where = conditions.length > 0 ? ` where ${conditions.join(' and ')}` : ''
  return { ...scope, level, from: `from ${table} as ${alias}${where}` }
}

function openEmbed(outer: Scope, embed: Embed) {
  const way = findRelationship(outer.schema, outer.relation.name, embed)
  const table = outer.schema.tables.get(way.to)!
  // Variations embedded in items are linked by `t2."item_id" = t1."id"`. A key of several columns
  // adds one condition for each pair.
  const source = openSource(outer, table, embed.level, `public.${quote(table.name)}`, (inner) =>
    way.columns.map(([near, far]) => `${inner}.${quote(far)} = ${outer.alias}.${quote(near)}`),
  )
  return { source, isMany: way.isMany }
}

/** `saved_order_items(count)` is the number of rows, unless a column has that name. */
const isCount = (relation: Relation, output: Output | '*') =>
  output !== '*' && output.field.column === 'count' && !relation.columns.has('count')

function outputSql(scope: Scope, output: Output | '*'): string {
  if (output === '*') return `${scope.alias}.*`
  const value = isCount(scope.relation, output) ? 'count(*)' : fieldSql(scope, output.field)
  return `${output.cast ? `cast(${value} as ${output.cast})` : value} as ${quote(output.name)}`
}

function embedSql(outer: Scope, embed: Embed): string {
  const { source, isMany } = openEmbed(outer, embed)
  const rows = `(${rowsSql(source)}) as embedded`
  // Without rows, the many side gives an empty list and the single side null.
  const value = isMany
    ? `coalesce((select json_agg(embedded.*) from ${rows}), '[]')`
    : `(select to_json(embedded.*) from ${rows})`
  return `${value} as ${quote(embed.name)}`
}

function pageSql(source: Source): string {
  const { order, limit, offset } = source.level
  const terms = order.map(({ field, direction }) => `${fieldSql(source, field)} ${direction}`)
  return [
    terms.length > 0 ? ` order by ${terms.join(', ')}` : '',
    limit < Infinity ? ` limit ${limit}` : '',
    offset > 0 ? ` offset ${offset}` : '',
  ].join('')
}

/** Filters, sorts and limits the rows first, so that only the returned ones read their embedded tables. */
export function rowsSql(source: Source): string {
  const { alias, level, relation } = source
  // An embed that selects nothing adds no column here, though it can still filter through
  // openSource.
  const outputs = [
    ...level.outputs.map((output) => outputSql(source, output)),
    ...level.embeds
      .filter(({ level: embedded }) => embedded.outputs.length + embedded.embeds.length > 0)
      .map((embed) => embedSql(source, embed)),
  ]
  // A limit would make count(*) count only the page, so a level that counts has none.
  const counts = level.outputs.some((output) => isCount(relation, output))
  const page = counts ? '' : pageSql(source)
  // The inner select gets the alias of the table it reads, so columns and links written with that
  // alias also hold outside it.
  return `select ${outputs.join(', ')} from (select ${alias}.* ${source.from}${page}) as ${alias}`
}
