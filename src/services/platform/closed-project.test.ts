/*
 * Checks how refusals are told apart: those of the platform in front of the backend, those of a
 * service behind it, and those that end a session. `backendFetch` turns the first kind into "no
 * answer" with a reason, and hands the second on to its caller. The backend watch uses `readLook`
 * for the same question when it looks by itself. The tests build the answers by hand, so no
 * network is needed.
 */
import { endsSession, isPlatformRefusal, readLook, sayWhyClosed } from './closed-project'

// The method matters because an answer to HEAD has no body. A bare 403 is the platform's for an
// ordinary request, but may be the database's for a count. With 402 neither body nor method
// changes the result.
test.each([
  { why: 'an overdue bill', status: 402, body: { message: 'Project is restricted' }, isClosed: true },
  { why: 'and whatever it looks like', status: 402, body: { code: 'X', error: 'x' }, isClosed: true },
  { why: 'also when only a count was asked for', status: 402, method: 'HEAD', isClosed: true },
  { why: 'an old key', status: 401, body: { message: 'Invalid API key', hint: 'Check' }, isClosed: true },
  { why: 'a wall without words', status: 403, isClosed: true },
  { why: 'the database', status: 403, body: { code: '42501', message: 'denied' }, isClosed: false },
  { why: 'the sign-in service', status: 400, body: { error_code: 'x', msg: 'no' }, isClosed: false },
  { why: 'the store of files', status: 400, body: { statusCode: '404', error: 'x' }, isClosed: false },
  { why: 'a server function', status: 429, body: { error: 'Too many' }, isClosed: false },
  { why: 'a refused count', status: 403, method: 'HEAD', isClosed: false },
  { why: 'trouble', status: 503, body: { message: 'name resolution failed' }, isClosed: false },
  { why: 'success', status: 200, body: [], isClosed: false },
])('$status of $why: is it the platform? $isClosed', async ({ status, body, method, isClosed }) => {
  const answer = new Response(body && JSON.stringify(body), { status })
  expect(await isPlatformRefusal(answer, method)).toBe(isClosed)
  // The check must leave the body readable, since `backendFetch` returns this same response to the
  // client, which reads it again.
  if (body) expect(await answer.json()).toEqual(body)
})

// Where the result is false, `backendFetch` reports a failed renewal as "no answer", and the
// client keeps its session. So a rate limit, a conflict or an invalid key must not count as the
// end. The code of an ended session may stand in `error_code`, `code` or `error`.
test.each([
  { status: 400, body: { code: 400, error_code: 'refresh_token_not_found', msg: 'x' }, isEnd: true },
  { status: 400, body: { code: 'refresh_token_already_used', message: 'x' }, isEnd: true },
  { status: 400, body: { error: 'invalid_grant', error_description: 'x' }, isEnd: true },
  { status: 403, body: { code: 403, error_code: 'session_not_found', msg: 'x' }, isEnd: true },
  { status: 403, body: { message: 'Forbidden' }, isEnd: false },
  { status: 409, body: { code: 409, error_code: 'conflict', msg: 'x' }, isEnd: false },
  { status: 429, body: { code: 429, error_code: 'over_request_rate_limit', msg: 'x' }, isEnd: false },
  { status: 401, body: { message: 'Invalid API key' }, isEnd: false },
])('a renewal that ends with $status $body.error_code: $isEnd', async ({ status, body, isEnd }) => {
  expect(await endsSession(new Response(JSON.stringify(body), { status }))).toBe(isEnd)
})

test('an owner reads what to do', () => {
  expect(sayWhyClosed(402)).toMatch(/bill is overdue/)
  expect(sayWhyClosed(401)).toMatch(/key/)
  // A status without words of its own is at least named by its number.
  expect(sayWhyClosed(403)).toMatch(/403/)
})

const page = { 'content-type': 'text/html' }

// A 429 still proves that the backend is there. A web page does not, even with status 200, as it
// may come from a hotel's Wi-Fi.
test.each([
  { status: 200, isReachable: true },
  { status: 429, isReachable: true },
  { status: 402, isReachable: false, refusal: /bill/ },
  { status: 503, isReachable: false },
  { status: 200, headers: page, isReachable: false },
  { status: 403, headers: page, isReachable: false },
])('a look that is answered with $status $headers', ({ status, headers, isReachable, refusal }) => {
  // The body is empty, so these results rest on status and headers alone.
  const look = readLook(new Response('', { status, headers }))
  expect(look.isReachable).toBe(isReachable)
  // A reason is expected for the unpaid bill only. The watch passes it on in its state, so the
  // other cases must leave it undefined.
  if (refusal) expect(look.refusal).toMatch(refusal)
  else expect(look.refusal).toBeUndefined()
})
