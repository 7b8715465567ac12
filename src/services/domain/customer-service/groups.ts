/*
 * Keeps an owner's customer groups and their members on the backend; there is no offline path.
 * Each function first requires a user, then hands the backend's answer to dataOf together with a
 * label for the error.
 */
import { requireUserId } from '@/services/domain/shared/backend-reads'
import { dataOf } from '@/services/domain/shared/catalog-copies'
import { readAllPages } from '@/services/platform/paged-read'
import { supabase } from '@/services/platform/supabase'

export async function getCustomerGroups() {
  const userId = await requireUserId()
  const answer = await readAllPages(() =>
    supabase
      .from('customer_groups')
      .select('*, members:customer_group_members(count)')
      .eq('user_id', userId)
      .order('created_at', { ascending: false }),
  )
  // The embedded count arrives as a list of one, so `[{ count: 3 }]` becomes member_count 3, and
  // `members` itself is left out.
  return dataOf(answer, 'Error in getCustomerGroups:').map(({ members, ...group }) => ({
    ...group,
    member_count: members[0]?.count ?? 0,
  }))
}

export async function createCustomerGroup(name: string, description?: string | null) {
  const group = { name, description, user_id: await requireUserId() }
  const answer = await supabase.from('customer_groups').insert(group).select().single()
  // A group just made has no members, so 0 is right without a second read.
  return { ...dataOf(answer, 'Error in createCustomerGroup:'), member_count: 0 }
}

export async function addCustomerToGroup(customer_id: string, group_id: string) {
  await requireUserId()
  const answer = await supabase
    .from('customer_group_members')
    .insert({ customer_id, group_id })
    .select()
    .single()
  // 23505 is PostgreSQL's unique violation: the pair is stored already. It is tested before dataOf
  // so that the caller gets this message.
  if (answer.error?.code === '23505') throw new Error('Customer is already in this group')
  return dataOf(answer, 'Error in addCustomerToGroup:')
}

export async function removeCustomerFromGroup(customer_id: string, group_id: string): Promise<void> {
  await requireUserId()
  const answer = await supabase.from('customer_group_members').delete().match({ customer_id, group_id })
  dataOf(answer, 'Error in removeCustomerFromGroup:')
}
