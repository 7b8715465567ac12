import type { BarcodeScan } from '@/types/barcode'
import type { CartCustomer } from '@/types/cart'
import type { Unit } from '@/types/catalog'
import type { Location } from '@/types/location'
import type { PosPolicyAction, PosRuntimeDecision, PosRuntimeMode } from '@/types/pos-policy'
import type { BusinessProfile } from '@/types/profile'
import type { RecoveryFields, RecoveryOutcome, RefreshPlanSource, ResumeRecoveryTier } from '@/types/recovery'
import type { StockAdjustment } from '@/types/stock'
import type { CatalogQueueStatus, CatalogRefresh, CatalogSyncResult } from '@/types/sync'
import type { VariationDraft } from '@/types/variation-draft'
import { createEventBus } from '@/utils/event-bus'

import type { Salvage } from './database/salvage/take-over'

interface Stamped {
  /** Epoch milliseconds. */
  timestamp: number
}

type RecoveryEvent<Step extends string> = `app_${'resume' | 'reconnect'}_recovery_${Step}`
type RecoveryEvents = Record<
  RecoveryEvent<'started'>,
  Stamped & RecoveryFields & Pick<RecoveryOutcome, 'mode'>
> &
  Record<
    RecoveryEvent<'prepared' | 'degraded' | 'failed'>,
    Stamped & RecoveryFields & RecoveryOutcome & { durationMs: number }
  >

interface RefreshPlanEvent extends Stamped {
  source: RefreshPlanSource
  userId: string
}

/** What happened in the app: sales, edits, start-up and sync. Each feature adds its own events here. */
export interface AppEvents extends RecoveryEvents {
  /** A load has put the register in place. */
  app_initialization_complete: Stamped & { userId: string; isResumeRecovery: boolean }
  app_resume_recovery_complete: Stamped & {
    userId: string
    mode: 'unified-initialization'
    scope: 'full'
    success: true
  }
  app_resume_recovery_tier_selected: Stamped & {
    tier: ResumeRecoveryTier
    backgroundDurationMs: number
    resumeAction: PosRuntimeDecision['resumeAction']
    userId: string | null
    locationId: string | null
  }
  app_recovery_background_sync_complete: Stamped & RecoveryFields & { durationMs: number }
  app_refresh_plan_started: RefreshPlanEvent
  app_refresh_plan_complete: RefreshPlanEvent & { success: true; catalogRefreshed: boolean }
  app_refresh_plan_failed: RefreshPlanEvent & { success: false; error: string }
  /** Variations whose stock on this device a sale has lowered, or the backend's answer to one has put right. */
  LOCAL_STOCK_CHANGED: { id: string; item_id: string; stock_quantity: number }[]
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
  pos_runtime_policy_decided: Stamped &
    PosRuntimeDecision & { userId: string | null; locationId: string | null; policyVersion: number }
  pos_server_verification_complete: Stamped & {
    success: true
    userId: string
    locationId: string
    policyVersion: number
  }
  pos_offline_stage_changed: Stamped & {
    previousMode: PosRuntimeMode
    mode: PosRuntimeMode
    userId: string | null
    locationId: string | null
  }
  pos_terminal_locked: Stamped & { reason: string }
  pos_terminal_unlocked: Stamped
  /** `profile` comes with a flag of the profile wizard; without one the profile is to be read again. */
  profile_updated: Stamped & {
    profile?: BusinessProfile
    completedOnboarding?: boolean
    onboardingLoading?: boolean
  }
  /** A member was created or edited. */
  TEAM_MEMBER_CHANGED: undefined
  /** The sale that is paid, or a part of it, by a push that nobody waited for or on another register. */
  PAID_IN_BACKGROUND: string | null
  /** A payment is on its way to the screen that records it. What is charged next is another sale, or its next part. */
  PAYMENT_HANDED_OVER: undefined
  /** The cart was emptied, or filled from a ticket: nothing chosen for the sale before it counts any more. */
  CART_CLEARED: undefined
  CUSTOMER_CREATED: CartCustomer
  /** A part of a split payment is paid, and the next one is due. */
  OPEN_PAYMENT_METHODS_FOR_SPLIT: undefined
  /** The backend has taken a sale of this register: the id is the backend's. */
  TRANSACTION_CREATED: Stamped & { paymentId: number; creditSale?: boolean; provider?: string }
  /** A sale was backdated or repaid, or its gateway has given a result. */
  TRANSACTION_UPDATED: Stamped & { paymentId: number; creditSale?: boolean; status?: string }
  /** What the staff has to hear of, although no screen asked for it. */
  STAFF_NOTICE: string
  /** A change that was made here and could not be sent: what it was, and why. */
  EDIT_GIVEN_UP: string
  /** The local database's file was damaged, and another has taken its place with what could be read. */
  DATABASE_REPLACED: Salvage
  /** A tax was saved or deactivated on this register. */
  TAXES_CHANGED: undefined
  /** A ticket was written on this device, and waits for the push. */
  ticket_sync_requested: { delayMs: number }
  BARCODE_SCANNED_EVENT: BarcodeScan
  /** The scanner's route is about to leave, by itself. */
  BARCODE_SCANNER_CLOSED_EVENT: { fromScreen?: string; target?: string }
  /** What the variation and stock routes answer. None of it is stored yet. */
  VARIATION_CREATED_EVENT: VariationDraft
  VARIATION_UPDATED_EVENT: VariationDraft
  VARIATION_DELETED_EVENT: string
  STOCK_ADJUSTED_EVENT: StockAdjustment
  ITEM_CREATED: undefined
  ITEM_UPDATED: { itemId: string }
  /** A unit route was left with this unit, which is stored. */
  UNIT_SELECTED_EVENT: Unit
  CATEGORY_CREATED: undefined
  /** Or deleted. */
  CATEGORY_UPDATED: undefined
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
  /** To this address, after it was given up: Android cannot be told to stop connecting, and keeps what comes of it. */
  LATE_BLUETOOTH_CONNECTION: string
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
  /** The policy of the current location was switched on or off on this device. */
  pos_policy_updated: Stamped & { locationId: string; enabled: boolean; policyVersion: number }
}

export const appEvents = createEventBus<AppEvents>()
export const deviceEvents = createEventBus<DeviceEvents>()
