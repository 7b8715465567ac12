import { isCondition } from './conditions'
import { parseBody, RestError } from './errors'
import type { Procedure, Schema } from './schema'
import { quote, type Statement } from './statement'

/** The arguments as they came: in a JSON body, or as texts in the address. */
type Arguments = { body: string } | { texts: [string, string][] }

interface Sent {
  method: string
  parameters: URLSearchParams
  body: string
}

const SHAPES_ANSWER = /^(select|order|limit|offset|and|or|not\.and|not\.or)$|\./

/** In an address, arguments stand between the parameters that choose and order the answer's rows. */
export function readArguments({ method, parameters, body }: Sent) {
  const entries = [...parameters]
  if (method === 'POST') return { given: { body: body || '{}' }, rest: entries }
  const shapes = ([key, text]: [string, string]) => SHAPES_ANSWER.test(key) || isCondition(text)
  return {
    given: { texts: entries.filter((entry) => !shapes(entry)) },
    rest: entries.filter(shapes),
  }
}

const namesOf = (given: Arguments) =>
  'body' in given ? Object.keys(parseBody(given.body) ?? {}) : given.texts.map(([name]) => name)

function findProcedure(schema: Schema, name: string, given: string[]): Procedure {
  const found = schema.procedures.filter(
    (procedure) =>
      procedure.name === name &&
      given.every((argument) => procedure.args.some((known) => known.name === argument)) &&
      procedure.args.every((known) => known.isOptional || given.includes(known.name)),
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
  const names = given.join(', ')
  const call = given.length > 0 ? `public.${name}(${names})` : `public.${name} without parameters`
  const searched = given.length > 0 ? `public.${name} with parameters ${names}` : call
  throw new RestError(
    404,
    'PGRST202',
    `Could not find the function ${call} in the schema cache`,
    `Searched for the function ${searched} or with a single unnamed json/jsonb parameter, but no matches were found in the schema cache.`,
  )
}

/** The arguments as one row, each read as the type that the procedure wants. */
function givenSql(statement: Statement, { args }: Procedure, given: Arguments): string {
  const typeOf = (name: string) => args.find((argument) => argument.name === name)!.type
  if ('body' in given) {
    const record = namesOf(given).map((name) => `${quote(name)} ${typeOf(name)}`)
    return `json_to_record(${statement.bind(given.body)}::json) as given (${record.join(', ')})`
  }
  const values = given.texts.map(
    ([name, text]) => `cast(${statement.bind(text)} as ${typeOf(name)}) as ${quote(name)}`,
  )
  return `(select ${values.join(', ')}) as given`
}

/** The call, with its answer as rows; a single value is the column "value". */
export function callSql(statement: Statement, schema: Schema, name: string, given: Arguments) {
  const names = namesOf(given)
  const procedure = findProcedure(schema, name, names)
  const passed = names.map((argument) => `${quote(argument)} => given.${quote(argument)}`)
  const call = `public.${quote(name)}(${passed.join(', ')}) as value`
  const source = names.length > 0 ? `${givenSql(statement, procedure, given)}, ${call}` : call
  return { procedure, sql: `select value.* from ${source}` }
}
