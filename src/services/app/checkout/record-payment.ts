import { isLocalPaymentId } from '@/services/domain/payments/local-payment-id'
import {
  clientTxnIdOf,
  generateUniqueReference,
  type RecordedPayment,
} from '@/services/domain/payments/payment-record'
import { recordMorePaymentOption, storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { isDeviceOnline } from '@/services/domain/shared/copies'
import { supabase } from '@/services/platform/supabase'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import type { readPaymentSuccessParams } from './payment-success-params'
import { waitForSnippePayment } from './snippe-payment'

/** A payment as the payment screens hand it over. */
export type HandedOverPayment = ReturnType<typeof readPaymentSuccessParams>

/** A recorded sale as a whole. With a split that is more than the part that was paid last. */
export interface RecordedSale {
  /** Null when it was recorded earlier and cannot be found now. */
  payment: RecordedPayment | null
  /** As receipts show it. */
  reference: string
  amount: number
  paymentMethod: string
}

async function findRecorded({ paymentId, reference }: HandedOverPayment): Promise<RecordedPayment | null> {
  if (paymentId) return { id: paymentId, reference, isLocal: isLocalPaymentId(paymentId) }
  if (!reference) return null
  const search = supabase.from('payments').select('id').eq('reference', reference)
  const { data, error } = await search.maybeSingle()
  if (error) console.error('[PaymentSuccess] The payment could not be looked up:', error)
  return data && { id: data.id, reference, isLocal: false }
}

async function recordByHand(handedOver: HandedOverPayment, note = ''): Promise<RecordedPayment> {
  const { amount, paymentType, paymentMethod, cartItems, customerId, discount, discountId } = handedOver
  return recordMorePaymentOption(
    amount,
    paymentType,
    paymentMethod || null,
    note,
    cartItems,
    customerId,
    discount,
    discountId,
    await isDeviceOnline(),
    handedOver.clientTxnId,
  )
}

function recordCash(handedOver: HandedOverPayment): Promise<RecordedPayment> {
  const { amount, reference, customerId, discount, discountId, cartItems, clientTxnId } = handedOver
  return storeCashPaymentInfo(
    amount,
    reference || generateUniqueReference(),
    amount, // tendered
    customerId,
    discount,
    discountId,
    cartItems,
    null,
    clientTxnId,
  )
}

/** Null while other parts are due. */
async function recordSplitPart(handedOver: HandedOverPayment): Promise<RecordedSale | null> {
  const { paymentType, paymentMethod, clientTxnId } = handedOver
  const split = useSplitPaymentStore.getState()
  split.commitCurrentPart({
    paymentType,
    paymentMethod: paymentMethod || paymentType,
    selectedNetwork: paymentMethod,
    clientTxnId,
  })
  if (split.hasNextPart()) return null
  const { totalAmount: amount, results } = useSplitPaymentStore.getState()
  const payment = await split.finalizeAll()
  const methods = new Set(results.map((part) => part.paymentMethod))
  return { payment, reference: payment?.reference ?? '', amount, paymentMethod: [...methods].join(', ') }
}

async function recordSale(handedOver: HandedOverPayment): Promise<RecordedSale | null> {
  const { pending, reference, amount, paymentMethod } = handedOver
  const sale = { amount, paymentMethod }
  switch (pending) {
    case 'recorded':
      return { ...sale, payment: await findRecorded(handedOver), reference }
    case 'split':
      return recordSplitPart(handedOver)
    case 'record': {
      const isCash = paymentMethod.toLowerCase() === 'cash'
      const payment = await (isCash ? recordCash(handedOver) : recordByHand(handedOver))
      return { ...sale, payment, reference: payment.reference }
    }
    default: {
      const paid = await waitForSnippePayment(pending, handedOver)
      // The customer pays a reference once, however often this screen is loaded.
      const { clientTxnId = clientTxnIdOf(paid.reference) } = handedOver
      const payment = await recordByHand({ ...handedOver, clientTxnId }, paid.note)
      return { ...sale, payment, reference: paid.reference }
    }
  }
}

/**
 * Does what is still to be done about a payment. Null when it was a part of a split and others are due. Throws what
 * the cashier is to read. Repeated for the same `clientTxnId`, it comes to the same sale.
 */
export async function recordPayment(handedOver: HandedOverPayment): Promise<RecordedSale | null> {
  const sale = await recordSale(handedOver)
  if (sale && !sale.payment?.id && handedOver.pending !== 'recorded')
    throw new Error('Payment recording failed.')
  return sale
}
