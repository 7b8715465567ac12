import { readBackendClockAhead } from '@/services/platform/backend-clock'
import { nextStockSequence } from '@/services/platform/database/stock-sequence'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

/**
 * Numbers a new stock movement on this device, and dates it by the backend's clock to order it among those of all
 * registers. Never earlier than the last one: a tablet's clock may be set back.
 */
export async function stampMovement(tx: SqliteConnection, now: Date, ageMs = 0) {
  const last = await tx.first<{ happened_at: string | null }>(
    'SELECT happened_at FROM inventory_movements ORDER BY sequence DESC LIMIT 1',
  )
  const time = now.getTime() + readBackendClockAhead()
  const lastTime = Date.parse(last?.happened_at ?? '') || 0
  return {
    sequence: await nextStockSequence(tx),
    happened_at: new Date(Math.max(time, lastTime) - ageMs).toISOString(),
  }
}
