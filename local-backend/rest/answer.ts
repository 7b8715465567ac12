import { RestError } from './errors'

export interface Answer {
  /** JSON, or null when none is wanted. */
  body: string | null
  rows: number
  /** The number of all matching rows, if the request asks for it. */
  total: number | null
}

export type Form = 'list' | 'object' | 'nothing'

/**
 * Postgres writes the JSON, so that numbers and times look like the hosted interface's. `total` is SQL that counts
 * all rows, if the request asks for it.
 */
export function answerSql(rows: string, form: Form, total: string | null = null, value = 'answer.*'): string {
  const list = `json_agg(${value})`
  const body = { list: `coalesce(${list}, '[]')`, object: `${list} -> 0`, nothing: 'null' }[form]
  const counted = total === null ? 'null' : `(${total})`
  return `select (${body})::text as body, count(*)::int as rows, ${counted}::int as total from (${rows}) as answer`
}

export function checkSingle({ rows }: Answer) {
  if (rows === 1) return
  const message = 'Cannot coerce the result to a single JSON object'
  throw new RestError(406, 'PGRST116', message, `The result contains ${rows} rows`)
}

function rangeOf({ rows, total }: Answer, offset: number): string {
  return `${rows > 0 && total !== 0 ? `${offset}-${offset + rows - 1}` : '*'}/${total ?? '*'}`
}

/** 206 for a part of all rows, and 416 when the offset lies behind the last one. */
export function readStatus({ rows, total }: Answer, offset: number): number {
  if (total === null || rows === total) return 200
  if (offset <= total) return rows < total ? 206 : 200
  const details = `An offset of ${offset} was requested, but there are only ${total} rows.`
  throw new RestError(416, 'PGRST103', 'Requested range not satisfiable', details)
}

export function respond(answer: Answer, status: number, offset: number): Response {
  return new Response(status === 204 ? null : answer.body, {
    status,
    headers: {
      'content-range': rangeOf(answer, offset),
      ...(answer.body !== null && { 'content-type': 'application/json; charset=utf-8' }),
    },
  })
}
