// Each test process has a backend of its own, and every test makes its own account in it. A shared one answers one
// request at a time, so that a heavy test would hold up the others and their change feeds.
const { subscribe } = require('node:diagnostics_channel')
const { mkdtempSync, rmSync } = require('node:fs')
const { tmpdir } = require('node:os')
const path = require('node:path')
const { Writable } = require('node:stream')

const { TestEnvironment } = require('jest-environment-node')

const startBackend = require('./backend-setup')

// What the app has begun in the background would go on beside the tests of the next file. So its timers and connections
// end with its file, and a request is never answered after that.
let current = {}

const connections = new Set()
subscribe('net.client.socket', ({ socket }) => {
  connections.add(socket)
  socket.once('close', () => connections.delete(socket))
})

let steps = 0
const send = globalThis.fetch
globalThis.fetch = async (...request) => {
  const file = current
  steps++
  try {
    return await send(...request)
  } finally {
    steps++
    if (file !== current) await new Promise(() => {})
  }
}

/** Waits until the backend has answered all requests but those that a test withholds. */
async function letBackendAnswer() {
  const { url, anonKey } = JSON.parse(process.env.TEST_BACKEND)
  let seen
  for (let turn = 0; turn < 10 && seen !== steps; turn++) {
    seen = steps
    await send(`${url}/rest/v1/rpc/get_pos_server_time`, { headers: { apikey: anonKey } }).catch(() => {})
  }
}

/** The register waits so long for an answer, or longer. */
const PATIENCE_MS = 300

/**
 * On a busy machine an answer takes as long as over a dead line. So the register gives up only after the backend has
 * had its chance to answer.
 */
function waitPatiently(global) {
  const file = current
  const running = new Set()
  const { setTimeout: start, setInterval: repeat, clearTimeout: stop } = global
  const keep = (timer) => {
    if (file === current) running.add(timer)
    else stop(timer)
    return timer
  }
  global.setTimeout = (callback, ms, ...args) => {
    const run = () => running.delete(timer) && callback(...args)
    const timer = start(() => (ms >= PATIENCE_MS ? letBackendAnswer().then(run) : run()), ms)
    return keep(timer)
  }
  global.setInterval = (...interval) => keep(repeat(...interval))
  global.clearTimeout = global.clearInterval = (timer) => {
    running.delete(timer)
    stop(timer)
  }
  return function endTimers() {
    running.forEach(stop)
    running.clear()
  }
}

/** Holds back what is logged. The function that it gives lets it go: it is shown, or dropped. */
function holdLog(console) {
  // Jest shows the log of one file as it is written, and that of several files beneath their names.
  const shownLater = console._buffer
  if (shownLater) {
    let shown = 0
    return (isShown) => {
      if (isShown) shown = shownLater.length
      else shownLater.length = shown
    }
  }
  const output = console._stdout
  let heldBack = []
  console._stdout = console._stderr = new Writable({
    write(text, _encoding, done) {
      heldBack.push(text)
      done()
    },
  })
  return (isShown) => {
    if (isShown) for (const text of heldBack) output.write(text)
    heldBack = []
  }
}

/** By the event that ends a part of the run: whether its log is shown, because something has failed. */
const tells = {
  test_done: ({ test }) => test.errors.length > 0,
  hook_failure: () => true,
  error: () => true,
  run_finish: () => false,
}

const folderOfRun = tmpdir()

module.exports = class BackendEnvironment extends TestEnvironment {
  async setup() {
    await super.setup()
    this.endTimers = waitPatiently(this.global)
    this.global.fetch = globalThis.fetch
    this.releaseLog = holdLog(this.global.console)
    process.env.TEST_BACKEND ??= await startBackend()
    this.global.process.env.TEST_BACKEND = process.env.TEST_BACKEND
    // Databases and other files go with the test file that made them.
    this.folder = mkdtempSync(path.join(folderOfRun, 'test-'))
    process.env.TMPDIR = this.global.process.env.TMPDIR = this.folder
    // Made out here, because it needs dynamic imports, which tests do not have.
    this.global.createPGlite = async () => (await import('@electric-sql/pglite')).PGlite.create()
  }

  async endFile() {
    current = {}
    this.endTimers()
    const closing = [...connections].map((socket) => new Promise((resolve) => socket.once('close', resolve)))
    for (const socket of connections) socket.destroy()
    await Promise.all(closing)
  }

  async teardown() {
    await super.teardown()
    process.env.TMPDIR = folderOfRun
    rmSync(this.folder, { recursive: true, force: true })
  }

  async handleTestEvent(event) {
    if (event.name === 'run_finish') await this.endFile()
    const isTold = tells[event.name]
    if (isTold) this.releaseLog(isTold(event))
  }
}
