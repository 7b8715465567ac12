import { safeExecuteQuery } from '@/services/platform/database/engine'
import { secureStore } from '@/services/platform/device/secure-store'
import { supabase } from '@/services/platform/supabase'
import { parseJsonRecord } from '@/utils/json'

/** For which actions on a ticket the owner or a manager has to enter a PIN. One per location. */
export interface TicketActionPolicy {
  version: number
  requireBillReprintOverride: boolean
  requireTicketPrintOverride: boolean
  /** Once the bill was printed. */
  requireAddItemsOverride: boolean
  updatedAt: string | null
}

/** Of a location that has none. */
export const DEFAULT_TICKET_ACTION_POLICY: Readonly<TicketActionPolicy> = {
  version: 0,
  requireBillReprintOverride: false,
  requireTicketPrintOverride: false,
  requireAddItemsOverride: true,
  updatedAt: null,
}

/** Where neither the backend nor this device knows the policy. */
export const FAIL_CLOSED_TICKET_ACTION_POLICY: Readonly<TicketActionPolicy> = {
  ...DEFAULT_TICKET_ACTION_POLICY,
  requireBillReprintOverride: true,
  requireTicketPrintOverride: true,
}

type StoredPolicy = { [Field in keyof TicketActionPolicy]?: unknown }

const normalize = (stored: StoredPolicy): TicketActionPolicy => ({
  version: Number(stored.version ?? 0),
  requireBillReprintOverride: stored.requireBillReprintOverride === true,
  requireTicketPrintOverride: stored.requireTicketPrintOverride === true,
  requireAddItemsOverride: stored.requireAddItemsOverride !== false,
  updatedAt: stored.updatedAt == null ? null : String(stored.updatedAt),
})

const copyKey = (locationId: string) => `ticket-action-policy_${locationId}`

/** Leaves a copy on this device. */
export async function fetchTicketActionPolicy(locationId: string): Promise<TicketActionPolicy> {
  const { data: row } = await supabase
    .from('location_ticket_action_policies')
    .select('*')
    .eq('location_id', locationId)
    .maybeSingle()
    .throwOnError()
  const policy = row
    ? normalize({
        version: row.version,
        requireBillReprintOverride: row.require_bill_reprint_override,
        requireTicketPrintOverride: row.require_ticket_print_override,
        requireAddItemsOverride: row.require_add_items_override,
        updatedAt: row.updated_at,
      })
    : { ...DEFAULT_TICKET_ACTION_POLICY }
  const copy = { policy, source: 'server', cachedAt: new Date().toISOString() }
  await secureStore.setItem(copyKey(locationId), JSON.stringify(copy))
  return policy
}

/** One that cannot be read is none. */
export async function loadCachedTicketActionPolicy(locationId: string): Promise<TicketActionPolicy | null> {
  const copy = await secureStore.getItem(copyKey(locationId)).catch((error) => {
    console.warn('The ticket action policy on this device cannot be read:', error)
    return null
  })
  const policy = parseJsonRecord(copy)?.policy
  return policy && typeof policy === 'object' ? normalize(policy) : null
}

/** Where the check of a ticket action finds the policy offline. */
export async function persistTicketActionPolicyCache({
  locationId,
  ...policy
}: TicketActionPolicy & { locationId: string }): Promise<void> {
  await safeExecuteQuery(
    `INSERT OR REPLACE INTO location_ticket_action_policies (location_id, version, require_bill_reprint_override,
       require_ticket_print_override, require_add_items_override, updated_at, cached_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
    [
      locationId,
      policy.version,
      Number(policy.requireBillReprintOverride),
      Number(policy.requireTicketPrintOverride),
      Number(policy.requireAddItemsOverride),
      policy.updatedAt || null,
      new Date().toISOString(),
    ],
  )
}
