import { labelOfField } from './field-words'

/**
 * The text of whatever was thrown. The backend's errors are plain records with a `message`, which a test for
 * `instanceof Error` would miss.
 */
export function messageOf(error: unknown, fallback = ''): string {
  const text = typeof error === 'object' ? (error as { message?: unknown } | null)?.message : error
  return typeof text === 'string' && text ? text : fallback
}

/** The code of a backend error or of a typed one. */
export function codeOf(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null)?.code
  return typeof code === 'string' ? code : undefined
}

const GONE = 'PT410'

/** Somebody else has deleted the record that was to be changed. The backend uses the same code. */
export class GoneError extends Error {
  readonly code = GONE
}

/** A refusal in words for the user. Its code is that of the backend's own rules, so nothing tries it again. */
export class RefusedError extends Error {
  readonly code = 'P0001'
}

export const isGone = (error: unknown): boolean => codeOf(error) === GONE

const LOST = /^insert or update on table "(\w+)" violates foreign key constraint "\1_(\w+)_fkey"/

/** The column whose record is gone, such as a category that was deleted elsewhere. */
export const lostReferenceOf = (error: unknown): string | undefined => LOST.exec(messageOf(error))?.[2]

/** How `fetch` and the backend client word it when no answer came. */
const NO_ANSWER =
  /failed to (fetch|send a request)|fetch failed|network request failed|networkerror|load failed|aborterror|timeouterror/i

/** The backend may still have done what was asked. At a time limit, only the error's name shows it. */
export const isNoAnswer = (error: unknown): boolean =>
  NO_ANSWER.test(`${(error as { name?: unknown } | null)?.name} ${messageOf(error)}`)

/** Why there was no answer, if the error says so. */
export const outageReasonOf = (error: unknown): string | undefined =>
  /network request failed: (.+)/i.exec(messageOf(error))?.[1]

/** Why something failed, for the user. */
export function reasonOf(error: unknown, fallback = 'Something went wrong. Please try again.'): string {
  const lost = lostReferenceOf(error)
  if (lost) return `${labelOfField(lost)}: what was chosen has been deleted. Please choose again.`
  if (!isNoAnswer(error)) return messageOf(error, fallback)
  return outageReasonOf(error) ?? 'No connection. Check your network and try again.'
}

/** Logs a failure and throws it again. */
export async function logFailure<Result>(words: string, task: () => Promise<Result>): Promise<Result> {
  try {
    return await task()
  } catch (error) {
    console.error(words, error)
    throw error
  }
}
