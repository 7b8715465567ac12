import { withTimeLimit } from '@/utils/time'

/** A step of a start or a recovery took too long. */
export class RecoveryTimeoutError extends Error {
  override name = 'RecoveryTimeoutError'

  constructor(
    readonly phase: string,
    readonly timeoutMs: number,
  ) {
    super(`${phase} timed out after ${Math.round(timeoutMs / 1000)} seconds`)
  }
}

export const isRecoveryTimeoutError = (error: unknown): error is RecoveryTimeoutError =>
  error instanceof RecoveryTimeoutError

/** `withTimeLimit` that fails with the name of the step. */
export function withRecoveryTimeout<Result>(
  work: PromiseLike<Result>,
  timeoutMs: number,
  phase: string,
): Promise<Result> {
  return withTimeLimit(work, timeoutMs, () => {
    throw new RecoveryTimeoutError(phase, timeoutMs)
  })
}
