import { supabase } from '@/services/platform/supabase'
import { codeOf, isNoAnswer } from '@/utils/errors'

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

/** Thrown by a push that has to wait for something else. */
export class NotYet extends Error {}

/**
 * Broken data, a missing or deleted row, a missing right, a rule, an unknown table. An unknown procedure (PGRST202) is
 * none: a backend that is older than this register, or is being updated, will have it.
 */
const refusals = /^(22|23|42|P0|PT4|PGRST1|PGRST2(?!02))/

/**
 * Whether the same try would fail for ever: the backend has looked at it and said no, or it never got that far.
 * A lost connection, a backend in trouble and an outdated session pass.
 */
export const isRefusal = (error: unknown): boolean =>
  codeOf(error) === undefined
    ? error instanceof Error && !(error instanceof NotYet) && !isNoAnswer(error)
    : refusals.test(String(codeOf(error)))

/** No answer, or one such as 503 that says nothing about the row. */
const isUnanswered = (error: unknown) => !isRefusal(error) && !(error instanceof NotYet)

export const findSignedInUser = async () => (await supabase.auth.getSession()).data.session?.user.id

/**
 * Pushes rows one after another and answers how many went through. A row that fails is noted and holds up only
 * the later ones of the same record. After three calls in a row without an answer the backend is out of reach:
 * the rest would only wait for their time limits one by one, and keeps its turn in the next run.
 */
export async function pushInOrder<Row>(
  rows: readonly Row[],
  push: (row: Row) => Promise<void>,
  noteFailure: (row: Row, error: unknown) => Promise<void>,
  recordOf: (row: Row, index: number) => unknown = (_, index) => index,
): Promise<number> {
  const failed = new Set<unknown>()
  const owner = rows.length > 0 && (await findSignedInUser())
  let pushed = 0
  let unanswered = 0
  for (const [index, row] of rows.entries()) {
    const record = recordOf(row, index)
    if (failed.has(record)) continue
    // The backend gives what it is sent to whoever is signed in then.
    if ((await findSignedInUser()) !== owner) break
    try {
      await push(row)
      pushed++
      unanswered = 0
    } catch (error) {
      failed.add(record)
      await noteFailure(row, error)
      unanswered = isUnanswered(error) ? unanswered + 1 : 0
      if (unanswered === 3) break
    }
  }
  return pushed
}
