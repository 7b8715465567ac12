/*
 * Records payments made through a gateway and reads back what was answered. Both ways of recording
 * end in makeSale through one shared step; they differ in how they treat a payment made offline
 * and in how a failure reaches the caller. Stored answers are read from the backend or the device.
 * Callbacks and reconciliations go straight to the backend under the signed-in user, whether or
 * not a sale was recorded here.
 */
import { requireOwner } from '@/services/domain/shared/owner'
import { getCurrentUserId } from '@/services/platform/database/records'
import { findSignedInUser } from '@/services/platform/sending'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import { messageOf } from '@/utils/errors'

import { currentSaleOrigin, makeSale } from './make-sale'
import type { PaymentApiSource, RecordedPayment } from './payment-record'
import { findDevicePayment, type PaymentRow } from './stored-payments'

type Tables = Database['public']['Tables']

/** What a gateway said about a payment. */
export interface PaymentResponse {
  order_id: string
  amount: number
  response_code: number
  response_desc: string
  source: string
}

/**
 * The texts chosen with || pass over an empty string as well as null, so a response_order_id of ''
 * gives way to the reference. The numbers use ??, which keeps a stored 0 and replaces only a
 * missing value.
 */
export const transformToPaymentResponse = (payment: Partial<PaymentRow>): PaymentResponse => ({
  order_id: payment.response_order_id || payment.reference || '',
  amount: payment.amount ?? 0,
  response_code: payment.response_code ?? 0,
  response_desc: payment.response_desc ?? '',
  source: payment.response_source || payment.api_source || '',
})

/** Null when there is no such payment, or it cannot be read. */
export async function getPaymentResponse(
  reference: string,
  isOnline = true,
): Promise<PaymentResponse | null> {
  try {
    // `maybeSingle` gives null for no row but an error for several. `throwOnError` hands errors to
    // the catch below, so the caller gets null either way and only the log tells them apart.
    const payment = isOnline
      ? (await supabase.from('payments').select().eq('reference', reference).maybeSingle().throwOnError())
          .data
      : await findDevicePayment(await requireOwner(), { reference })
    return payment && transformToPaymentResponse(payment)
  } catch (error) {
    console.error('Error fetching payment response', error)
    return null
  }
}

/** A payment without lines, whose columns its caller has filled. */
export type PaymentRequest = Omit<Tables['payments']['Insert'], 'id' | 'created_at' | 'updated_at'> & {
  api_source: PaymentApiSource
  payment_method: string
}

/**
 * Hands makeSale the amount, customer, discount and transaction id as arguments of their own,
 * beside the full payment. A location named in the payment wins; the current origin's is used only
 * when there is none.
 */
function recordRequest(tag: string, payment: PaymentRequest, isOnline: boolean): Promise<RecordedPayment> {
  const origin = currentSaleOrigin()
  return makeSale({
    tag,
    payment,
    isOnline,
    amount: payment.amount,
    customerId: payment.customer_id,
    discountAmount: payment.discount_amount,
    discountId: payment.discount_id,
    clientTxnId: payment.client_txn_id ?? undefined,
    origin: { ...origin, locationId: payment.location_id ?? origin.locationId },
  })
}

/** Null for a mobile or card payment offline: only its gateway could take it. */
export async function insertPaymentRequest(
  payment: PaymentRequest,
  isOnline = true,
): Promise<RecordedPayment | null> {
  // Awaited for its check alone, before anything is recorded.
  await requireOwner()
  if (isOnline) return recordRequest('insertPaymentRequest', payment, true)
  if (['mobile', 'card'].includes(payment.payment_method)) {
    console.warn('Internet connection is required for this action.')
    return null
  }
  // Spread over the payment last, so these values replace any status or description that the
  // caller has filled in.
  const waiting = {
    payment_status: 'pending',
    callback_status: 'pending',
    response_desc: 'Offline payment - will be processed when online',
  }
  return recordRequest('insertPaymentRequest', { ...payment, ...waiting }, false)
}

/**
 * Unlike insertPaymentRequest, this also records mobile and card payments offline, and leaves the
 * caller's status columns as they are. It never returns null: it records the payment or throws.
 */
export async function storePaymentInfo(payment: PaymentRequest, isOnline = true): Promise<RecordedPayment> {
  // Stands outside the try, so that this message reaches the caller without the prefix added
  // below.
  if (!(await getCurrentUserId())) throw new Error('User not authenticated')
  try {
    return await recordRequest('storePaymentInfo', payment, isOnline)
  } catch (cause) {
    const reason = messageOf(cause, 'Failed to insert payment record in local database')
    throw new Error(`Failed to store offline payment: ${reason}`, { cause })
  }
}

/**
 * The signed-in user's id is set last and replaces a user_id in the row. Failures are logged and
 * thrown on, so the caller has to handle them; `what` serves only the log.
 */
async function insertOwn(table: 'payment_callbacks' | 'payment_reconciliations', what: string, row: object) {
  const user_id = await findSignedInUser()
  if (!user_id) throw new Error('User not authenticated')
  const { data, error } = await supabase.from(table).insert({ ...row, user_id })
  if (!error) return data
  console.error(`Error storing ${what} info:`, error)
  throw error
}

export const storePaymentCallback = (callback: Tables['payment_callbacks']['Insert']) =>
  insertOwn('payment_callbacks', 'callback', callback)

export const storePaymentReconciliation = (reconciliation: Tables['payment_reconciliations']['Insert']) =>
  insertOwn('payment_reconciliations', 'reconciliation', reconciliation)
