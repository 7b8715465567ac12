import { followChanges } from '@/services/platform/change-feed'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { secureStore } from '@/services/platform/device/secure-store'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import { messageOf } from '@/utils/errors'
import { parseJsonRecord } from '@/utils/json'

export type TicketAction = 'bill_print' | 'ticket_print' | 'add_items'

/** For which actions on a ticket the owner or a manager has to enter a PIN. One per location. */
export interface TicketActionPolicy {
  version: number
  requireBillReprintOverride: boolean
  requireTicketPrintOverride: boolean
  /** Once the bill was printed. */
  requireAddItemsOverride: boolean
  updatedAt: string | null
}

/** For a location without a policy. */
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

/** Before a ticket's first bill is printed, anybody may print it and add items. */
export const needsApproval = (
  policy: TicketActionPolicy,
  action: TicketAction,
  billPrintCount: number,
): boolean =>
  ({
    bill_print: billPrintCount > 0 && policy.requireBillReprintOverride,
    ticket_print: policy.requireTicketPrintOverride,
    add_items: billPrintCount > 0 && policy.requireAddItemsOverride,
  })[action]

type PolicyRow = Database['public']['Tables']['location_ticket_action_policies']['Row']

type StoredPolicy = { [Field in keyof TicketActionPolicy]?: unknown }

const normalize = (stored: StoredPolicy): TicketActionPolicy => ({
  version: Number(stored.version ?? 0),
  requireBillReprintOverride: stored.requireBillReprintOverride === true,
  requireTicketPrintOverride: stored.requireTicketPrintOverride === true,
  requireAddItemsOverride: stored.requireAddItemsOverride !== false,
  updatedAt: stored.updatedAt == null ? null : String(stored.updatedAt),
})

const fromRow = (row: PolicyRow): TicketActionPolicy =>
  normalize({
    version: row.version,
    requireBillReprintOverride: row.require_bill_reprint_override,
    requireTicketPrintOverride: row.require_ticket_print_override,
    requireAddItemsOverride: row.require_add_items_override,
    updatedAt: row.updated_at,
  })

// The copy of the backend's last answer

const copyKey = (locationId: string) => `ticket-action-policy_${locationId}`

async function storeCopy(locationId: string, policy: TicketActionPolicy, source: 'server' | 'update') {
  const copy = { policy, source, cachedAt: new Date().toISOString() }
  await secureStore.setItem(copyKey(locationId), JSON.stringify(copy))
  return policy
}

/** Null also when the copy cannot be read. */
export async function loadCachedTicketActionPolicy(locationId: string): Promise<TicketActionPolicy | null> {
  const copy = await secureStore.getItem(copyKey(locationId)).catch((error) => {
    console.warn('The ticket action policy on this device cannot be read:', error)
    return null
  })
  const policy = parseJsonRecord(copy)?.policy
  return policy && typeof policy === 'object' ? normalize(policy) : null
}

// On the backend

/** Leaves a copy on this device. */
export async function fetchTicketActionPolicy(locationId: string): Promise<TicketActionPolicy> {
  const { data: row } = await supabase
    .from('location_ticket_action_policies')
    .select('*')
    .eq('location_id', locationId)
    .maybeSingle()
    .throwOnError()
  return storeCopy(locationId, row ? fromRow(row) : { ...DEFAULT_TICKET_ACTION_POLICY }, 'server')
}

/** Fields that are left out stay as they are on the backend. */
export interface TicketActionPolicyChange extends Partial<Omit<TicketActionPolicy, 'version' | 'updatedAt'>> {
  locationId: string
  /** Of the owner or a manager. The backend checks it. */
  pin: string
}

export async function updateTicketActionPolicy(
  change: TicketActionPolicyChange,
): Promise<TicketActionPolicy> {
  const { data, error } = await supabase.rpc('update_location_ticket_action_policy', {
    p_location_id: change.locationId,
    p_require_bill_reprint_override: change.requireBillReprintOverride,
    p_require_ticket_print_override: change.requireTicketPrintOverride,
    p_require_add_items_override: change.requireAddItemsOverride,
    p_pin: change.pin,
  })
  if (error) throw error
  const [row] = [data].flat()
  if (!row) throw new Error('Ticket action policy update returned no data')
  const policy = fromRow(row)
  // The backend has made the change: a copy that fails here is only logged.
  await storeCopy(change.locationId, policy, 'update').catch((failure) =>
    console.warn('The ticket action policy cannot be stored on this device:', failure),
  )
  return policy
}

/** The backend was asked, and knows no owner or manager with this PIN. */
export const isPinRefusal = (error: unknown): boolean =>
  /invalid owner or manager pin/i.test(messageOf(error))

/** Also calls back once the feed is live: the policy may have changed before. Returns the function that ends this. */
export const subscribeToTicketActionPolicy = (locationId: string, onChange: () => unknown): (() => void) =>
  followChanges({
    name: `ticket-action-policy-${locationId}`,
    tables: [{ table: 'location_ticket_action_policies', filter: `location_id=eq.${locationId}` }],
    onBurst: () => onChange(),
  })

export {
  fetchTicketActionPolicy as fetchLocationTicketActionPolicy,
  subscribeToTicketActionPolicy as subscribeToTicketActionPolicyChanges,
  updateTicketActionPolicy as updateLocationTicketActionPolicy,
}

// Loads that never fail

export interface LoadedTicketActionPolicy {
  policy: TicketActionPolicy
  source: 'server' | 'cache' | 'fail-closed'
  hasCachedPolicy: boolean
  /** Why the backend's answer is missing. */
  error: string | null
}

export async function loadTicketActionPolicyFromDevice(
  locationId: string,
): Promise<LoadedTicketActionPolicy> {
  const policy = await loadCachedTicketActionPolicy(locationId)
  return policy
    ? { policy, source: 'cache', hasCachedPolicy: true, error: null }
    : {
        policy: { ...FAIL_CLOSED_TICKET_ACTION_POLICY },
        source: 'fail-closed',
        hasCachedPolicy: false,
        error: null,
      }
}

export async function loadTicketActionPolicy(locationId: string): Promise<LoadedTicketActionPolicy> {
  try {
    return {
      policy: await fetchTicketActionPolicy(locationId),
      source: 'server',
      hasCachedPolicy: true,
      error: null,
    }
  } catch (error) {
    return { ...(await loadTicketActionPolicyFromDevice(locationId)), error: messageOf(error, String(error)) }
  }
}

// In the local database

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

export async function loadPersistedTicketActionPolicy(locationId: string): Promise<TicketActionPolicy> {
  const [row] = await executeSelectQuery<Record<keyof PolicyRow, unknown>>(
    'SELECT * FROM location_ticket_action_policies WHERE location_id = ?',
    [locationId],
  )
  if (!row) return { ...FAIL_CLOSED_TICKET_ACTION_POLICY }
  return normalize({
    version: row.version,
    requireBillReprintOverride: Boolean(row.require_bill_reprint_override),
    requireTicketPrintOverride: Boolean(row.require_ticket_print_override),
    requireAddItemsOverride: row.require_add_items_override !== 0,
    updatedAt: row.updated_at,
  })
}
