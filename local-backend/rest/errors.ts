import { json } from '../service'
import type { Role } from '../tokens'

/** A refusal in the form of the hosted interface. */
export class RestError extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly details: unknown = null,
    readonly hint: string | null = null,
  ) {
    super(message)
  }
}

export function parseBody(body: string): unknown {
  try {
    return JSON.parse(body)
  } catch {
    throw new RestError(400, 'PGRST102', 'Empty or invalid json')
  }
}

interface DatabaseError extends Error {
  code: string
  detail?: string
  hint?: string
}

/** HTTP status by the beginning of the database's error code. The longest match counts, and 400 is the default. */
const STATUS_OF_CODE: Record<string, number> = {
  '08': 503,
  '09': 500,
  '0L': 403,
  '0P': 403,
  '23503': 409,
  '23505': 409,
  '25': 500,
  '25006': 405,
  '28': 403,
  '2D': 500,
  '38': 500,
  '39': 500,
  '3B': 500,
  '40': 500,
  '42883': 404,
  '42P01': 404,
  '42P17': 500,
  '53': 503,
  '53400': 500,
  '54': 500,
  '55': 500,
  '57': 500,
  '57P01': 503,
  '58': 500,
  F0: 500,
  HV: 500,
  P0: 500,
  P0001: 400,
  XX: 500,
}

function statusOf(code: string, role: Role): number {
  if (code === '42501') return role === 'anon' ? 401 : 403
  // A procedure can set the status itself: "PT410".
  if (code.startsWith('PT')) return Number(code.slice(2))
  return STATUS_OF_CODE[code] ?? STATUS_OF_CODE[code.slice(0, 2)] ?? 400
}

const isDatabaseError = (error: unknown): error is DatabaseError =>
  error instanceof Error && 'severity' in error && 'code' in error && typeof error.code === 'string'

/** The answer to a refused request. Errors of this server itself are thrown again. */
export function errorResponse(error: unknown, role: Role): Response {
  if (error instanceof RestError) {
    const { status, code, message, details, hint } = error
    return json({ code, message, details, hint }, status)
  }
  if (!isDatabaseError(error)) throw error
  const { code, message, detail = null, hint = null } = error
  return json({ code, message, details: detail, hint }, statusOf(code, role))
}
