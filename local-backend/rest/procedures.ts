/*
 * Finds the procedure that fits the name and arguments of a call and writes the SQL that calls it.
 * `readArguments` first separates arguments from parameters that shape the answer, and `callSql`
 * then matches the names against the schema and builds the call. Values are bound in the
 * statement, while the names and types in the SQL text come after a match with the schema.
 */
import { isCondition } from './conditions'
import { parseBody, RestError } from './errors'
import type { Procedure, Schema } from './schema'
import { quote, type Statement } from './statement'

/** The arguments of a call, in a JSON body or as texts in the address. */
type Arguments = { body: string } | { texts: [string, string][] }

interface Sent {
  method: string
  parameters: URLSearchParams
  body: string
}

/**
 * The anchors belong to the first alternative alone, so a dot anywhere in a key is enough:
 * `items.limit` shapes the answer.
 */
const SHAPES_ANSWER = /^(select|order|limit|offset|and|or|not\.and|not\.or)$|\./

/** In an address, arguments are among the parameters that choose and order the rows. */
export function readArguments({ method, parameters, body }: Sent) {
  const entries = [...parameters]
  // With POST the arguments are in the body, so the whole address is left for shaping the rows. An
  // empty body counts as `{}`, a call without arguments.
  if (method === 'POST') return { sent: { body: body || '{}' }, rest: entries }
  const shapes = ([key, text]: [string, string]) => SHAPES_ANSWER.test(key) || isCondition(text)
  return {
    sent: { texts: entries.filter((entry) => !shapes(entry)) },
    rest: entries.filter(shapes),
  }
}

/**
 * A body of `null` gives no names, and invalid JSON is refused by `parseBody`.
 */
const namesOf = (sent: Arguments) =>
  'body' in sent ? Object.keys(parseBody(sent.body) ?? {}) : sent.texts.map(([name]) => name)

function findProcedure(schema: Schema, name: string, names: string[]): Procedure {
  // Each sent name must exist and each required argument must be sent. With `a` required and `b`
  // optional, `a` alone fits but `b` alone does not.
  const found = schema.procedures.filter(
    (procedure) =>
      procedure.name === name &&
      names.every((argument) => procedure.args.some((arg) => arg.name === argument)) &&
      procedure.args.every((arg) => arg.isOptional || names.includes(arg.name)),
  )
  if (found.length === 1) return found[0]!
  if (found.length > 1) {
    const choices = found.map(
      ({ args }) => `public.${name}(${args.map((a) => `${a.name} => ${a.type}`).join(', ')})`,
    )
    throw new RestError(
      300,
      'PGRST203',
      `Could not choose the best candidate function between: ${choices.join(', ')}`,
      null,
      'Try renaming the parameters or the function itself in the database so function overloading can be resolved',
    )
  }
  const list = names.join(', ')
  const call = names.length > 0 ? `public.${name}(${list})` : `public.${name} without parameters`
  const searched = names.length > 0 ? `public.${name} with parameters ${list}` : call
  throw new RestError(
    404,
    'PGRST202',
    `Could not find the function ${call} in the schema cache`,
    `Searched for the function ${searched} or with a single unnamed json/jsonb parameter, but no matches were found in the schema cache.`,
  )
}

/** The arguments as one row, with the types that the procedure wants. */
function argumentsSql(statement: Statement, { args }: Procedure, sent: Arguments): string {
  // The lookup cannot miss, because `findProcedure` accepted the procedure only if it has all the
  // sent names.
  const typeOf = (name: string) => args.find((argument) => argument.name === name)!.type
  if ('body' in sent) {
    // The body is bound as a whole, and this column list tells PostgreSQL which keys to read and
    // as what types.
    const record = namesOf(sent).map((name) => `${quote(name)} ${typeOf(name)}`)
    return `json_to_record(${statement.bind(sent.body)}::json) as sent (${record.join(', ')})`
  }
  const values = sent.texts.map(
    ([name, text]) => `cast(${statement.bind(text)} as ${typeOf(name)}) as ${quote(name)}`,
  )
  return `(select ${values.join(', ')}) as sent`
}

/** The call, with its result as rows. A single value is in the column "value". */
export function callSql(statement: Statement, schema: Schema, name: string, sent: Arguments) {
  const names = namesOf(sent)
  const procedure = findProcedure(schema, name, names)
  // Passing by name lets arguments that were left out take their defaults.
  const passed = names.map((argument) => `${quote(argument)} => sent.${quote(argument)}`)
  const call = `public.${quote(name)}(${passed.join(', ')}) as value`
  // The call can read from `sent` because a function in a FROM clause may refer to items before
  // it. Without arguments that row is dropped, as its column list would be empty.
  const source = names.length > 0 ? `${argumentsSql(statement, procedure, sent)}, ${call}` : call
  return { procedure, sql: `select value.* from ${source}` }
}
