import { isWebPage } from './web-page'

const KEPT = 'Sales are kept on this device.'

/**
 * The platform stands before the backend, and answers for a project that it has closed. In words with which its owner
 * can open it again.
 */
export const sayWhyClosed = (status: number): string =>
  ({
    401: `The server no longer takes this app's key. The owner must switch the key on again. ${KEPT}`,
    402: `The server is closed: its bill is overdue, or its plan is full. The owner must settle it. ${KEPT}`,
  })[status] ?? `The server refuses everything (${status}). The owner must ask its provider. ${KEPT}`

/** Each service of the backend gives its refusals one of these. */
const SIGNS = ['code', 'error_code', 'error', 'statusCode']

const readRefusal = async (response: Response): Promise<Record<string, unknown>> =>
  Object(
    await response
      .clone()
      .json()
      .catch(() => null),
  ) as Record<string, unknown>

/** Whether the platform has refused the request before any service of the backend saw it. */
export async function isOfPlatform(response: Response, method = 'GET'): Promise<boolean> {
  const { status } = response
  if (status < 400 || status > 499 || isWebPage(response)) return false
  if (status === 402) return true
  // An answer without a body tells nothing.
  if (method === 'HEAD') return false
  const refusal = await readRefusal(response)
  return SIGNS.every((sign) => !(sign in refusal))
}

/** The sign-in service's own "no" to a session. Whatever else refuses its renewal says nothing about it. */
export async function endsSession(response: Response): Promise<boolean> {
  if (response.status !== 400 && response.status !== 403) return false
  const { error_code, error_description, code } = await readRefusal(response)
  return [error_code, error_description, code].some((sign) => typeof sign === 'string')
}

/**
 * Whether the answer of an address that needs no sign-in shows a backend that works. Any will do, but for those of a
 * broken, paused or closed one.
 */
export function readLook(response: Response): { isReachable: boolean; refusal?: string } {
  const { ok, status } = response
  if (isWebPage(response)) return { isReachable: false }
  const isBusy = status === 408 || status === 429
  if (ok || isBusy) return { isReachable: true }
  return { isReachable: false, refusal: status < 500 ? sayWhyClosed(status) : undefined }
}
