import { json } from '../service'

/** A refusal in the hosted service's words, since the client compares codes and texts. */
export class AuthError extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly more: Record<string, unknown> = {},
  ) {
    super(message)
  }

  toResponse() {
    // Without this version the client looks for the code in an older field.
    const headers = { 'x-supabase-api-version': '2024-01-01' }
    return json({ code: this.code, message: this.message, ...this.more }, this.status, headers)
  }
}

export const invalid = (message: string) => new AuthError(400, 'validation_failed', message)
