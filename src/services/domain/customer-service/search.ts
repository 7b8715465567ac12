import { subDays } from 'date-fns/subDays'

import { dataOf } from '@/services/domain/shared/catalog-copies'
import { requireOwner } from '@/services/domain/shared/owner'
import { readAllPages } from '@/services/platform/paged-read'
import { backendNow } from '@/services/platform/backend-clock'
import { supabase } from '@/services/platform/supabase'
import { fullName } from '@/utils/names'

import { searchConditions } from './matching'
import { type CustomerRow, initials } from './records'

export interface CustomerFilter {
  search?: string
  /** "recent": within 30 days. */
  lastVisited?: string
  hasVisited?: boolean
  minSpent?: number
  maxSpent?: number
  groupId?: string
  createdAfter?: string
  createdBefore?: string
}

function selectCustomers(userId: string, filter: CustomerFilter) {
  const { search, lastVisited, hasVisited, minSpent, maxSpent, groupId, createdAfter, createdBefore } = filter
  const columns = groupId ? '*, customer_group_members!inner(group_id)' : '*'
  let query = supabase.from('customers').select<string, CustomerRow>(columns).eq('user_id', userId)
  if (search) for (const condition of searchConditions(search)) query = query.or(condition)
  if (lastVisited === 'recent') query = query.gte('last_visited', subDays(backendNow(), 30).toISOString())
  if (hasVisited === true) query = query.not('last_visited', 'is', null)
  if (hasVisited === false) query = query.is('last_visited', null)
  if (minSpent !== undefined) query = query.gte('total_spent', minSpent)
  if (maxSpent !== undefined) query = query.lte('total_spent', maxSpent)
  if (groupId) query = query.eq('customer_group_members.group_id', groupId)
  if (createdAfter) query = query.gte('created_at', createdAfter)
  if (createdBefore) query = query.lte('created_at', createdBefore)
  return query.order('created_at', { ascending: false })
}

const withNames = (row: CustomerRow) => ({
  ...row,
  fullName: fullName(row.first_name, row.last_name),
  initials: initials(row),
})

const formatCustomer = (row: CustomerRow) => ({ ...withNames(row), last_visit_date: row.last_visited })

/** All that match on the backend, of every location, the newest first. */
export async function filterCustomers(filter: CustomerFilter) {
  const userId = await requireOwner('User not authenticated')
  const answer = await readAllPages(() => selectCustomers(userId, filter))
  return dataOf(answer, 'Error filtering customers:').map(formatCustomer)
}

export async function searchCustomers(search: string) {
  const userId = await requireOwner('Not authenticated')
  const answer = await readAllPages(() => selectCustomers(userId, { search }))
  return dataOf(answer, 'Error searching customers:').map(withNames)
}
