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

/** The record to be changed was deleted by somebody else. The backend says so with the same code. */
export class GoneError extends Error {
  readonly code = GONE
}

/** A "no" in words for the user. It has the code of the backend's own rules: another try would get the same answer. */
export class RefusedError extends Error {
  readonly code = 'P0001'
}

export const isGone = (error: unknown): boolean => codeOf(error) === GONE

const LOST = /^insert or update on table "(\w+)" violates foreign key constraint "\1_(\w+)_fkey"/

/** The column that names something which is gone, such as a category that was deleted elsewhere. */
export const lostReferenceOf = (error: unknown): string | undefined => LOST.exec(messageOf(error))?.[2]

/** What the platforms' `fetch` and the backend client say when no answer came. */
const NO_ANSWER =
  /failed to (fetch|send a request)|fetch failed|network request failed|networkerror|load failed|aborterror|timeouterror/i

/** The request may have been carried out all the same. One that was given up at its limit says so by its name alone. */
export const isNoAnswer = (error: unknown): boolean =>
  NO_ANSWER.test(`${(error as { name?: unknown } | null)?.name} ${messageOf(error)}`)

/** What a request that nobody answered says of the reason, when it is known. */
export const knownReasonOf = (error: unknown): string | undefined =>
  /network request failed: (.+)/i.exec(messageOf(error))?.[1]

/** Why something failed, for the user. */
export function reasonOf(error: unknown, fallback = 'Something went wrong. Please try again.'): string {
  const lost = lostReferenceOf(error)
  if (lost) return `${labelOfField(lost)}: what was chosen has been deleted. Please choose again.`
  if (!isNoAnswer(error)) return messageOf(error, fallback)
  return knownReasonOf(error) ?? 'No connection. Check your network and try again.'
}

/** Lets a failure pass, after a line in the log. */
export async function logFailure<Result>(words: string, task: () => Promise<Result>): Promise<Result> {
  try {
    return await task()
  } catch (error) {
    console.error(words, error)
    throw error
  }
}
