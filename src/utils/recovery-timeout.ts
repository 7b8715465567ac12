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

/** Stops the waiting, not the work: what ends too late still takes effect, only its answer is dropped. */
export function withRecoveryTimeout<Result>(
  work: PromiseLike<Result>,
  timeoutMs: number,
  phase: string,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new RecoveryTimeoutError(phase, timeoutMs)), timeoutMs)
    work.then(resolve, reject).then(() => clearTimeout(timer))
  })
}
