import { catalogTables } from '@/services/platform/database/catalog-tables'
import { executeSelectQuery } from '@/services/platform/database/engine'
import type { CatalogQueueStatus } from '@/types/sync'

import { sendOutbox } from './send-outbox'

const tables = Object.keys(catalogTables)

/** Sends the catalog edits that wait on this device. Never throws: each failure stays with its row. */
export const syncPendingCatalogMutations = () => sendOutbox(tables)

export async function getCatalogSyncQueueStatus(): Promise<CatalogQueueStatus> {
  const counts = await executeSelectQuery<{ status: string; count: number }>(
    `SELECT status, count(*) AS count FROM sync_queue
     WHERE table_name IN (SELECT value FROM json_each(?)) GROUP BY status`,
    [JSON.stringify(tables)],
  )
  const countOf = (status: string) => counts.find((one) => one.status === status)?.count ?? 0
  return { pending: countOf('pending'), failed: countOf('failed') }
}

/** Always asks for the full refresh, which itself reads only what has changed. */
export const pullCatalogDeltas = async (_userId: string, _locationId: string) => ({
  applied: 0,
  revision: 0,
  requiresFullSnapshot: true,
})
