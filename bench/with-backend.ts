import { execFileSync } from 'node:child_process'
import { join } from 'node:path'

import startBackend from '../test/backend-setup'

/** Runs a measuring program of this folder against a backend in memory. */
export async function runWithBackend(program: string) {
  execFileSync(process.execPath, ['--import', 'tsx', join(__dirname, program)], {
    stdio: 'inherit',
    env: { ...process.env, TEST_BACKEND: await startBackend() },
  })
}
