/*
 * Decides from the method and name of a request which SQL statement answers it. `planCall` hands
 * over to a plan for a procedure, a read or a change, and each looks its name up in the schema.
 * Where rows are selected, the parameters become a `Level` and `selectSql` builds the query.
 * Changes and procedures with rows stand in a `with` clause, whose name then serves as the source
 * in place of the table.
 */
import { answerSql, type Form } from './answer'
import { deleteSql, insertSql, updateSql } from './changes'
import { RestError } from './errors'
import { rangeParameters, type Preferences } from './preferences'
import { callSql, readArguments } from './procedures'
import { parseQuery, type Level } from './query'
import type { Relation, Schema } from './schema'
import { openSource, rowsSql } from './select'
import { quote, type Statement } from './statement'

/** A request to a table ("pos_items") or a procedure ("rpc/start_shift"). */
export interface Call {
  method: string
  name: string
  parameters: URLSearchParams
  headers: Headers
  body: string
  preferences: Preferences
  schema: Schema
  statement: Statement
}

/** The SQL statement that does what the request asks, and returns the answer. */
export interface Plan {
  /**
   * Planning binds values in the call's `statement`, so this text has to be run by that same
   * object.
   */
  sql: string
  /** Null: it depends on how many rows are returned. */
  status: number | null
  offset: number
}

function findTable({ schema, name }: Call) {
  const table = schema.tables.get(name)
  if (table) return table
  throw new RestError(404, 'PGRST205', `Could not find the table 'public.${name}' in the schema cache`)
}

/**
 * HEAD and `return=minimal` win over a request for a single object.
 */
function formOf({ method, preferences }: Call, isObject = preferences.isSingle): Form {
  if (method === 'HEAD' || preferences.returnsNothing) return 'nothing'
  return isObject ? 'object' : 'list'
}

function selectSql(call: Call, relation: Relation, level: Level, from: string, form = formOf(call)): string {
  const source = openSource(call, relation, level, from)
  const total = call.preferences.countsAll ? `select count(*) ${source.from}` : null
  return answerSql(rowsSql(source), form, total)
}

function planRead(call: Call): Plan {
  const table = findTable(call)
  // The `Range` header goes first because later parameters overwrite earlier ones. `Range: 10-19`
  // with `limit=5` in the address gives offset 10 and limit 5.
  const level = parseQuery([...rangeParameters(call.headers), ...call.parameters])
  const sql = selectSql(call, table, level, `public.${quote(table.name)}`)
  return { sql, status: null, offset: level.offset }
}

function planChange(call: Call): Plan {
  const { method, body, parameters, preferences } = call
  const { returnsRows } = preferences
  const table = findTable(call)
  const level = parseQuery(parameters)
  const target = { ...call, table, returnsRows }
  const change =
    method === 'POST'
      ? insertSql(target, body, parameters, preferences)
      : method === 'PATCH'
        ? updateSql(target, body, level.conditions)
        : deleteSql(target, level.conditions)
  // All changed rows are returned, also those that no longer match the conditions.
  const answer = returnsRows
    ? selectSql(call, table, { ...level, conditions: [], limit: Infinity }, 'changed')
    : answerSql('select from changed', 'nothing', 'select count(*) from changed')
  const status = method === 'POST' ? 201 : returnsRows ? 200 : 204
  // PostgreSQL carries out a change in a `with` clause completely, even if the outer query reads
  // few of its rows or none.
  return { sql: `with changed as (${change}) ${answer}`, status, offset: 0 }
}

function planProcedure(call: Call): Plan {
  const { schema, statement, preferences } = call
  const { sent, rest } = readArguments(call)
  const { procedure, sql } = callSql(statement, schema, call.name.slice('rpc/'.length), sent)
  if (procedure.result === 'void') return { sql: answerSql(sql, 'nothing'), status: 204, offset: 0 }

  // A procedure that does not return a set answers with an object even when the headers do not ask
  // for one.
  const form = formOf(call, !procedure.returnsSet || preferences.isSingle)
  // A plain value has no columns to choose or filter, so `rest` is not used on this path.
  if (procedure.result === 'value') {
    return { sql: answerSql(sql, form, null, 'answer.value'), status: 200, offset: 0 }
  }
  const level = parseQuery([...rangeParameters(call.headers), ...rest])
  const answer = selectSql(call, procedure.rows, level, 'result', form)
  return { sql: `with result as (${sql}) ${answer}`, status: null, offset: level.offset }
}

export function planCall(call: Call): Plan {
  const { method, name } = call
  const isRead = method === 'GET' || method === 'HEAD'
  // Other methods on an `rpc/` name fall through, so PATCH looks it up as a table name.
  if (name.startsWith('rpc/') && (isRead || method === 'POST')) return planProcedure(call)
  if (isRead) return planRead(call)
  if (['POST', 'PATCH', 'DELETE'].includes(method)) return planChange(call)
  throw new RestError(405, 'PGRST117', `Unsupported HTTP method: ${method}`)
}
