import { settings } from '@/constants/settings'
import { mayDeviceBeOnline } from '@/services/platform/online'
import { findSignedInUser } from '@/services/platform/sending'
import { settleLoyalty } from '@/services/domain/loyalty-service/accrual'
import { teamService } from '@/services/domain/team-service'
import { settlePendingMobileMoneyPayments } from '@/services/domain/payments/kenya/payment-status'
import { syncPendingOfflinePayments } from '@/services/domain/payments/offline-payment-sync'
import { listWaitingChanges } from '@/services/platform/database/outbox'
import { ensureDatabaseReady } from '@/services/platform/database/engine'
import { appEvents } from '@/services/platform/events'
import { ensureOnlineSupabaseSession } from '@/services/platform/offline-auth'
import { useLocationStore } from '@/store/useLocationStore'
import type { CatalogRefresh, CatalogSyncResult } from '@/types/sync'

import {
  getCatalogSyncQueueStatus,
  pullCatalogDeltas,
  syncPendingCatalogMutations,
} from './catalog-sync-service'
import { syncOfflineData } from './offline-data-sync'
import { listRecordTables, pruneSettledChanges, sendOutbox } from './send-outbox'
import { ticketSyncService } from '@/services/sync/ticket-sync-service'
import { messageOf } from '@/utils/errors'
import { createSingleFlight } from '@/utils/single-flight'

/** Reloads the catalog of a location. It stands in a higher layer, so the caller passes it in. */
export type RefreshCatalog = (userId: string, locationId: string) => Promise<unknown>

const nothingSent: CatalogSyncResult = { pending: 0, completed: 0, failed: 0, superseded: 0 }

async function renewCatalog(
  userId: string,
  { superseded }: CatalogSyncResult,
  refreshCatalog?: RefreshCatalog,
): Promise<CatalogRefresh | null> {
  const locationId = useLocationStore.getState().currentLocation?.id
  if (!locationId || !refreshCatalog) return null
  if (superseded === 0 && settings.performanceFeatures.deltaCatalogSync) {
    try {
      const { requiresFullSnapshot, ...delta } = await pullCatalogDeltas(userId, locationId)
      if (!requiresFullSnapshot) return { mode: 'delta', ...delta }
    } catch (error) {
      console.warn('[SyncService] Delta sync unavailable; using full snapshot', error)
    }
  }
  await refreshCatalog(userId, locationId)
  return { mode: 'snapshot' }
}

const hasNewItems = async () =>
  (await listWaitingChanges(['pos_items', 'pos_variations'])).some(
    ({ operation }) => operation.toLowerCase() === 'insert',
  )

async function sendEverything(userId: string, refreshCatalog?: RefreshCatalog) {
  // Tickets go first, since guests wait for their food. Only new items go before them: a ticket may name one.
  if (!(await hasNewItems())) await ticketSyncService.syncPendingTickets()
  const catalogResult = settings.performanceFeatures.catalogQueueSync
    ? await syncPendingCatalogMutations()
    : nothingSent
  // Before the sales: a sale whose customer the backend does not have must be sent twice.
  await sendOutbox(await listRecordTables())
  await ticketSyncService.syncPendingTickets()
  // Sales do not wait for the clock sessions: over a slow line, a sign-out would leave them behind.
  const selling = syncOfflineData(userId)
  await teamService.syncOfflineClockSessions().finally(() => selling)
  // A sale that arrived before its shift is sent once more, to be linked to it.
  await syncPendingOfflinePayments(userId).catch((error) =>
    console.error('Error linking sales to their shifts:', error),
  )
  void settlePendingMobileMoneyPayments(userId)
  void settleLoyalty()
  await ticketSyncService.syncPendingTickets()
  const catalogRefresh = await renewCatalog(userId, catalogResult, refreshCatalog)
  await pruneSettledChanges()
  return { catalogResult, catalogRefresh, catalogQueue: await getCatalogSyncQueueStatus() }
}

async function run(userId: string, refreshCatalog?: RefreshCatalog): Promise<boolean> {
  const startedAt = Date.now()
  if (!(await mayDeviceBeOnline())) return false
  // After an offline start the client has no session, and the backend would refuse every row.
  if (!(await ensureOnlineSupabaseSession()) || (await findSignedInUser()) !== userId) return false

  appEvents.emit('pos_pending_sync_started', { userId, timestamp: Date.now() })
  const ended = () => ({ userId, durationMs: Date.now() - startedAt, timestamp: Date.now() })
  try {
    const results = await sendEverything(userId, refreshCatalog)
    appEvents.emit('pos_pending_sync_complete', { ...ended(), success: true, ...results })
    return true
  } catch (error) {
    const message = messageOf(error, 'Pending sync failed')
    appEvents.emit('pos_pending_sync_complete', { ...ended(), success: false, error: message })
    throw error
  }
}

const syncRun = createSingleFlight<boolean>()
let isRenewingCatalog = false

/**
 * Sends what waits on this device, then reloads the catalog with `refreshCatalog`. False when it could not begin.
 * One run at a time: a call during a run gets that run's result, unless it wants the catalog and that run does not.
 */
async function syncDataForUser(userId: string, refreshCatalog?: RefreshCatalog): Promise<boolean> {
  if (!userId) return false
  while (refreshCatalog && syncRun.find() && !isRenewingCatalog) await syncRun.find()?.catch(() => false)
  return syncRun.run(() => {
    isRenewingCatalog = refreshCatalog !== undefined
    return run(userId, refreshCatalog)
  })
}

export const syncService = { syncDataForUser }

export const initializeOfflineDatabase = ensureDatabaseReady

export const showInternetRequiredToast = () =>
  console.warn('Internet connection is required for this action.')
