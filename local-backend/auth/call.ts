import type { BackendDatabase } from '../database'
import type { Claims } from '../tokens'
import type { CodeChallenge } from './one-time-tokens'

/** A request to the sign-in service, read. */
export interface AuthCall {
  database: BackendDatabase
  /** Address of this service. Tokens name it as their issuer. */
  issuer: string
  query: URLSearchParams
  body: Record<string, unknown>
  referer: string | null
  caller: Claims
}

/** Returns the JSON of a success or a whole response. Refusals are thrown. */
export type Handler = (call: AuthCall) => Promise<object>

export const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

export function challengeOf(body: Record<string, unknown>): CodeChallenge | null {
  const challenge = textOf(body.code_challenge)
  return challenge ? { challenge, method: textOf(body.code_challenge_method) || 'plain' } : null
}
