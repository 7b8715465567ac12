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
  /** The register has loaded its data and can be used. */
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
  /**
   * Variations whose stock on this device changed: a sale lowered it, or the backend's answer to a sale corrected it.
   */
  LOCAL_STOCK_CHANGED: { id: string; item_id: string; stock_quantity: number }[]
  pos_pending_sync_started: Stamped & { userId: string }
  pos_pending_sync_complete: Stamped & { userId: string; durationMs: number } & (
      | {
          success: true
          catalogResult: CatalogSyncResult
          /** Null when the run did not refresh the catalog. */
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
  /**
   * `profile` comes along when the profile wizard was finished or left. Otherwise the profile has to be read again.
   */
  profile_updated: Stamped & {
    profile?: BusinessProfile
    completedOnboarding?: boolean
    onboardingLoading?: boolean
  }
  /** A member was created or edited. */
  TEAM_MEMBER_CHANGED: undefined
  /**
   * A phone has paid this sale or a part of it while no sheet waited for the phone, or another register has closed its
   * ticket. Any sheet that still charges the sale closes.
   */
  PAID_IN_BACKGROUND: string | null
  /**
   * A payment was taken and goes to the screen that records it. What is charged next is another sale, or the next
   * part of this one.
   */
  PAYMENT_HANDED_OVER: undefined
  /** The cart was emptied, or filled from a ticket. What was chosen for the sale before no longer counts. */
  CART_CLEARED: undefined
  CUSTOMER_CREATED: CartCustomer
  /** A part of a split payment is paid, and the next one is due. */
  OPEN_PAYMENT_METHODS_FOR_SPLIT: undefined
  /** The backend has taken a sale of this register: the id is the backend's. */
  TRANSACTION_CREATED: Stamped & { paymentId: number; creditSale?: boolean; provider?: string }
  /** A sale was backdated or repaid, or its payment gateway has reported a result. */
  TRANSACTION_UPDATED: Stamped & { paymentId: number; creditSale?: boolean; status?: string }
  /** Something to tell the staff, although no screen asked for it. */
  STAFF_NOTICE: string
  /** A change made on this device that will not be sent any more: what it was, and why. */
  EDIT_GIVEN_UP: string
  /** The local database was damaged. A new one has taken its place, with everything that could be read. */
  DATABASE_REPLACED: Salvage
  /** A tax was saved or deactivated on this register. */
  TAXES_CHANGED: undefined
  /** A ticket was saved on this device and waits to be sent. */
  ticket_sync_requested: { delayMs: number }
  /** The backend has heard of the tickets that were changed on this device, unless it has refused them. */
  tickets_sent: undefined
  BARCODE_SCANNED_EVENT: BarcodeScan
  /** The scanner closes by itself. */
  BARCODE_SCANNER_CLOSED_EVENT: { fromScreen?: string; target?: string }
  /** The answers of the variation and stock screens. They are not stored yet. */
  VARIATION_CREATED_EVENT: VariationDraft
  VARIATION_UPDATED_EVENT: VariationDraft
  VARIATION_DELETED_EVENT: string
  STOCK_ADJUSTED_EVENT: StockAdjustment
  ITEM_CREATED: undefined
  ITEM_UPDATED: { itemId: string }
  /** A unit was chosen or created on a unit screen. It is stored. */
  UNIT_SELECTED_EVENT: Unit
  CATEGORY_CREATED: undefined
  /** A category was changed or deleted. */
  CATEGORY_UPDATED: undefined
  pos_employee_pin_attempt: Stamped & {
    success: boolean
    teamMemberId?: string
    locationId?: string
    /** Why the PIN could not be checked. Missing after a wrong PIN. */
    error?: string
  }
}

/** What happened to the device or to where it works. */
export interface DeviceEvents {
  /** The address of a device whose connection came too late. Android cannot be told to stop connecting. */
  LATE_BLUETOOTH_CONNECTION: string
  app_reconnect_recovery_requested: Stamped
  location_switched: {
    previousLocationId?: string
    previousLocation: Location | null
    newLocationId: string
    newLocation: Location
  }
  location_switch_complete: {
    /** The location asked for, also when the switch failed. */
    locationId: string
    success: boolean
    /** The location before, when the register went back to it. */
    restoredLocationId?: string
  }
  /** The policy of the current location was switched on or off on this device. */
  pos_policy_updated: Stamped & { locationId: string; enabled: boolean; policyVersion: number }
}

export const appEvents = createEventBus<AppEvents>()
export const deviceEvents = createEventBus<DeviceEvents>()
