import { settings } from '@/constants/settings'
import { findSignedInUser } from '@/services/platform/push-pending'
import { teamService } from '@/services/domain/team-service'
import { ensureDatabaseReady } from '@/services/platform/database/engine'
import { getNetworkState } from '@/services/platform/device/network-state'
import { appEvents } from '@/services/platform/events'
import { isOnlineState } from '@/services/platform/network-handler'
import { ensureOnlineSupabaseSession } from '@/services/platform/offline-auth'
import { useLocationStore } from '@/store/useLocationStore'
import type { CatalogRefresh, CatalogSyncResult } from '@/types/sync'

import {
  getCatalogSyncQueueStatus,
  pullCatalogDeltas,
  syncPendingCatalogMutations,
} from './catalog-sync-service'
import { syncOfflineData } from './offline-data-sync'
import { pruneSettledChanges, pushOutbox } from './outbox-push'
import { ticketSyncService } from '@/services/sync/ticket-sync-service'

/** Reloads the catalog of a location. It stands in a higher layer, so the caller passes it in. */
export type RefreshCatalog = (userId: string, locationId: string) => Promise<unknown>

const nothingPushed: CatalogSyncResult = { pending: 0, completed: 0, failed: 0, superseded: 0 }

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

async function sendEverything(userId: string, refreshCatalog?: RefreshCatalog) {
  const catalogResult = settings.performanceFeatures.catalogQueueSync
    ? await syncPendingCatalogMutations()
    : nothingPushed
  // Before the sales: the backend drops the name of a customer whom it does not know.
  await pushOutbox(['customers'])
  await teamService.syncOfflineClockSessions()
  await syncOfflineData(userId)
  await ticketSyncService.syncPendingTickets()
  const catalogRefresh = await renewCatalog(userId, catalogResult, refreshCatalog)
  await pruneSettledChanges()
  return { catalogResult, catalogRefresh, catalogQueue: await getCatalogSyncQueueStatus() }
}

async function run(userId: string, refreshCatalog?: RefreshCatalog): Promise<boolean> {
  const startedAt = Date.now()
  if (!isOnlineState(await getNetworkState())) return false
  // After an offline start the client has none, and the backend would refuse every row.
  if (!(await ensureOnlineSupabaseSession()) || (await findSignedInUser()) !== userId) return false

  appEvents.emit('pos_pending_sync_started', { userId, timestamp: Date.now() })
  const ended = () => ({ userId, durationMs: Date.now() - startedAt, timestamp: Date.now() })
  try {
    const results = await sendEverything(userId, refreshCatalog)
    appEvents.emit('pos_pending_sync_complete', { ...ended(), success: true, ...results })
    return true
  } catch (error) {
    const message = error instanceof Error ? error.message : 'Pending sync failed'
    appEvents.emit('pos_pending_sync_complete', { ...ended(), success: false, error: message })
    throw error
  }
}

let running: Promise<boolean> | null = null

/**
 * Sends what waits on this device, then renews the catalog when given the way to. False when it could not begin.
 * One run at a time: a call during a run gets that run's result.
 */
async function syncDataForUser(userId: string, refreshCatalog?: RefreshCatalog): Promise<boolean> {
  if (!userId) return false
  running ??= run(userId, refreshCatalog).finally(() => {
    running = null
  })
  return running
}

export const syncService = { syncDataForUser }

export const initializeOfflineDatabase = ensureDatabaseReady

export const showInternetRequiredToast = () =>
  console.warn('Internet connection is required for this action.')
