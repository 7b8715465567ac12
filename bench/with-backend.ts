import { execFileSync } from 'node:child_process'
import { join } from 'node:path'

import startBackend from '../test/backend-setup'
import stopBackend from '../test/backend-teardown'

/** Runs a measuring program of this folder against a backend in memory. */
export async function runWithBackend(program: string) {
  await startBackend()
  try {
    execFileSync(process.execPath, ['--import', 'tsx', join(__dirname, program)], { stdio: 'inherit' })
  } finally {
    await stopBackend()
  }
}
