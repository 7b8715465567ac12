import { learnBackendTime } from './backend-clock'
import { endsSession, isPlatformRefusal, sayWhyClosed } from './closed-project'
import { fetchWhole } from './device/http'
import { doubtBackend, noteAnswer } from './device/network-state'
import { isWebPage } from './web-page'

const LIMIT_MS = 20_000
/** Files are large, and server functions send mail. */
const LONG_LIMIT_MS = 120_000
const SLOW_MS = 3000

/**
 * A note with a zero character or half an emoji makes the database refuse the whole sale, at every try. So these are
 * left out. They stand in the JSON as "\u0000" or "\ud83d". A backslash that was typed is doubled there, and stays.
 */
const toStorableJson = (body: string) =>
  body.replace(/\\(?:(u0000|ud[89a-f]..)|.)/g, (sign, unstorable) => (unstorable ? '' : sign))

/**
 * The client compares the end of a session with the device's clock. On a tablet that is hours off, it would renew the
 * session with every request, or use it long after its end. Without `expires_at` it counts the seconds of
 * `expires_in` from now.
 */
function withoutEnd(response: Response): Response {
  const read = response.json.bind(response)
  response.json = async () => {
    const answer = await read()
    if (answer?.expires_in) delete answer.expires_at
    return answer
  }
  return response
}

/** The error of the platforms' own `fetch`, with a reason for the user where there is one. */
export const noAnswer = (reason = '') => new TypeError(`Network request failed${reason && `: ${reason}`}`)

/** The one `fetch` of the backend client: the body arrives whole within the limit, or the call fails. */
export const backendFetch: typeof fetch = async (input, init) => {
  const address = String(input)
  const isOfDatabase = address.includes('/rest/v1/')
  const isWrite = isOfDatabase && typeof init?.body === 'string'
  const body = isWrite ? toStorableJson(init.body as string) : init?.body
  const askedAt = Date.now()
  const startedAt = performance.now()
  const abort = new AbortController()
  const giveUp = () => abort.abort()
  const limit = /\/(storage|functions)\/v1\//.test(address) ? LONG_LIMIT_MS : LIMIT_MS
  const timers = [setTimeout(giveUp, limit), setTimeout(() => doubtBackend(startedAt), SLOW_MS)]
  if (init?.signal?.aborted) giveUp()
  init?.signal?.addEventListener('abort', giveUp)
  try {
    const response = await fetchWhole(input, { ...init, body, signal: abort.signal }).catch((error) => {
      // The router answers, but its own line is down.
      if (!abort.signal.aborted) doubtBackend(startedAt)
      throw error
    })
    const isClosed = await isPlatformRefusal(response, init?.method)
    if (response.status >= 500 || isWebPage(response) || isClosed) doubtBackend()
    else noteAnswer()
    if (isWebPage(response)) throw noAnswer()
    if (isClosed) throw noAnswer(sayWhyClosed(response.status))
    // A stored file may come from a cache, with the time at which it was first asked for.
    if (isOfDatabase) learnBackendTime(response.headers.get('date'), askedAt, Date.now())
    // A server in trouble also fails to renew the session. The client would take that for the session's end and sign
    // the register out.
    if (address.includes('grant_type=refresh_token') && !response.ok && !(await endsSession(response))) {
      throw noAnswer()
    }
    return address.includes('/auth/v1/') ? withoutEnd(response) : response
  } finally {
    timers.forEach(clearTimeout)
    init?.signal?.removeEventListener('abort', giveUp)
  }
}
