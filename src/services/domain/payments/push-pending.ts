/** Why a push failed, as the failed row keeps it. */
export function serializeSyncError(error: unknown): string {
  if (!error) return 'Unknown sync error'
  if (typeof error === 'string') return error
  try {
    const { code, message, details } = error as { code?: unknown; message?: unknown; details?: unknown }
    const text = String(message || details || JSON.stringify(error))
    return `${code ? `[${code}] ` : ''}${text}`.slice(0, 1000)
  } catch {
    return 'Unknown sync error'
  }
}

/** A table or procedure call without an answer fails with an empty code. */
const isUnanswered = (error: unknown) => (error as { code?: unknown } | null)?.code === ''

/**
 * Pushes rows one after another and answers how many went through. A row that fails is noted and does not hold
 * up the others. After three calls in a row without an answer the backend is out of reach: the rest would only
 * wait for their time limits one by one, and keeps its turn in the next run.
 */
export async function pushInOrder<Row>(
  rows: readonly Row[],
  push: (row: Row) => Promise<void>,
  noteFailure: (row: Row, error: unknown) => Promise<void>,
): Promise<number> {
  let pushed = 0
  let unanswered = 0
  for (const row of rows) {
    try {
      await push(row)
      pushed++
      unanswered = 0
    } catch (error) {
      await noteFailure(row, error)
      unanswered = isUnanswered(error) ? unanswered + 1 : 0
      if (unanswered === 3) break
    }
  }
  return pushed
}
