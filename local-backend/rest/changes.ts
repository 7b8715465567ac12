/*
 * Turns the body and the conditions of a write request into one SQL statement. The body is parsed
 * here only to learn its shape and its columns, while Postgres reads the values from the bound
 * text. Names of columns must exist in the schema and are quoted before they enter the SQL. The
 * builders share the target's statement, which collects the bound values and hands out aliases.
 */
import type { Condition } from './conditions'
import { parseBody, RestError } from './errors'
import type { Preferences } from './preferences'
import { Scanner } from './scanner'
import type { Column } from './foreign-keys'
import type { Schema, Table } from './schema'
import { conditionSql } from './select'
import { quote, type Statement } from './statement'

interface Target {
  schema: Schema
  statement: Statement
  table: Table
  /** Whether the changed rows are returned. If not, no right to read them is needed. */
  returnsRows: boolean
}

type Row = Record<string, unknown>

/**
 * `typeof` says `object` for null and lists too, so both are ruled out by hand.
 */
const isRow = (row: unknown): row is Row => typeof row === 'object' && row !== null && !Array.isArray(row)

function parseRows(body: string): { rows: Row[]; isList: boolean } {
  const content = parseBody(body)
  const isList = Array.isArray(content)
  const rows: unknown[] = isList ? content : [content]
  // An empty list passes, as `every` holds when there is nothing to test.
  if (!rows.every(isRow)) throw new RestError(400, 'PGRST102', 'All rows must be objects')
  return { rows, isList }
}

function parseNames(text: string): string[] {
  const scanner = new Scanner(text, 'list of columns')
  const names: string[] = []
  do names.push(scanner.name())
  while (scanner.skip(','))
  scanner.end()
  return names
}

function findColumns(table: Table, names: string[]): Column[] {
  return names.map((name) => {
    // The first unknown name refuses the whole request, before any SQL is run.
    const column = table.columns.get(name)
    if (column) return column
    const message = `Could not find the '${name}' column of '${table.name}' in the schema cache`
    throw new RestError(400, 'PGRST204', message)
  })
}

const listOf = (names: string[]) => names.map(quote).join(', ')
/**
 * Gives, for example, `"id" uuid, "name" text`. The types make Postgres convert the values, so one
 * that does not fit fails there.
 */
const recordOf = (columns: Column[]) => columns.map(({ name, type }) => `${quote(name)} ${type}`).join(', ')
/**
 * The constant still yields one row for each changed row, so they can be counted.
 */
const returning = (alias: string, { returnsRows }: Target) =>
  `returning ${returnsRows ? `${alias}.*` : '1 as changed'}`

/** Postgres reads the body as it came, so that no digit of an amount gets lost. */
export function insertSql(
  target: Target,
  body: string,
  parameters: URLSearchParams,
  { onDuplicate, fillsDefaults }: Preferences,
): string {
  const { statement, table } = target
  const { rows, isList } = parseRows(body)
  const named = parameters.get('columns')
  // Without the `columns` parameter the keys of the first row decide. For
  // `[{"a":1},{"a":2,"b":3}]` only a is written, unless `columns` names b as well.
  const columns = findColumns(table, named ? parseNames(named) : Object.keys(rows[0] ?? {}))
  const names = columns.map(({ name }) => name)
  // The SQL expects a list, so a single object is wrapped as text, without parsing and writing it
  // anew.
  const rowsJson = statement.bind(isList ? body : `[${body}]`)
  const values = columns.map((column) => {
    const value = `sent.${quote(column.name)}`
    if (!fillsDefaults || column.default === null) return value
    // `->` gives SQL null only when the key is missing, and a JSON null when the row says null.
    // With a default of 10, `{}` leads to 10, but `{"level":null}` stays null.
    return `case when source.row -> ${statement.bind(column.name)}::text is null then ${column.default} else ${value} end`
  })
  const alias = statement.alias()
  // Parts that do not apply are false or empty and are filtered out. Without columns,
  // `json_to_record` must go as well, since Postgres accepts no empty column definition list.
  return [
    `insert into public.${quote(table.name)} as ${alias}`,
    names.length > 0 && `(${listOf(names)})`,
    `select ${values.join(', ')} from json_array_elements(${rowsJson}::json) as source (row)`,
    names.length > 0 && `, json_to_record(source.row) as sent (${recordOf(columns)})`,
    onDuplicate && conflictSql(table, parameters.get('on_conflict'), names, onDuplicate),
    returning(alias, target),
  ]
    .filter(Boolean)
    .join(' ')
}

function conflictSql(table: Table, on: string | null, names: string[], action: 'merge' | 'ignore'): string {
  const key = on ? findColumns(table, parseNames(on)).map(({ name }) => name) : table.primaryKey
  // Without a key no conflict can be named, so the statement remains a plain insert.
  if (key.length === 0) return ''
  // `excluded` is Postgres's name for the row that met the conflict. Only columns that were sent
  // are overwritten, and the others keep their stored values.
  const changes = names.map((name) => `${quote(name)} = excluded.${quote(name)}`)
  // Without columns, merging would leave an empty `set` list, which is no valid SQL. Doing nothing
  // has the same effect.
  const merges = action === 'merge' && changes.length > 0
  return `on conflict (${listOf(key)}) do ${merges ? `update set ${changes.join(', ')}` : 'nothing'}`
}

function whereSql(verb: string, target: Target, alias: string, conditions: Condition[]): string {
  // Like the hosted interface, this refuses to change a whole table at once.
  if (conditions.length === 0) throw new RestError(400, '21000', `${verb} requires a WHERE clause`)
  // The alias ties the conditions to the table being changed. In an update, `sent` can have
  // columns of the same names.
  const scope = { ...target, relation: target.table, alias }
  return `where ${conditions.map((condition) => conditionSql(scope, condition)).join(' and ')}`
}

export function updateSql(target: Target, body: string, conditions: Condition[]): string {
  const { statement, table } = target
  const columns = findColumns(table, Object.keys(parseRows(body).rows[0] ?? {}))
  // An empty object changes nothing, and `set` cannot be empty. This query has the table's columns
  // but no rows.
  if (columns.length === 0) return `select * from public.${quote(table.name)} where false`
  const alias = statement.alias()
  const changes = columns.map(({ name }) => `${quote(name)} = sent.${quote(name)}`)
  // This yields a single row, so each stored row is joined to the new values once.
  const values = `json_to_record(${statement.bind(body)}::json) as sent (${recordOf(columns)})`
  const where = whereSql('UPDATE', target, alias, conditions)
  return `update public.${quote(table.name)} as ${alias} set ${changes.join(', ')} from ${values} ${where} ${returning(alias, target)}`
}

export function deleteSql(target: Target, conditions: Condition[]): string {
  const alias = target.statement.alias()
  const where = whereSql('DELETE', target, alias, conditions)
  return `delete from public.${quote(target.table.name)} as ${alias} ${where} ${returning(alias, target)}`
}
