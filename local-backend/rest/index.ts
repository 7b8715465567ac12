/*
 * Answers a request by planning one SQL statement, running it as the caller and shaping the
 * result. The schema is loaded at the first request and shared by later ones, while each request
 * has its own `Statement`, used both for planning and for running. Errors from any of these steps
 * go to `errorResponse`.
 */
import type { Context, Service, ServiceRequest } from '../service'
import { checkSingle, readStatus, respond, type Answer } from './answer'
import { errorResponse } from './errors'
import { planCall, type Call } from './plans'
import { readPreferences } from './preferences'
import { loadSchema, type Schema } from './schema'
import { Statement } from './statement'
import { createStatistics } from './statistics'

export function createRestService({ database }: Context): Service {
  // Holding the promise instead of its result lets requests that arrive during loading share one
  // load.
  let schema: Promise<Schema> | undefined
  const noteRows = createStatistics(database)

  async function answer({ request, url, path, caller }: ServiceRequest): Promise<Response> {
    schema ??= loadSchema(database)
    const call: Call = {
      method: request.method,
      name: decodeURIComponent(path.slice(1)),
      parameters: url.searchParams,
      headers: request.headers,
      body: await request.text(),
      preferences: readPreferences(request.headers),
      schema: await schema,
      statement: new Statement(),
    }
    const { sql, status, offset } = planCall(call)
    const found = await database.asCaller(caller, async (tx) => {
      const result = await call.statement.run<Answer>(tx, sql)
      // This runs inside the transaction, so that a change of the wrong number of rows is undone.
      if (call.preferences.isSingle) checkSingle(result)
      return result
    })
    if (request.method !== 'GET') await noteRows(found.rows)
    return respond(found, status ?? readStatus(found, offset), offset)
  }

  return async (request) => {
    try {
      // Without `await` here, a rejected answer would slip past the `catch`.
      return await answer(request)
    } catch (error) {
      return errorResponse(error, request.caller.role)
    }
  }
}
