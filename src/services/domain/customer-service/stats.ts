import { startOfMonth } from 'date-fns/startOfMonth'

import { readAll, requireUserId } from '@/services/domain/shared/backend-reads'
import { backendNow } from '@/services/platform/backend-clock'
import { supabase } from '@/services/platform/supabase'

import type { CustomerRow } from './records'

export interface CustomerStats {
  totalCustomers: number
  newCustomersThisMonth: number
  returningCustomersPercentage: number
  avgCustomerSpend: number
}

function statsOf(
  customers: Pick<CustomerRow, 'created_at' | 'total_visits' | 'total_spent'>[],
): CustomerStats {
  const month = startOfMonth(backendNow())
  const returning = customers.filter(({ total_visits }) => total_visits > 1)
  const spent = customers.reduce((sum, { total_spent }) => sum + total_spent, 0)
  const perCustomer = (sum: number) => (customers.length ? sum / customers.length : 0)
  return {
    totalCustomers: customers.length,
    newCustomersThisMonth: customers.filter(({ created_at }) => new Date(created_at) >= month).length,
    returningCustomersPercentage: perCustomer(100 * returning.length),
    avgCustomerSpend: perCustomer(spent),
  }
}

/** Of every location. All zero when they cannot be read. */
export async function getCustomerStats(): Promise<CustomerStats> {
  try {
    const userId = await requireUserId()
    const columns = 'id, created_at, total_visits, total_spent'
    return statsOf(await readAll(() => supabase.from('customers').select(columns).eq('user_id', userId)))
  } catch (error) {
    console.error('Error fetching total customers:', error)
    return statsOf([])
  }
}
