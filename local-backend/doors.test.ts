/*
 * Sends odd or foreign requests to the running backend, and checks the status of each and that
 * `/health` still answers afterwards. They go through `sendRaw` because `fetch` would refuse some
 * of them, such as a `TRACE`.
 */
import { backend } from '@test/backend'
import { sendRaw } from '@test/raw-request'

const port = Number(new URL(backend.url).port)
const feed = `GET /realtime/v1/websocket?apikey=${backend.anonKey}`
const upgrade = {
  connection: 'upgrade',
  upgrade: 'websocket',
  'sec-websocket-version': 13,
  'sec-websocket-key': Buffer.alloc(16).toString('base64'),
}

// Only the host's name counts, not its port, so a page on port 8080 passes.
// `localhost.evil.example` merely begins like an accepted name, and the origin `null` is no
// address at all. The bad frame gets 101 because it follows a completed handshake.
test.each([
  { why: 'a broken escape', line: 'GET /%', status: 400 },
  { why: 'an address that is none', line: 'GET //', status: 400 },
  { why: 'an unknown method', line: 'TRACE /', status: 400 },
  { why: 'a websocket at no address', line: 'GET //', headers: upgrade, status: 400 },
  {
    why: 'a bad websocket frame',
    line: feed,
    headers: upgrade,
    after: Buffer.from([0xff, 0xff]),
    status: 101,
  },
  { why: 'a foreign page', line: 'GET /mail', headers: { origin: 'https://evil.example' }, status: 403 },
  { why: 'a sandboxed page', line: 'GET /mail', headers: { origin: 'null' }, status: 403 },
  { why: 'a foreign name', line: 'GET /mail', headers: { host: 'localhost.evil.example' }, status: 403 },
  {
    why: 'a foreign websocket',
    line: feed,
    headers: { ...upgrade, origin: 'http://evil.example' },
    status: 403,
  },
  {
    why: 'the register’s page',
    line: 'GET /mail',
    headers: { origin: 'http://localhost:8080' },
    status: 200,
  },
])('$why is answered $status, and the backend lives on', async ({ line, headers, after, status }) => {
  expect(await sendRaw(port, line, headers, after)).toBe(status)
  expect((await fetch(`${backend.url}/health`)).ok).toBe(true)
})
