// The whole register on this machine: backend with a demo shop, and the app in the browser.
import { spawn } from 'node:child_process'
import { rm } from 'node:fs/promises'
import path from 'node:path'
import { createInterface } from 'node:readline'
import { parseArgs } from 'node:util'

import { bin, installPackages, root } from './install.mjs'

const { values } = parseArgs({ options: { fresh: { type: 'boolean', default: false } } })
const port = Number(process.env.PORT ?? 8080)
const backendPort = process.env.BACKEND_PORT ?? '54321'

installPackages()
const { buildWeb, serveWeb } = await import('./web.mjs')
if (values.fresh) await rm(path.join(root, '.data'), { recursive: true, force: true })

function startBackend() {
  const child = spawn(bin('tsx'), ['local-backend/main.ts', '--port', backendPort, '--seed', '--attached'], {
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

const backend = await startBackend()
await buildWeb()
await serveWeb({ port, settings: { supabaseUrl: backend.url, supabaseAnonKey: backend.anonKey } })

console.log(`
  The register:   http://localhost:${port}
  Sign in with:   owner@demo.shop, password demo1234
  Staff PINs:     1111 (manager), 2222 (cashier), 3333 (sales associate)
  Its mails:      ${backend.mailUrl}

  Ctrl+C stops it; the data stay. "npm start -- --fresh" starts over.
`)
