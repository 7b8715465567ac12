import { backendNow } from '@/services/platform/backend-clock'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import { codeOf, messageOf } from '@/utils/errors'

import { getCurrentLocationId } from './location-fallback-service'
import { isDefaultVariation } from './printing/kitchen-auto-printer/lines'
import { atLocation } from './shared/filter-values'
import { listWaitingSales } from './transactions/device-sales'

type Views = Database['public']['Views']

export type UnattributedPayment = Views['unattributed_payments']['Row']
export type SuspectedDuplicate = Views['suspected_duplicate_payments']['Row']
export type InventoryDrift = Views['inventory_balance_drift']['Row'] & { name?: string }

export const ROWS_SHOWN = 50
/** One more than is shown, to tell that there are more. */
const ROWS_READ = ROWS_SHOWN + 1

/** Sales that only this register has: no check on the backend and no report includes them. */
export const listUnsentSales = () => listWaitingSales({ teamMemberId: null, locationId: null })

/** A running register that has a network is heard every minute. */
const SILENT_AFTER_MS = 300_000
/** A register that was silent for longer is not in use. */
const FORGOTTEN_AFTER_MS = 2 * 86_400_000

/** Registers of all locations that may have sold without a network: nobody else has these sales yet. */
export async function listSilentRegisters() {
  const before = (ms: number) => new Date(+backendNow() - ms).toISOString()
  const { data } = await supabase
    .from('pos_devices')
    .select('id, device_name, last_seen_at, location_id')
    .lt('last_seen_at', before(SILENT_AFTER_MS))
    .gt('last_seen_at', before(FORGOTTEN_AFTER_MS))
    .order('last_seen_at', { ascending: false })
    .limit(ROWS_READ)
    .throwOnError()
  return data
}

// Each list is of one location. Rows without a location may belong to any, so all lists have them.

export async function listUnattributedPayments(
  locationId = getCurrentLocationId(),
): Promise<UnattributedPayment[]> {
  const { data } = await supabase
    .from('unattributed_payments')
    .select('id, reference, amount, payment_method, created_at, location_id')
    .or(atLocation(locationId))
    .order('created_at', { ascending: false })
    .limit(ROWS_READ)
    .throwOnError()
  return data
}

export async function listSuspectedDuplicates(
  locationId = getCurrentLocationId(),
): Promise<SuspectedDuplicate[]> {
  const { data } = await supabase
    .from('suspected_duplicate_payments')
    .select('payment_id_a, payment_id_b, amount, payment_method, created_at_b, seconds_apart, location_id')
    .or(atLocation(locationId))
    .order('created_at_b', { ascending: false })
    .limit(ROWS_READ)
    .throwOnError()
  return data
}

/** A row whose name cannot be read comes without it. */
export async function listInventoryDrift(locationId = getCurrentLocationId()): Promise<InventoryDrift[]> {
  const { data: rows } = await supabase
    .from('inventory_balance_drift')
    .select('variation_id, cached_balance, ledger_sum, drift, location_id')
    .or(atLocation(locationId))
    .limit(ROWS_READ)
    .throwOnError()
  const ids = [...new Set(rows.flatMap((row) => row.variation_id || []))]
  if (ids.length === 0) return rows
  const { data: variations } = await supabase
    .from('pos_variations')
    .select('id, name, item:pos_items(name)')
    .in('id', ids)
  const names = new Map(
    variations?.map(({ id, name, item }) => [
      id,
      isDefaultVariation(name, item.name) ? item.name : `${item.name} (${name})`,
    ]),
  )
  return rows.map((row) => ({ ...row, name: names.get(row.variation_id ?? '') }))
}

const MISSING_CODES = ['PGRST205', 'PGRST202', '42P01']

/** The backend simply lacks the view. */
export const isMissingView = (error: unknown): boolean =>
  MISSING_CODES.includes(codeOf(error) ?? '') || /does not exist|schema cache/i.test(messageOf(error))
