import { isWebPage } from './web-page'

const SALES_SAFE = 'Sales are kept on this device.'

/**
 * When a project is closed, the hosting platform answers for the backend. This tells the owner how to open it again.
 */
export const sayWhyClosed = (status: number): string =>
  ({
    401: `The server no longer takes this app's key. The owner must switch the key on again. ${SALES_SAFE}`,
    402: `The server is closed: its bill is overdue, or its plan is full. The owner must settle it. ${SALES_SAFE}`,
  })[status] ?? `The server refuses everything (${status}). The owner must ask its provider. ${SALES_SAFE}`

/** Every refusal by a service of the backend has one of these fields. */
const SIGNS = ['code', 'error_code', 'error', 'statusCode']

const readRefusal = async (response: Response): Promise<Record<string, unknown>> =>
  Object(
    await response
      .clone()
      .json()
      .catch(() => null),
  ) as Record<string, unknown>

/** Whether the hosting platform refused the request, before any service of the backend saw it. */
export async function isPlatformRefusal(response: Response, method = 'GET'): Promise<boolean> {
  const { status } = response
  if (status < 400 || status > 499 || isWebPage(response)) return false
  if (status === 402) return true
  // Without a body there are no fields to go by.
  if (method === 'HEAD') return false
  const refusal = await readRefusal(response)
  return SIGNS.every((sign) => !(sign in refusal))
}

/** Only the sign-in service itself can end a session. Another refusal, say by a busy server, does not. */
export async function endsSession(response: Response): Promise<boolean> {
  if (response.status !== 400 && response.status !== 403) return false
  const { error_code, error_description, code } = await readRefusal(response)
  return [error_code, error_description, code].some((sign) => typeof sign === 'string')
}

/**
 * What an answer of an address that needs no sign-in says about the backend. Only that of a broken, paused or closed
 * one counts as out of reach.
 */
export function readLook(response: Response): { isReachable: boolean; refusal?: string } {
  const { ok, status } = response
  if (isWebPage(response)) return { isReachable: false }
  const isBusy = status === 408 || status === 429
  if (ok || isBusy) return { isReachable: true }
  return { isReachable: false, refusal: status < 500 ? sayWhyClosed(status) : undefined }
}
