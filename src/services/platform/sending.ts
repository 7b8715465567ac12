import { supabase } from '@/services/platform/supabase'
import { codeOf, isNoAnswer } from '@/utils/errors'

/** The text of an error, for the row that could not be sent. */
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

/** Thrown by `send` when the row has to wait for something else. */
export class NotYet extends Error {}

/**
 * Error codes of broken data, a missing or deleted row, a missing right, a broken rule or an unknown table. An
 * unknown procedure (PGRST202) is not among them: the backend may be about to be updated.
 */
const refusals = /^(22|23|42|P0|PT4|PGRST1|PGRST2(?!02))/

/**
 * Whether every further try would fail too, because the backend said no or the row cannot even be sent. A lost
 * connection, a backend in trouble and an outdated session pass by themselves.
 */
export const isRefusal = (error: unknown): boolean =>
  codeOf(error) === undefined
    ? error instanceof Error && !(error instanceof NotYet) && !isNoAnswer(error)
    : refusals.test(String(codeOf(error)))

/** No answer, or one such as 503 that says nothing about the row. */
const isUnanswered = (error: unknown) => !isRefusal(error) && !(error instanceof NotYet)

export const findSignedInUser = async () => (await supabase.auth.getSession()).data.session?.user.id

/**
 * Sends rows one after another and returns how many went through. When a row fails, later rows of the same record
 * wait for the next run, others go on. After three failures in a row without an answer the backend is out of reach,
 * and all the rest waits for the next run.
 */
export async function sendInOrder<Row>(
  rows: readonly Row[],
  send: (row: Row) => Promise<void>,
  noteFailure: (row: Row, error: unknown) => Promise<void>,
  recordOf: (row: Row, index: number) => unknown = (_, index) => index,
): Promise<number> {
  const failed = new Set<unknown>()
  const owner = rows.length > 0 && (await findSignedInUser())
  let sent = 0
  let unanswered = 0
  for (const [index, row] of rows.entries()) {
    const record = recordOf(row, index)
    if (failed.has(record)) continue
    // What is sent belongs to whoever is signed in at that moment.
    if ((await findSignedInUser()) !== owner) break
    try {
      await send(row)
      sent++
      unanswered = 0
    } catch (error) {
      failed.add(record)
      await noteFailure(row, error)
      unanswered = isUnanswered(error) ? unanswered + 1 : 0
      if (unanswered === 3) break
    }
  }
  return sent
}
