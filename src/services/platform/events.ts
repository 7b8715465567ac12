import type { Location } from '@/types/location'
import type { PosPolicyAction, PosRuntimeMode } from '@/types/pos-policy'
import type { CatalogQueueStatus, CatalogRefresh, CatalogSyncResult } from '@/types/sync'
import { createEventBus } from '@/utils/event-bus'

interface Stamped {
  /** Epoch milliseconds. */
  timestamp: number
}

/** What happened in the app: sales, edits, start-up and sync. Each feature adds its own events here. */
export interface AppEvents {
  pos_pending_sync_started: Stamped & { userId: string }
  pos_pending_sync_complete: Stamped & { userId: string; durationMs: number } & (
      | {
          success: true
          catalogResult: CatalogSyncResult
          /** Null when the run did not renew the catalog. */
          catalogRefresh: CatalogRefresh | null
          catalogQueue: CatalogQueueStatus
        }
      | { success: false; error: string }
    )
  pos_policy_action_blocked: Stamped & {
    action: PosPolicyAction
    mode: PosRuntimeMode
    terminalLocked: boolean
    policyVersion: number
  }
  pos_terminal_locked: Stamped & { reason: string }
  pos_terminal_unlocked: Stamped
  /** A member was created or edited. */
  TEAM_MEMBER_CHANGED: undefined
  pos_employee_pin_attempt: Stamped & {
    success: boolean
    teamMemberId?: string
    locationId?: string
    /** Why the attempt could not be decided; a wrong PIN has none. */
    error?: string
  }
}

/** What happened to the device or to where it works. */
export interface DeviceEvents {
  app_reconnect_recovery_requested: Stamped
  location_switched: {
    previousLocationId?: string
    previousLocation: Location | null
    newLocationId: string
    newLocation: Location
  }
  location_switch_complete: {
    /** The one asked for, even when the switch failed. */
    locationId: string
    success: boolean
    /** The previous one, when the register went back to it. */
    restoredLocationId?: string
  }
}

export const appEvents = createEventBus<AppEvents>()
export const deviceEvents = createEventBus<DeviceEvents>()
