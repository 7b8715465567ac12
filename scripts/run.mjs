// Runs one of the project's tools, after installing what is missing: `node scripts/run.mjs jest some-pattern`.
import { spawn } from 'node:child_process'

import { bin, installBrowser, installPackages, root } from './install.mjs'

const [tool, ...args] = process.argv.slice(2)
installPackages()

const env = { ...process.env }
if (tool === 'playwright') {
  const browser = installBrowser()
  if (browser) env.CHROMIUM_PATH = browser
  const { buildWeb } = await import('./web.mjs')
  await buildWeb()
}

const child = spawn(bin(tool), args, { cwd: root, stdio: 'inherit', env })
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal))
child.on('exit', (code) => process.exit(code ?? 1))
