import { pause } from '@/utils/time'

function isClientError(error: unknown): boolean {
  const status = Number((error as { status?: unknown } | null)?.status)
  return status >= 400 && status < 500
}

/** What the backend has refused is not tried again. */
export async function withRetry<Result>(
  operation: () => Promise<Result>,
  attempts = 3,
  baseDelayMs = 1000,
): Promise<Result> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await operation()
    } catch (error) {
      if (isClientError(error) || attempt >= attempts) throw error
      console.warn(`Operation failed (attempt ${attempt}/${attempts}):`, error)
      await pause(baseDelayMs * attempt)
    }
  }
}
