// Each test process has a backend of its own, and every test makes its own account in it. A shared one answers one
// request at a time, so that a heavy test would hold up the others and their change feeds.
const { TestEnvironment } = require('jest-environment-node')

const startBackend = require('./backend-setup')

module.exports = class BackendEnvironment extends TestEnvironment {
  async setup() {
    await super.setup()
    process.env.TEST_BACKEND ??= await startBackend()
    this.global.process.env.TEST_BACKEND = process.env.TEST_BACKEND
    // Made out here, because it needs dynamic imports, which tests do not have.
    this.global.createPGlite = async () => (await import('@electric-sql/pglite')).PGlite.create()
  }
}
