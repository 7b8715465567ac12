import { json } from '../service'

/** A refusal as the hosted service words it. Nearly all have status 400, with the real status as a text. */
export class StorageError extends Error {
  constructor(
    readonly statusCode: number,
    readonly error: string,
    message: string,
  ) {
    super(message)
  }

  toResponse() {
    const { statusCode, error, message } = this
    return json(
      { statusCode: String(statusCode), error, message },
      [413, 415].includes(statusCode) ? statusCode : 400,
    )
  }
}

const BY_CODE: Record<string, StorageError> = {
  '23505': new StorageError(409, 'Duplicate', 'The resource already exists'),
  '42501': new StorageError(403, 'Unauthorized', 'new row violates row-level security policy'),
}

export const notFound = (what: 'Object' | 'Bucket') => new StorageError(404, 'not_found', `${what} not found`)

export function toStorageError(error: unknown): StorageError | null {
  if (error instanceof StorageError) return error
  return BY_CODE[(error as { code?: string }).code ?? ''] ?? null
}
