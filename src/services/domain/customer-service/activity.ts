/*
 * Gathers what one customer has spent, earned and lately bought into a single CustomerActivity.
 * getCustomerActivity picks a reader by `online`: the backend one combines the customer, the
 * loyalty wallet and the payments, while the device one has just its local customer and payments.
 * Both shape their rows with the same helpers, so a caller can treat the results alike. Whatever
 * the readers throw ends in one catch, which marks the result as failed.
 */
import { getCurrentUserId, getRecordById, queryRecords } from '@/services/platform/database/records'
import { supabase } from '@/services/platform/supabase'

import type { CustomerRow } from './records'

export interface CustomerPurchase {
  id: number
  reference: string
  amount: number
  payment_status: string | null
  payment_method: string | null
  created_at: string
  item_count: number
}

export interface CustomerActivity {
  loyaltyPoints: number
  loyaltyTierName: string | null
  totalVisits: number
  totalSpent: number
  /** At least the number of visits. This device may have later purchases that are not counted there yet. */
  purchaseCount: number
  recentPurchases: CustomerPurchase[]
  /** It could not be read, and its zeros mean nothing. */
  hasFailed?: true
}

const NO_ACTIVITY: CustomerActivity = {
  loyaltyPoints: 0,
  loyaltyTierName: null,
  totalVisits: 0,
  totalSpent: 0,
  purchaseCount: 0,
  recentPurchases: [],
}

/**
 * Limits the purchases that are listed, not those that are counted.
 */
const RECENT = 20

type Payment = Omit<CustomerPurchase, 'item_count'> & { api_source: string | null }

/**
 * An empty payment_method counts as missing too, because `||` moves on to api_source: '' with
 * 'TERMINAL' shows 'TERMINAL'.
 */
const toPurchase = (payment: Payment, item_count: number): CustomerPurchase => ({
  id: Number(payment.id),
  reference: payment.reference,
  amount: payment.amount ?? 0,
  payment_status: payment.payment_status,
  payment_method: payment.payment_method || payment.api_source || null,
  created_at: payment.created_at,
  item_count,
})

/**
 * A customer that was not found has zero visits and zero spend.
 */
const totalsOf = (customer: Pick<CustomerRow, 'total_visits' | 'total_spent'> | null) => ({
  totalVisits: customer?.total_visits ?? 0,
  totalSpent: customer?.total_spent ?? 0,
})

async function readOnBackend(customer_id: string, user_id: string): Promise<CustomerActivity> {
  // The three reads run together, and throwOnError makes one failure reject them all. Without it a
  // failed wallet read would arrive as null data and pass for a customer with no points.
  const [{ data: customer }, { data: wallet }, { data: payments }] = await Promise.all([
    supabase
      .from('customers')
      .select('total_visits, total_spent')
      .match({ id: customer_id, user_id })
      .maybeSingle()
      .throwOnError(),
    supabase
      .from('customer_loyalty_wallets')
      .select('points_balance, tier:loyalty_tiers(name)')
      .eq('customer_id', customer_id)
      .maybeSingle()
      .throwOnError(),
    supabase
      .from('payments')
      .select(
        'id, reference, amount, payment_status, payment_method, api_source, created_at, payment_items(count)',
      )
      .match({ customer_id, user_id })
      .order('created_at', { ascending: false })
      .limit(RECENT)
      .throwOnError(),
  ])
  return {
    ...totalsOf(customer),
    loyaltyPoints: wallet?.points_balance ?? 0,
    loyaltyTierName: wallet?.tier?.name ?? null,
    purchaseCount: totalsOf(customer).totalVisits,
    recentPurchases: payments.map((payment) => toPurchase(payment, payment.payment_items[0]?.count ?? 0)),
  }
}

async function readOnDevice(customerId: string, userId: string): Promise<CustomerActivity> {
  const where = 'customer_id = ? AND user_id = ?'
  // Sorting by julianday compares moments rather than text. There is no limit here, since the
  // number of payments is needed below.
  const [customer, payments] = await Promise.all([
    getRecordById<CustomerRow>('customers', customerId),
    queryRecords<Payment>('payments', where, [customerId, userId], 'julianday(created_at) DESC'),
  ])
  const totals = totalsOf(customer)
  // The larger count wins: 5 stored visits and 7 local payments give 7, while 30 visits and 7
  // payments give 30. Item counts are not read on the device and are given as 0.
  return {
    ...NO_ACTIVITY,
    ...totals,
    purchaseCount: Math.max(totals.totalVisits, payments.length),
    recentPurchases: payments.slice(0, RECENT).map((payment) => toPurchase(payment, 0)),
  }
}

/** Never throws. Offline there are no points, and only the sales on this device. */
export async function getCustomerActivity(customerId: string, online = true): Promise<CustomerActivity> {
  try {
    const userId = await getCurrentUserId()
    // Without a signed-in user the result is empty, but not marked as failed.
    return userId ? await (online ? readOnBackend : readOnDevice)(customerId, userId) : NO_ACTIVITY
  } catch (error) {
    console.error('Error in getCustomerActivity:', error)
    return { ...NO_ACTIVITY, hasFailed: true }
  }
}
