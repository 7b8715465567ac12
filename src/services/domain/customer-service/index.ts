import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { changeRecord } from '@/services/domain/shared/change-record'
import { cacheRows, dataOf } from '@/services/domain/shared/catalog-copies'
import { requireOwner } from '@/services/domain/shared/owner'
import { type CatalogScope, toCondition, toFilters } from '@/services/domain/shared/scope'
import { backendNow } from '@/services/platform/backend-clock'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import {
  deleteRecord,
  getRecordById,
  insertRecord,
  queryRecords,
  updateRecord,
} from '@/services/platform/database/records'
import { supabase } from '@/services/platform/supabase'
import type { Edit } from '@/utils/changes'
import { logFailure } from '@/utils/errors'

import { matchingCustomers, searchConditions } from './matching'
import { type Customer, type CustomerFields, type CustomerRow, fromLocalRow } from './records'

// The caller chooses between the backend and this device. When one fails, the other is not asked instead.

export interface CustomerListOptions {
  limit?: number
  offset?: number
  search?: string
  sortBy?: keyof CustomerRow
  sortOrder?: 'asc' | 'desc'
  /** Also those who belong to another location. */
  everywhere?: boolean
}

type Page = Required<Omit<CustomerListOptions, 'everywhere'>>

/** So that a sale can name them without a connection. */
const cacheCustomers = (rows: CustomerRow[]) => cacheRows('customers', rows, 'synced')

async function listOnBackend(scope: CatalogScope, { limit, offset, search, sortBy, sortOrder }: Page) {
  let query = supabase.from('customers').select('*').match(toFilters(scope))
  for (const condition of search ? searchConditions(search) : []) query = query.or(condition)
  const answer = await query
    // Imported contacts have never bought anything: they come after those who have.
    .order(sortBy, { ascending: sortOrder === 'asc', nullsFirst: false })
    .order('created_at', { ascending: false })
    .order('id')
    .range(offset, offset + limit - 1)
  const rows = dataOf(answer, 'Error getting customers:')
  await cacheCustomers(rows)
  return rows
}

async function listOnDevice(scope: CatalogScope, { limit, offset, search, sortBy, sortOrder }: Page) {
  const { where, values } = toCondition(scope)
  const rows = await queryRecords<CustomerRow>('customers', where, values, 'created_at DESC')
  const direction = sortOrder === 'asc' ? 1 : -1
  return matchingCustomers(rows, search)
    .sort((one, other) => {
      const [left, right] = [one[sortBy] ?? '', other[sortBy] ?? '']
      return direction * (Number(left > right) - Number(left < right))
    })
    .slice(offset, offset + limit)
    .map(fromLocalRow)
}

const currentScope = async (everywhere: boolean): Promise<CatalogScope> => ({
  userId: await requireOwner(),
  includeInactive: true,
  locationId: everywhere ? null : getCurrentLocationId(),
})

/** One page of the current location's customers. */
export async function getCustomers(
  {
    limit = 20,
    offset = 0,
    search = '',
    sortBy = 'last_visited',
    sortOrder = 'desc',
    everywhere = false,
  }: CustomerListOptions = {},
  online = true,
): Promise<Customer[]> {
  const scope = await currentScope(everywhere)
  const rows = await (online ? listOnBackend : listOnDevice)(scope, {
    limit,
    offset,
    search,
    sortBy,
    sortOrder,
  })
  return rows.map((row) => (row.last_visited ? { ...row, last_visit_date: row.last_visited } : row))
}

/** How many `getCustomers` would list without a limit. Only the backend knows. */
export async function countCustomers({
  search = '',
  everywhere = false,
}: Pick<CustomerListOptions, 'search' | 'everywhere'> = {}): Promise<number> {
  const scope = await currentScope(everywhere)
  let query = supabase.from('customers').select('*', { count: 'exact', head: true }).match(toFilters(scope))
  for (const condition of search ? searchConditions(search) : []) query = query.or(condition)
  return (await query.throwOnError()).count ?? 0
}

async function findOnDevice(id: string): Promise<CustomerRow | null> {
  const row = await getRecordById<CustomerRow>('customers', id)
  return row && fromLocalRow(row)
}

/** Null when the owner has no such customer. */
export async function getCustomerById(id: string, online = true): Promise<Customer | null> {
  const user_id = await requireOwner()
  const onBackend = () => supabase.from('customers').select().match({ id, user_id }).maybeSingle()
  const row = online ? dataOf(await onBackend(), 'Error getting customer:') : await findOnDevice(id)
  return row && { ...row, last_visit_date: row.last_visited }
}

/**
 * With an `id`, a repeated call stores no second customer. Offline the customer is stored here and sent later: null
 * when that failed.
 */
export async function createCustomer(fields: CustomerFields, online = true): Promise<CustomerRow | null> {
  const now = backendNow().toISOString()
  const customer = {
    ...fields,
    user_id: await requireOwner(),
    location_id: getCurrentLocationId(),
    created_at: now,
    updated_at: now,
  }
  if (!online) {
    const stored = await insertRecord('customers', customer)
    return stored && findOnDevice(stored.id)
  }
  const answer = await supabase.from('customers').upsert(customer).select().single()
  const row = dataOf(answer, 'Error creating customer:')
  await cacheCustomers([row])
  return row
}

/**
 * Also moves the customer to the current location. Offline it returns the change, or null when it could not be stored.
 */
export async function updateCustomer(id: string, { loaded, changed }: Edit<CustomerFields>, online = true) {
  await requireOwner()
  const moved = { ...changed, location_id: getCurrentLocationId() }
  if (!online)
    return updateRecord('customers', id, { ...moved, updated_at: new Date().toISOString() }, loaded)
  const { record } = await logFailure('Error updating customer:', () =>
    changeRecord('customers', id, { loaded, changed: moved }),
  )
  await cacheCustomers([record])
  return record
}

export async function deleteCustomer(id: string, online = true): Promise<boolean> {
  const user_id = await requireOwner()
  if (!online) return deleteRecord('customers', id)
  dataOf(await supabase.from('customers').delete().match({ id, user_id }), 'Error deleting customer:')
  await safeExecuteQuery('DELETE FROM customers WHERE id = ?', [id])
  return true
}
