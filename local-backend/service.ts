import type { BackendDatabase } from './database'
import type { Claims } from './tokens'

/** What every part of the server shares. */
export interface Context {
  database: BackendDatabase
  /** The address of this server, without a slash at its end. */
  url: string
  /** The folder for stored files. Null keeps them in memory. */
  dataDir: string | null
}

/** One request to a service: `path` is what follows the service's own address ("/pos_items" for REST). */
export interface ServiceRequest {
  request: Request
  url: URL
  path: string
  caller: Claims
}

export type Service = (request: ServiceRequest) => Promise<Response>

export const json = (body: unknown, status = 200, headers: Record<string, string> = {}) =>
  new Response(body === undefined ? null : JSON.stringify(body), {
    status,
    headers: { 'content-type': 'application/json; charset=utf-8', ...headers },
  })
