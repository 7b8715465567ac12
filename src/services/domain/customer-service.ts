/*
 * Lists the latest visitors of the current location and creates new customers there. A listing
 * reads at most 20 stored rows, then works out spend and visits from their payments; a new
 * customer goes to the backend or into the device's database, as the caller says. Both need a
 * signed-in user before anything is read or stored. Backend errors are logged and thrown again,
 * except when only the payments fail: then the stored totals are returned.
 */
import { getCurrentUserId, getRecordById, insertRecord } from '@/services/platform/database/records'
import { readAllPages } from '@/services/platform/paged-read'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'

import { toFilters } from '@/services/domain/shared/scope'
import { LocationFallbackService } from './location-fallback-service'

type CustomerTable = Database['public']['Tables']['customers']
type CustomerRow = CustomerTable['Row']

export interface Customer extends CustomerRow {
  /** Only of one who has paid before. */
  last_visit_date?: string
}

/** Spend and visits as the customer's payments tell them: the stored ones lag behind. */
async function withTotals(customers: CustomerRow[]): Promise<Customer[]> {
  // One query covers the payments of all the listed customers, read page by page; they are divided
  // by customer_id below.
  const { data: payments, error } = await readAllPages(() =>
    supabase
      .from('payments')
      .select('id, customer_id, amount, created_at')
      .in(
        'customer_id',
        customers.map(({ id }) => id),
      ),
  )
  if (error) {
    console.warn('Error loading payment aggregates for customers:', error.message)
    return customers
  }
  return customers.map((customer) => {
    const own = payments.filter(({ customer_id }) => customer_id === customer.id)
    // Payments without a date drop out here. The rest sort as text, which puts the newest last as
    // long as the timestamps share one format.
    const visits = own.flatMap(({ created_at }) => created_at ?? []).sort()
    const last_visited = visits.at(-1)
    // With no dated payment the stored row is returned untouched, and last_visit_date stays unset.
    if (!last_visited) return customer
    const total_spent = own.reduce((sum, { amount }) => sum + Number(amount ?? 0), 0)
    // Payments of 10 and 5 give total_spent 15 and total_visits 2. An undated payment counts in
    // both as soon as another one has a date.
    return { ...customer, total_spent, total_visits: own.length, last_visited, last_visit_date: last_visited }
  })
}

async function requireUserId(): Promise<string> {
  const userId = await getCurrentUserId()
  if (!userId) throw new Error('Authentication required')
  return userId
}

/** The current location's latest visitors. */
export async function getCustomers(): Promise<Customer[]> {
  const userId = await requireUserId()
  const scope = { userId, includeInactive: true, locationId: LocationFallbackService.getCurrentLocationId() }
  const { data: customers, error } = await supabase
    .from('customers')
    .select('*')
    .match(toFilters(scope))
    .order('last_visited', { ascending: false })
    .limit(20)
  // An empty list is answered at once, without asking for payments.
  if (!error) return customers.length > 0 ? withTotals(customers) : []
  console.error('Error getting customers:', error.message)
  throw error
}

/** Without a connection the device keeps the customer and sends it later. Null when it could not. */
export async function createCustomer(
  fields: Omit<CustomerTable['Insert'], 'id' | 'user_id' | 'location_id' | 'created_at' | 'updated_at'>,
  online = true,
): Promise<CustomerRow | null> {
  const now = new Date().toISOString()
  const customer = {
    ...fields,
    user_id: await requireUserId(),
    location_id: LocationFallbackService.getCurrentLocationId(),
    created_at: now,
    updated_at: now,
  }
  if (!online) {
    const stored = await insertRecord('customers', customer)
    // A null from insertRecord is passed on; otherwise the row is read back, so the caller gets it
    // as the device holds it.
    return stored && getRecordById<CustomerRow>('customers', stored.id)
  }
  const { data, error } = await supabase.from('customers').insert(customer).select().single()
  if (!error) return data
  console.error('Error creating customer:', error.message)
  throw error
}
