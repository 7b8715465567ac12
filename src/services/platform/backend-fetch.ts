import { createTurns } from '@/utils/turns'

import { heedBackendTime } from './backend-clock'
import { endsSession, isOfPlatform, sayWhyClosed } from './closed-project'
import { fetchWhole, REQUESTS_AT_ONCE } from './device/http'
import { doubtBackend, noteAnswer } from './device/network-state'
import { isWebPage } from './web-page'

const LIMIT_MS = 20_000
/** Files are large, and server functions send mail. */
const LONG_LIMIT_MS = 120_000
const SLOW_MS = 3000
/**
 * Where a device sends few requests at once, an order would wait behind every list and notice over a slow line. They leave two
 * places to the procedures by which orders and sales are sent, and to what the kitchen is to cook.
 */
const takeTurn = createTurns(REQUESTS_AT_ONCE - 2)
const FIRST = /\/(rpc\/(?!online_orders|sum_|catalog_changes|get_)|ticket_rounds)/

/**
 * The database refuses a whole body over a zero character or half an emoji, and a sale would be sent again for ever:
 * they are left out. As JSON writes them, so that a text which only looks like one stays.
 */
const toStorableJson = (body: string) =>
  body.replace(/\\(?:(u0000|ud[89a-f]..)|.)/g, (sign, unstorable) => (unstorable ? '' : sign))

/**
 * The client holds the moment in which a session ends against the device's clock. Where that is hours off, it would
 * renew the session with every request, or use it long after its end. Without the moment it counts the session's
 * seconds on that same clock.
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

/** As the platforms say it. A known reason goes with it, for the user. */
export const noAnswer = (reason = '') => new TypeError(`Network request failed${reason && `: ${reason}`}`)

/** The one `fetch` of the backend client: the body arrives whole within the limit, or the call fails. */
export const backendFetch: typeof fetch = async (input, init) => {
  const address = String(input)
  const isOfDatabase = address.includes('/rest/v1/')
  const isWrite = isOfDatabase && typeof init?.body === 'string'
  const body = isWrite ? toStorableJson(init.body as string) : init?.body
  let askedAt = Date.now()
  const abort = new AbortController()
  const giveUp = () => abort.abort()
  const limit = /\/(storage|functions)\/v1\//.test(address) ? LONG_LIMIT_MS : LIMIT_MS
  let timers: ReturnType<typeof setTimeout>[] = []
  if (init?.signal?.aborted) giveUp()
  init?.signal?.addEventListener('abort', giveUp)
  try {
    // The wait for a turn says nothing about the line.
    const send = () => {
      const startedAt = performance.now()
      askedAt = Date.now()
      timers = [setTimeout(giveUp, limit), setTimeout(() => doubtBackend(startedAt), SLOW_MS)]
      return fetchWhole(input, { ...init, body, signal: abort.signal })
    }
    const goesFirst = !isOfDatabase || FIRST.test(address)
    const response = await (goesFirst ? send() : takeTurn(send))
    const isClosed = await isOfPlatform(response, init?.method)
    if (response.status >= 500 || isWebPage(response) || isClosed) doubtBackend()
    else noteAnswer()
    if (isWebPage(response)) throw noAnswer()
    if (isClosed) throw noAnswer(sayWhyClosed(response.status))
    // A stored file may come with the time at which it was first asked for.
    if (isOfDatabase) heedBackendTime(response.headers.get('date'), askedAt, Date.now())
    // The client would take it for the end of the session, and sign the register out.
    if (address.includes('grant_type=refresh_token') && !response.ok && !(await endsSession(response))) {
      throw noAnswer()
    }
    return address.includes('/auth/v1/') ? withoutEnd(response) : response
  } finally {
    timers.forEach(clearTimeout)
    init?.signal?.removeEventListener('abort', giveUp)
  }
}
