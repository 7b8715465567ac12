/*
 * Parses the parameters of a request into a tree of `Level` objects, one for the table and one for
 * each embed. `parseQuery` reads `select` first, which creates the tree through `parseItem` and
 * `parseItems` calling each other for nested brackets. The remaining parameters are then added to
 * the level that their dotted key leads to. Malformed or misplaced input ends in a `RestError`.
 */
import { parseCondition, parseGroup, type Condition } from './conditions'
import { RestError } from './errors'
import { parseField, type Field } from './field'
import { Scanner } from './scanner'

/** Never returns more rows, neither of the table nor of one that is embedded in it. */
const MOST_ROWS = 1000

export interface Output {
  name: string
  field: Field
  cast: string | null
}

export interface OrderTerm {
  field: Field
  direction: string
}

/** What the request asks of one table: its own or an embedded one. */
export interface Level {
  /**
   * An empty list is possible: `items()` embeds a table without choosing any column.
   */
  outputs: (Output | '*')[]
  embeds: Embed[]
  conditions: Condition[]
  order: OrderTerm[]
  limit: number
  offset: number
}

export interface Embed {
  name: string
  /** A table, or the key or column that leads to one. */
  target: string
  hint: string | null
  /** True when rows without a match are left out. */
  isInner: boolean
  level: Level
}

const emptyLevel = (): Level => ({
  outputs: [],
  embeds: [],
  conditions: [],
  order: [],
  limit: MOST_ROWS,
  offset: 0,
})

function parseItem(scanner: Scanner, level: Level) {
  if (scanner.skip('*')) {
    level.outputs.push('*')
    return
  }
  let target = scanner.name()
  // The lookahead keeps a cast from passing for an alias: `price::text` has none, while
  // `total:price::text` has `total`. Without a match the result is null.
  const alias = scanner.match(/:(?!:)/y) && target
  if (alias !== null) target = scanner.name()

  const marks: string[] = []
  while (scanner.skip('!')) marks.push(scanner.name())
  if (scanner.skip('(')) {
    // The marks may come in either order. `team_members!inner!created_by` has the hint
    // `created_by` and is also inner.
    const hint = marks.find((mark) => mark !== 'inner' && mark !== 'left') ?? null
    const isEmpty = scanner.skip(')')
    const embedded = isEmpty ? emptyLevel() : parseItems(scanner)
    if (!isEmpty) scanner.expect(')')
    level.embeds.push({
      name: alias ?? target,
      target,
      hint,
      isInner: marks.includes('inner'),
      level: embedded,
    })
    return
  }

  const field = parseField(scanner, target)
  const cast = scanner.skip('::') ? (scanner.match(/\w+/y)?.[0] ?? scanner.fail('a type')) : null
  // Without an alias, the last key of a JSON path names the output, so `permissions->pos->>delete`
  // appears as `delete`.
  level.outputs.push({ name: alias ?? field.path.at(-1)?.key ?? field.column, field, cast })
}

function parseItems(scanner: Scanner): Level {
  const level = emptyLevel()
  do parseItem(scanner, level)
  while (scanner.skip(','))
  return level
}

function parseOrder(text: string): OrderTerm[] {
  const scanner = new Scanner(text, 'order')
  const terms: OrderTerm[] = []
  do {
    const field = parseField(scanner)
    const direction = scanner.match(/\.(asc|desc)/y)?.[1] ?? 'asc'
    const nulls = scanner.match(/\.nulls(first|last)/y)?.[1]
    // `price.desc.nullslast` becomes `desc nulls last`. Nothing but the words matched above gets
    // into this text.
    terms.push({ field, direction: nulls ? `${direction} nulls ${nulls}` : direction })
  } while (scanner.skip(','))
  scanner.end()
  return terms
}

function parseCount(text: string): number {
  const count = Number(text)
  // Fractions, words and numbers beyond the safe integers stop here with 400. A negative number
  // goes on to 416, for example `Range: 10-5`, which asks for a limit of -4.
  if (!Number.isSafeInteger(count)) throw new RestError(400, 'PGRST100', `"${text}" is not a number of rows`)
  if (count >= 0) return count
  const details = 'Limit should be greater than or equal to zero.'
  throw new RestError(416, 'PGRST103', 'Requested range not satisfiable', details)
}

function findLevel(top: Level, path: string[]): Level {
  // Each step goes one embed deeper, and an empty path stays at the top. The name in the answer is
  // tried before the target, so an alias wins over a table of the same name.
  return path.reduce((level, name) => {
    const embed =
      level.embeds.find((candidate) => candidate.name === name) ??
      level.embeds.find((candidate) => candidate.target === name)
    if (embed) return embed.level
    const hint = `Verify that '${name}' is included in the 'select' query parameter.`
    throw new RestError(400, 'PGRST108', `'${name}' is not an embedded resource in this request`, null, hint)
  }, top)
}

/** These parameters apply to the whole request. */
const NOT_OF_A_LEVEL = new Set(['select', 'columns', 'on_conflict'])

/** `saved_order_items.status=eq.pending` belongs to the embedded level of that name. */
function addParameter(top: Level, key: string, text: string) {
  // Splits at dots outside double quotes, so a quoted name may contain dots.
  // `saved_order_items.status` leaves `status` as the last part and one step of path.
  const path = key.match(/(?:"[^"]*"|[^."])+/g) ?? []
  const last = path.pop() ?? ''
  if (last === 'and' || last === 'or') {
    const isNegated = path.at(-1) === 'not'
    // `not` is part of the operator and must go before the path is followed, or it would be taken
    // for an embed.
    if (isNegated) path.pop()
    findLevel(top, path).conditions.push(parseGroup(last, isNegated, text))
    return
  }
  const level = findLevel(top, path)
  if (last === 'order') level.order = parseOrder(text)
  else if (last === 'limit') level.limit = Math.min(parseCount(text), MOST_ROWS)
  else if (last === 'offset') level.offset = parseCount(text)
  else {
    const scanner = new Scanner(last, 'column')
    const field = parseField(scanner)
    scanner.end()
    level.conditions.push(parseCondition(field, text))
  }
}

export function parseQuery(parameters: Iterable<[string, string]>): Level {
  // The parameters are gone through twice, and an iterable may allow that only once.
  const entries = [...parameters]
  const select = entries.find(([key]) => key === 'select')?.[1] || '*'
  const scanner = new Scanner(select, 'select parameter')
  const top = parseItems(scanner)
  scanner.end()
  // This has to follow the parsing of `select`, wherever that stands in the address, because the
  // embedded levels must exist before a key can lead to them.
  for (const [key, text] of entries) {
    if (!NOT_OF_A_LEVEL.has(key)) addParameter(top, key, text)
  }
  return top
}
