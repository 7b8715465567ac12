import { requireUserId } from '@/services/domain/shared/backend-reads'
import { dataOf } from '@/services/domain/shared/catalog-copies'
import { readAllPages } from '@/services/platform/paged-read'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'

type TransactionFields = Database['public']['Tables']['customer_transactions']['Insert']

export async function getCustomerTransactions(customerId: string) {
  await requireUserId()
  const answer = await readAllPages(() =>
    supabase
      .from('customer_transactions')
      .select('*')
      .eq('customer_id', customerId)
      .order('transaction_date', { ascending: false }),
  )
  return dataOf(answer, 'Error in getCustomerTransactions:')
}

/** Does not change the customer's totals: those follow from the payments. */
export async function addCustomerTransaction(fields: TransactionFields) {
  await requireUserId()
  const transaction = { ...fields, transaction_date: fields.transaction_date ?? new Date().toISOString() }
  const answer = await supabase.from('customer_transactions').insert(transaction).select().single()
  return dataOf(answer, 'Error in addCustomerTransaction:')
}
