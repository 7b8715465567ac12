import { syncAndCatchUp } from '@/services/app/sync-and-catch-up'
import { sendEarlierSales } from '@/services/domain/payments/send-sale'
import { flushInventoryMovementsBestEffort } from '@/services/domain/payments/stock'
import { onNetworkChange } from '@/services/platform/device/network-state'
import { isOnlineState, isReachableState, mayDeviceBeOnline } from '@/services/platform/online'
import { syncService } from '@/services/sync/sync-run'
import { isSyncRunNeeded } from '@/services/sync/waiting-work'
import { createSingleFlight } from '@/utils/single-flight'

/** A failed send is repeated after this time: while the network stays, no reconnect would do it. */
const LEFT_WORK_MS = 60_000

const runs = createSingleFlight<boolean>()
let isRunOwed = false

/** For a sync run that cannot begin: it is made up for within a minute. */
export const postponeSync = (): void => void (isRunOwed = true)

async function run(userId: string): Promise<boolean> {
  isRunOwed = false
  const hasRun = await syncAndCatchUp(userId)
  if (!hasRun) postponeSync()
  return hasRun
}

/**
 * The sync of a start, a resume or a reconnect. A run under way may have missed what waits by now: another follows it,
 * without a second read of the catalog.
 */
export async function syncPendingData(userId: string): Promise<boolean> {
  const earlier = runs.find(userId)
  if (earlier && (await earlier.catch(() => false))) return syncService.syncDataForUser(userId)
  return runs.run(() => run(userId), userId)
}

const warn = (error: unknown) => console.warn('[SyncService] Pending sync will retry in background:', error)

async function sendWhatIsLeft(userId: string): Promise<void> {
  if (!(await mayDeviceBeOnline())) return
  if (isRunOwed) await syncPendingData(userId).catch(warn)
  // Without a read of the catalog: the feed has been live all along.
  else if (await isSyncRunNeeded()) await syncService.syncDataForUser(userId).catch(warn)
  await Promise.all([sendEarlierSales(), flushInventoryMovementsBestEffort()])
}

/** Sends what waits now, and later whatever no recovery has sent. Returns the function that stops this. */
export function keepSending(userId: string): () => void {
  const sync = () => void syncPendingData(userId).catch(warn)
  sync()
  const timer = setInterval(() => void sendWhatIsLeft(userId).catch(warn), LEFT_WORK_MS)
  // A recovery begins as soon as there is a network, but sales are sent only once the internet can be reached.
  let wasUnsure = false
  const stopListening = onNetworkChange((state) => {
    if (wasUnsure && isReachableState(state)) sync()
    wasUnsure = isOnlineState(state) && !isReachableState(state)
  })
  return () => {
    clearInterval(timer)
    stopListening()
  }
}
