import { readBackendClockAhead } from '@/services/platform/backend-clock'
import { nextStockSequence } from '@/services/platform/database/stock-sequence'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

/**
 * The place of a new stock movement among those of this device, and when it happened by the backend's clock: its place
 * among those of all registers. Never before the last one, for a tablet's clock is set back, or begins anew.
 */
export async function placeMovement(tx: SqliteConnection, now: Date, ageMs = 0) {
  const last = await tx.first<{ happened_at: string | null }>(
    'SELECT happened_at FROM inventory_movements ORDER BY sequence DESC LIMIT 1',
  )
  const time = now.getTime() + readBackendClockAhead()
  const reached = Date.parse(last?.happened_at ?? '') || 0
  return {
    sequence: await nextStockSequence(tx),
    happened_at: new Date(Math.max(time, reached) - ageMs).toISOString(),
  }
}
