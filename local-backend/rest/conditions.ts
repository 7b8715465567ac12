/*
 * Parses the filters of a request into conditions, a tree of tests and of `and`/`or` groups. A
 * parameter named after its column holds one test, while `or` and `and` hold a list in parentheses
 * that may nest. Both ways share parseTest and differ in where a value ends. No SQL is written
 * here, only the tables of operators and states for it are kept.
 */
import { parseField, type Field } from './field'
import { Scanner } from './scanner'

export const COMPARISONS = {
  eq: '=',
  neq: '<>',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  like: 'like',
  ilike: 'ilike',
  match: '~',
  imatch: '~*',
  isdistinct: 'is distinct from',
  cs: '@>',
  cd: '<@',
  ov: '&&',
} as const

export const STATES = {
  null: 'null',
  not_null: 'not null',
  true: 'true',
  false: 'false',
  unknown: 'unknown',
} as const

type Test =
  | { operator: keyof typeof COMPARISONS; value: string }
  | { operator: 'is'; value: keyof typeof STATES }
  | { operator: 'in'; value: string[] }

export type Condition = { isNegated: boolean } & (
  { kind: 'test'; field: Field; test: Test } | { kind: 'and' | 'or'; parts: Condition[] }
)

const OPERATORS = ['is', 'in', ...Object.keys(COMPARISONS)].join('|')
/**
 * The dot must belong to the pattern. Since `gt` is tried before `gte`, `gte.5` would otherwise be
 * read as `gt`.
 */
const OPERATOR = new RegExp(`(${OPERATORS})\\.`, 'y')
const CONDITION = new RegExp(`^(not\\.)?(${OPERATORS})\\.`)

export const isCondition = (text: string) => CONDITION.test(text)

const REST = /[^]*/y
/** Inside `or=(...)` a value ends at the next comma or parenthesis, unless it is an array or an object. */
const PART = /\{[^{}]*\}|[^,)]*/y
const LIST_ELEMENT = /[^,)]*/y

function parseList(scanner: Scanner): string[] {
  scanner.expect('(')
  // Without this, `in.()` would be a list of one empty text, because LIST_ELEMENT also matches
  // nothing.
  if (scanner.skip(')')) return []
  const elements: string[] = []
  do elements.push(scanner.element(LIST_ELEMENT))
  while (scanner.skip(','))
  scanner.expect(')')
  return elements
}

/**
 * The caller supplies parseValue, because only it knows where a value ends. Lists bring their own
 * parentheses and are read alike in both places.
 */
function parseTest(scanner: Scanner, parseValue: () => string): Test {
  const operator = scanner.match(OPERATOR)?.[1] ?? scanner.fail('an operator (eq, gt, ...)')
  if (operator === 'in') return { operator, value: parseList(scanner) }
  const value = parseValue()
  if (operator !== 'is') return { operator: operator as keyof typeof COMPARISONS, value }
  const state = value.toLowerCase()
  // Upper case is accepted, as in `is.NULL`. `hasOwn` keeps inherited names such as `constructor`
  // from passing as states.
  if (!Object.hasOwn(STATES, state)) scanner.fail('null, not_null, true, false or unknown')
  return { operator, value: state as keyof typeof STATES }
}

/** `eq.5`, `not.in.(1,2)`: the value of a parameter that is named after its column. */
export function parseCondition(field: Field, text: string): Condition {
  const scanner = new Scanner(text, 'filter')
  const isNegated = scanner.skip('not.')
  // The whole rest is the value, so `eq.a,b` compares with `a,b`. REST also matches an empty text,
  // so `eq.` has a value too.
  const test = parseTest(scanner, () => scanner.match(REST)![0])
  scanner.end()
  return { kind: 'test', isNegated, field, test }
}

/** `(a.eq.1,not.and(b.gt.2,c.is.null))`: the value of `or` and `and`. */
export function parseGroup(kind: 'and' | 'or', isNegated: boolean, text: string): Condition {
  const scanner = new Scanner(text, 'logic tree')
  const parts = parseParts(scanner)
  scanner.end()
  return { kind, isNegated, parts }
}

/**
 * Calls itself through parsePart for nested groups. `(a.eq.1,not.and(b.gt.2,c.is.null))` gives two
 * parts: a test, and a negated group with two tests.
 */
function parseParts(scanner: Scanner): Condition[] {
  const parts: Condition[] = []
  scanner.expect('(')
  do parts.push(parsePart(scanner))
  while (scanner.skip(','))
  scanner.expect(')')
  return parts
}

function parsePart(scanner: Scanner): Condition {
  // The parenthesis is only looked at, since parseParts expects to read it. A column called `or`
  // still works: in `or.eq.1` no parenthesis follows, so it is read as a field.
  const group = scanner.match(/(not\.)?(and|or)(?=\()/y)
  if (group) {
    return { kind: group[2] as 'and' | 'or', isNegated: group[1] !== undefined, parts: parseParts(scanner) }
  }
  const field = parseField(scanner)
  scanner.expect('.')
  const isNegated = scanner.skip('not.')
  // PART stops at the comma or parenthesis that ends this part, which is left for parseParts to
  // read.
  return { kind: 'test', isNegated, field, test: parseTest(scanner, () => scanner.element(PART)) }
}
