import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { isOnline } from './directory'

/** Sends the clock data that waits on this device. */
export async function syncOfflineClockSessions(): Promise<void> {
  if (!(await isOnline())) return
  await teamSyncService.syncPendingClockEvents()
  await teamSyncService.syncPendingClockSessions()
  await teamSyncService.syncPendingShiftLogs()
}
