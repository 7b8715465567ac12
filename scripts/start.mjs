// The whole register on this machine: backend with a demo shop, and the app in the browser.
import { rm } from 'node:fs/promises'
import path from 'node:path'
import { parseArgs } from 'node:util'

import { DEMO_SIGN_IN, startDemoBackend } from './demo-backend.mjs'
import { installPackages, root } from './install.mjs'

const { values } = parseArgs({ options: { fresh: { type: 'boolean', default: false } } })
const port = Number(process.env.PORT ?? 8080)

installPackages()
const { buildWeb, serveWeb } = await import('./web.mjs')
if (values.fresh) await rm(path.join(root, '.data'), { recursive: true, force: true })

const backend = await startDemoBackend()
await buildWeb()
await serveWeb({ port, settings: { supabaseUrl: backend.url, supabaseAnonKey: backend.anonKey } })

console.log(`
  The register:   http://localhost:${port}
${DEMO_SIGN_IN}
  Its mails:      ${backend.mailUrl}

  Ctrl+C stops it; the data stay. "npm start -- --fresh" starts over.
`)
