// Each test process has a backend of its own, and every test makes its own account in it. A shared one answers one
// request at a time, so that a heavy test would hold up the others and their change feeds.
const { Writable } = require('node:stream')

const { TestEnvironment } = require('jest-environment-node')

const startBackend = require('./backend-setup')

// What the app has begun in the background goes on when a file's last test is over, and would be cut off halfway.
let requestsUnderWay = 0
let lastAnswer = 0
const send = globalThis.fetch
globalThis.fetch = async (...request) => {
  requestsUnderWay++
  try {
    return await send(...request)
  } finally {
    requestsUnderWay--
    lastAnswer = performance.now()
  }
}

/** Some tests leave a request that nobody ever answers. */
const PATIENCE_MS = 2000

async function whenIdle() {
  const giveUpAt = performance.now() + PATIENCE_MS
  const isBusy = () => requestsUnderWay > 0 || performance.now() - lastAnswer < 25
  while (isBusy() && performance.now() < giveUpAt) await new Promise((resolve) => setTimeout(resolve, 5))
}

/** Holds back what is logged. The function that it gives lets it go: it is shown, or dropped. */
function holdLog(console) {
  // Jest shows the log of one file as it is written, and that of several files beneath their names.
  const shownLater = console._buffer
  if (shownLater) {
    let kept = 0
    return (isShown) => {
      if (isShown) kept = shownLater.length
      else shownLater.length = kept
    }
  }
  const output = console._stdout
  let held = []
  console._stdout = console._stderr = new Writable({
    write(text, _encoding, done) {
      held.push(text)
      done()
    },
  })
  return (isShown) => {
    if (isShown) for (const text of held) output.write(text)
    held = []
  }
}

/** By the event that ends a part of the run: whether its log tells why something failed. */
const tells = {
  test_done: ({ test }) => test.errors.length > 0,
  hook_failure: () => true,
  error: () => true,
  run_finish: () => false,
}

module.exports = class BackendEnvironment extends TestEnvironment {
  async setup() {
    await super.setup()
    this.releaseLog = holdLog(this.global.console)
    process.env.TEST_BACKEND ??= await startBackend()
    this.global.process.env.TEST_BACKEND = process.env.TEST_BACKEND
    // Made out here, because it needs dynamic imports, which tests do not have.
    this.global.createPGlite = async () => (await import('@electric-sql/pglite')).PGlite.create()
  }

  async handleTestEvent(event) {
    if (event.name === 'run_finish') await whenIdle()
    const isTold = tells[event.name]
    if (isTold) this.releaseLog(isTold(event))
  }
}
