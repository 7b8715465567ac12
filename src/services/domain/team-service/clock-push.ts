/*
 * Pushes waiting clock data one kind after another: events, sessions, shift logs, then retries of
 * sessions. A device known to be offline sends nothing.
 */
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { mayDeviceBeOnline } from '@/services/platform/online'

/** Sends the clock data that waits on this device. */
export async function syncOfflineClockSessions(): Promise<void> {
  if (!(await mayDeviceBeOnline())) return
  await teamSyncService.syncPendingClockEvents()
  await teamSyncService.syncPendingClockSessions()
  await teamSyncService.syncPendingShiftLogs()
  await teamSyncService.retryPendingClockSessions()
}
