// The whole register on this machine: backend with a demo shop, and the app in the browser.
import { spawn } from 'node:child_process'
import { rm } from 'node:fs/promises'
import path from 'node:path'
import { parseArgs } from 'node:util'

import { DEMO_SIGN_IN, startDemoBackend } from './demo-backend.mjs'
import { bin, installPackages, root } from './install.mjs'

const { values } = parseArgs({
  options: { fresh: { type: 'boolean', default: false }, dev: { type: 'boolean', default: false } },
})
const port = Number(process.env.PORT ?? 8080)

/** Serves the app from its sources. The open page shows saved edits. */
function serveSources({ url, anonKey }) {
  const env = { ...process.env, EXPO_PUBLIC_SUPABASE_URL: url, EXPO_PUBLIC_SUPABASE_ANON_KEY: anonKey }
  delete env.CI // With it, edits are not followed.
  const args = ['start', '--offline', '--port', port]
  const child = spawn(bin('expo'), args, { cwd: root, stdio: 'inherit', env })
  child.on('exit', (code) => process.exit(code ?? 0))
  process.on('exit', () => child.kill())
}

installPackages()
const { buildWeb, serveWeb } = await import('./web.mjs')
if (values.fresh) await rm(path.join(root, '.data'), { recursive: true, force: true })

const backend = await startDemoBackend()
if (values.dev) {
  serveSources(backend)
} else {
  await buildWeb()
  await serveWeb({ port, settings: { supabaseUrl: backend.url, supabaseAnonKey: backend.anonKey } })
}

console.log(`
  The register:   http://localhost:${port}
${DEMO_SIGN_IN}
  Its mails:      ${backend.mailUrl}

  Ctrl+C stops it; the data stay. "npm start -- --fresh" starts over.
`)
