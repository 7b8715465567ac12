/*
 * Runs serveWeb in a Node process of its own and sends it raw requests, to check that it listens
 * on the loopback address only and that a refused request does not stop it. The tests share one
 * server and one temporary folder, which are removed at the end.
 */
import { spawn, type ChildProcessWithoutNullStreams } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { sendRaw } from '@test/raw-request'

const folder = mkdtempSync(join(tmpdir(), 'web-'))
let server: ChildProcessWithoutNullStreams
let listening: AddressInfo

beforeAll(async () => {
  writeFileSync(join(folder, 'index.html'), '<head></head>')
  const serve = `
    import { serveWeb } from './web.mjs'
    const server = await serveWeb({ port: 0, settings: {}, folder: ${JSON.stringify(folder)} })
    console.log(JSON.stringify(server.address()))`
  server = spawn(process.execPath, ['--input-type=module', '-e', serve], { cwd: __dirname })
  // Port 0 lets the system pick a free port, so the child prints its address once it listens. That
  // first output is also the sign that requests can start.
  listening = JSON.parse(String(await once(server.stdout, 'data')))
})
afterAll(() => {
  server.kill()
  rmSync(folder, { recursive: true })
})

test('no other machine reaches the web server', () => expect(listening.address).toBe('127.0.0.1'))

// In turn: a broken percent escape, a path that does not parse as a URL, an encoded null byte, and
// a method other than GET or HEAD.
test.each(['GET /%', 'GET //', 'GET /a%00.js', 'TRACE /'])(
  '"%s" is refused, and it lives on',
  async (line) => {
    expect(await sendRaw(listening.port, line)).toBe(400)
    expect(await sendRaw(listening.port, 'GET /')).toBe(200)
  },
)
