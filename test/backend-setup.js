const { spawn } = require('node:child_process')
const { createInterface } = require('node:readline')

/** Starts a backend in memory, and gives its address. It ends with this process, and does not keep it alive. */
module.exports = async function startBackend() {
  const args = ['--import', 'tsx', 'local-backend/main.ts', '--memory', '--port', '0', '--attached']
  const child = spawn(process.execPath, args, { cwd: `${__dirname}/..`, stdio: ['pipe', 'pipe', 'inherit'] })
  const address = await new Promise((resolve, reject) => {
    createInterface({ input: child.stdout }).once('line', resolve)
    child.once('exit', (code) => reject(new Error(`The backend ended with code ${code} before it answered`)))
  })
  for (const handle of [child, child.stdin, child.stdout]) handle.unref()
  return address
}
