// The register on a device or emulator: with the hosted backend of .env, or else with the demo shop on this machine.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import path from 'node:path'

import { DEMO_SIGN_IN, startDemoBackend } from './demo-backend.mjs'
import { bin, installPackages, root } from './install.mjs'

function namesBackend() {
  const files = ['.env', '.env.local'].map((name) => path.join(root, name)).filter(existsSync)
  const isNamedIn = (file) => /^EXPO_PUBLIC_SUPABASE_URL=["']?http/m.test(readFileSync(file, 'utf8'))
  return Boolean(process.env.EXPO_PUBLIC_SUPABASE_URL) || files.some(isNamedIn)
}

/** The device can then reach this machine's port at its own loopback address. */
function forward(port) {
  const sdk = process.env.ANDROID_HOME ?? process.env.ANDROID_SDK_ROOT
  const adb = sdk ? path.join(sdk, 'platform-tools/adb') : 'adb'
  if (spawnSync(adb, ['reverse', `tcp:${port}`, `tcp:${port}`], { stdio: 'inherit' }).status === 0) return
  console.error('No device was reached: connect one or start an emulator, with the Android SDK installed.')
  process.exit(1)
}

installPackages()
const env = { ...process.env }
if (!namesBackend()) {
  const { url, anonKey } = await startDemoBackend()
  forward(new URL(url).port)
  Object.assign(env, { EXPO_PUBLIC_SUPABASE_URL: url, EXPO_PUBLIC_SUPABASE_ANON_KEY: anonKey })
  console.log(`\n${DEMO_SIGN_IN}\n`)
}
const build = spawn(bin('expo'), ['run:android', ...process.argv.slice(2)], {
  cwd: root,
  stdio: 'inherit',
  env,
})
build.on('exit', (code) => process.exit(code ?? 1))
