import { isRecoveryTimeoutError, withRecoveryTimeout } from '@/utils/recovery-timeout'

const PATIENCE_MS = 2000
const SILENCE_MS = 30_000

let silentUntil = 0

/**
 * For requests while a cashier waits: over a dead link the client would take 20 seconds to give up. After one without
 * an answer, the next ones fail at once for a while. A request that was given up may still take effect.
 */
export async function askBriefly<Answer>(phase: string, ask: () => Promise<Answer>): Promise<Answer> {
  if (performance.now() < silentUntil) throw new Error(`${phase}: the backend does not answer`)
  try {
    return await withRecoveryTimeout(ask(), PATIENCE_MS, phase)
  } catch (error) {
    if (isRecoveryTimeoutError(error)) silentUntil = performance.now() + SILENCE_MS
    throw error
  }
}
