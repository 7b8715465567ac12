import { settings } from '@/constants/settings'
import { readWaitingCounts } from '@/services/domain/payments/inventory-sync'
import { teamService } from '@/services/domain/team-service'
import { catalogTables } from '@/services/platform/database/catalog-tables'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { listWaitingChanges } from '@/services/platform/database/outbox'

import { listRecordTables } from './send-outbox'

/** Until the backend has the completion of a paid ticket, every other register offers to charge it again. */
async function hasWaitingTicketsOrLinks(): Promise<boolean> {
  const found = await executeSelectQuery(
    `SELECT 1 FROM pending_ticket_completions
     UNION ALL SELECT 1 FROM pending_ticket_structure_ops WHERE sync_status = 'pending'
     UNION ALL SELECT 1 FROM saved_orders WHERE sync_status = 'pending'
     UNION ALL SELECT 1 FROM ticket_action_events WHERE sync_status = 'pending'
     UNION ALL SELECT 1 FROM payments WHERE missing_links > 0
     LIMIT 1`,
  )
  return found.length > 0
}

/** An edit that the backend has refused does not count: it would use up its tries within minutes. */
async function hasWaitingEdits(): Promise<boolean> {
  const catalog = settings.performanceFeatures.catalogQueueSync ? Object.keys(catalogTables) : []
  const changes = await listWaitingChanges([...(await listRecordTables()), ...catalog])
  return changes.some(({ retry_count }) => !retry_count)
}

/** Whether something waits on this device that only a sync run sends. Sales and their stock go by themselves. */
export const isSyncRunNeeded = async (): Promise<boolean> =>
  (await hasWaitingTicketsOrLinks()) ||
  (await hasWaitingEdits()) ||
  (await readWaitingCounts()).size > 0 ||
  (await teamService.getPendingClockSyncCount()) > 0
