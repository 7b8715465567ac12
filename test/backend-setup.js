// One backend in memory serves the whole test run; every test makes its own account in it.
const { spawn } = require('node:child_process')
const { createInterface } = require('node:readline')

module.exports = async function startBackend() {
  if (process.env.TEST_BACKEND) return
  const child = spawn('npx', ['tsx', 'local-backend/main.ts', '--memory', '--port', '0', '--attached'], {
    cwd: `${__dirname}/..`,
    stdio: ['pipe', 'pipe', 'inherit'],
  })
  globalThis.stopTestBackend = () => child.stdin.end()
  process.env.TEST_BACKEND = await new Promise((resolve, reject) => {
    createInterface({ input: child.stdout }).once('line', resolve)
    child.once('exit', (code) => reject(new Error(`The backend ended with code ${code} before it answered`)))
  })
}
