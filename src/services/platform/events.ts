import { createEventBus } from '@/utils/event-bus'

interface Stamped {
  /** Epoch milliseconds. */
  timestamp: number
}

/** What happened in the app: sales, edits, start-up and sync. Each feature adds its own events here. */
export interface AppEvents {
  pos_pending_sync_started: Stamped
  pos_pending_sync_complete: Stamped & { success: boolean }
}

/** What happened to the device or to where it works. */
export interface DeviceEvents {
  app_reconnect_recovery_requested: Stamped
}

export const appEvents = createEventBus<AppEvents>()
export const deviceEvents = createEventBus<DeviceEvents>()
