const RENEWAL_LIMIT_MS = 20_000
/** "Not now" is no verdict on the session. */
const BUSY_STATUSES = [408, 429]

/**
 * `fetch` for the backend client, which differs only for the renewal of a session. Every request waits for that, so one
 * over a dead link must end; and the client would take a busy service for a refusal and sign the register out.
 */
export const renewalFetch: typeof fetch = async (input, init) => {
  if (!String(input).includes('grant_type=refresh_token')) return fetch(input, init)
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), RENEWAL_LIMIT_MS)
  try {
    const response = await fetch(input, { ...init, signal: abort.signal })
    if (BUSY_STATUSES.includes(response.status)) throw new Error('The sign-in service is busy')
    return response
  } finally {
    clearTimeout(timer)
  }
}
