import { z } from 'zod'

import { generateUniqueReference } from '@/services/domain/payments/payment-record'
import { dataOf } from '@/services/domain/shared/catalog-copies'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import { logFailure } from '@/utils/errors'

// The older form of sale records, backend only. The till records its sales through the payments service.

type Payment = Database['public']['Tables']['payments']['Row']

interface Line {
  /** Of the item. */
  id: string
  price: number
  quantity: number
}

interface TransactionPayment {
  method: string
  provider: string
  reference: string
}

const Begun = z.object({ client_id: z.string() })

async function insertLines<SaleLine extends Line>(transaction_id: string, lines: readonly SaleLine[]) {
  const rows = lines.map(({ id, price, quantity }) => ({
    transaction_id,
    item_id: id,
    quantity,
    price_per_unit: price,
    discount_amount: 0,
    total_price: price * quantity,
  }))
  const stored = dataOf(
    await supabase.from('pos_transaction_items').insert(rows).select(),
    'Error creating transaction items:',
    'Failed to create transaction items',
  )
  return stored.map((row, index) => ({ ...row, item: lines[index] }))
}

/** Needs a backend that keeps a transaction open over several requests; any other refuses at the start. */
export async function createTransaction<SaleLine extends Line>(
  lines: readonly SaleLine[],
  payment: TransactionPayment,
  notes?: string | null,
  customerId?: string | null,
) {
  const begun = Begun.parse(
    dataOf(
      await supabase.rpc('begin_transaction'),
      'Error starting transaction:',
      'Failed to start transaction',
    ),
  )
  try {
    const row = {
      reference_number: generateUniqueReference(),
      total_amount: lines.reduce((sum, { price, quantity }) => sum + price * quantity, 0),
      payment_method: payment.method,
      payment_provider: payment.provider,
      payment_reference: payment.reference,
      payment_status: 'Pending',
      notes,
      customer_id: customerId,
    }
    const transaction = dataOf(
      await supabase.from('pos_transactions').insert(row).select().single(),
      'Error creating transaction:',
      'Failed to create transaction',
    )
    const items = await insertLines(transaction.id, lines)
    dataOf(
      await supabase.rpc('commit_transaction', begun),
      'Error committing transaction:',
      'Failed to commit transaction',
    )
    return { ...transaction, items }
  } catch (error) {
    const rollback = await supabase.rpc('rollback_transaction', begun)
    if (rollback.error) console.error('Error rolling back transaction:', rollback.error)
    console.error('Error in createTransaction:', error)
    throw error
  }
}

export const updateTransactionStatus = (id: string, status: string, reference?: string) =>
  logFailure('Error in updateTransactionStatus:', async () => {
    const changes = {
      payment_status: status,
      updated_at: new Date().toISOString(),
      ...(reference && { payment_reference: reference }),
    }
    return dataOf(
      await supabase.from('pos_transactions').update(changes).eq('id', id).select().single(),
      'Error updating transaction status:',
      'Failed to update transaction status',
    )
  })

// Payments, read in the same shape

const toPosTransaction = (payment: Payment) => ({
  id: String(payment.id),
  reference_number: payment.reference || '',
  transaction_date: payment.created_at,
  total_amount: Number(payment.amount) || 0,
  payment_method: payment.payment_method || 'unknown',
  payment_provider: payment.api_source || '',
  payment_reference: payment.response_order_id || '',
  payment_status: payment.payment_status || 'Pending',
  notes: payment.product || '',
  customer_id: payment.customer_id || '',
  user_id: payment.user_id || '',
  created_at: payment.created_at,
  updated_at: payment.updated_at,
  items: [],
})

export type PosTransaction = ReturnType<typeof toPosTransaction>

/** Without a user, the backend's row rules alone say what is seen. */
async function ownerFilter(reader: string): Promise<{ user_id?: string }> {
  const { data, error } = await supabase.auth.getUser().catch((error: unknown) => ({ data: null, error }))
  if (error) console.warn(`Auth error in ${reader}, continuing without user filter:`, error)
  return data?.user ? { user_id: data.user.id } : {}
}

/** Never throws. */
export async function getTransactionById(id: string | number): Promise<PosTransaction | null> {
  const filter = { ...(await ownerFilter('getTransactionById')), id }
  const { data, error } = await supabase.from('payments').select('*').match(filter).single()
  if (error) console.error('Error fetching transaction:', error)
  return data && toPosTransaction(data)
}

/** Newest first. Never throws. */
export async function getTransactions(limit = 20, offset = 0): Promise<PosTransaction[]> {
  const { data, error } = await supabase
    .from('payments')
    .select('*')
    .match(await ownerFilter('getTransactions'))
    .order('created_at', { ascending: false })
    .range(offset, offset + limit - 1)
  if (error) console.error('Error fetching transactions:', error)
  return (data ?? []).map(toPosTransaction)
}

/** Has no effect: a payment is changed through the payments service. */
export async function updatePaymentRecord(
  _id: string | number,
  _changes: object,
  _options?: object,
): Promise<void> {}
