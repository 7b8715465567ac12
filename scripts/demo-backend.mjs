import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'

import { bin, root } from './install.mjs'

export const DEMO_SIGN_IN = `  Sign in with:   owner@demo.shop, password demo1234
  Staff PINs:     1111 (manager), 2222 (cashier), 3333 (sales associate), 4444 (the owner)`

/** Starts the local backend with the demo shop. When one of the two programs ends, so does the other. */
export function startDemoBackend() {
  const port = process.env.BACKEND_PORT ?? '54321'
  const child = spawn(bin('tsx'), ['local-backend/main.ts', '--port', port, '--seed', '--attached'], {
    cwd: root,
    stdio: ['pipe', 'pipe', 'inherit'],
  })
  child.on('exit', (code) => {
    if (code) console.error('The backend has stopped: see the lines above.')
    process.exit(code ?? 0)
  })
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill('SIGTERM'))
  return new Promise((resolve) => {
    createInterface({ input: child.stdout }).once('line', (line) => resolve(JSON.parse(line)))
  })
}
