import { json } from '../service'

/** A refusal in the hosted service's words: the client matches codes and texts. */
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
    // Without the version the client looks for the code in a field of older services.
    const headers = { 'x-supabase-api-version': '2024-01-01' }
    return json({ code: this.code, message: this.message, ...this.more }, this.status, headers)
  }
}

export const invalid = (message: string) => new AuthError(400, 'validation_failed', message)
