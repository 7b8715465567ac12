import { isLocalPaymentId } from '@/services/domain/payments/local-payment-id'
import { currentSaleOrigin, type SaleDetails } from '@/services/domain/payments/make-sale'
import { assertManualRecordedPaymentPolicy } from '@/services/domain/payments/payment-policy'
import {
  clientTxnIdOf,
  difference,
  generateUniqueReference,
  type RecordedPayment,
} from '@/services/domain/payments/payment-record'
import { recordMorePaymentOption, storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { normalizeSplitPaymentMethod, type PaidPart } from '@/services/domain/payments/split-methods'
import { recordUncountedMoney } from '@/services/domain/payments/uncounted-money'
import { splitReferenceOf } from '@/services/domain/payments/unfinished-split'
import { assertSufficientLocalVariationStock } from '@/services/domain/payments/stock'
import { isDeviceOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import {
  findSplit,
  hasPartLeft,
  paidAmountOf,
  type SplitPayment,
  useSplitPaymentStore,
} from '@/store/useSplitPaymentStore'

import type { readPaymentSuccessParams } from './payment-success-params'
import { isPartDue, type PartOfSplit } from './phone-requests/stored-requests'
import type { RecordedSale } from './progress'
import { waitForSnippePayment } from './snippe-payment'
import type { StoredHandOver } from './stored-hand-over'

/** A payment as the payment screens hand it over. */
export type HandedOverPayment = ReturnType<typeof readPaymentSuccessParams> &
  Partial<Pick<StoredHandOver, 'saleId' | 'part'>> & {
    clientTxnId: string
    /** For a payment that an earlier run has taken. */
    circumstances?: Pick<SaleDetails, 'origin' | 'takenAt' | 'attribution' | 'isMoneyTaken'>
  }

type OnSaved = (sale: RecordedSale) => void

async function findRecorded({ paymentId, reference }: HandedOverPayment): Promise<RecordedPayment | null> {
  if (paymentId) return { id: paymentId, reference, isLocal: isLocalPaymentId(paymentId) }
  if (!reference) return null
  const search = supabase.from('payments').select('id').eq('reference', reference)
  const { data, error } = await search.maybeSingle()
  if (error) console.error('[PaymentSuccess] The payment could not be looked up:', error)
  return data && { id: data.id, reference, isLocal: false }
}

/** A sale that is paid with one payment. */
async function recordWhole(handedOver: HandedOverPayment, onSaved: OnSaved): Promise<RecordedSale> {
  const { pending, amount, paymentType, paymentMethod, cartItems, customerId, discountId } = handedOver
  const origin = currentSaleOrigin()
  const isAwaited = pending === 'snippe_mobile' || pending === 'snippe_session'
  const paid = isAwaited ? await waitForSnippePayment(pending, handedOver) : null
  const saleOf = (payment: RecordedPayment) => ({
    payment,
    reference: paid?.reference ?? payment.reference,
    amount,
    paymentMethod,
  })
  const details = {
    amount,
    cartItems,
    customerId,
    discountAmount: handedOver.discount,
    discountId,
    ticketId: handedOver.ticketId,
    saleId: handedOver.saleId,
    origin,
    // The customer pays a gateway's reference once, however often it is handed over.
    clientTxnId: paid ? clientTxnIdOf(paid.reference) : handedOver.clientTxnId,
    isMoneyTaken: paid !== null,
    ...handedOver.circumstances,
    onSaved: (payment: RecordedPayment) => onSaved(saleOf(payment)),
  }
  if (!paid && paymentMethod.toLowerCase() === 'cash') {
    const reference = handedOver.reference || generateUniqueReference()
    const amountTendered = amount + handedOver.change
    return saleOf(await storeCashPaymentInfo({ ...details, reference, amountTendered }))
  }
  const byHand = { paymentType, selectedNetwork: paymentMethod, note: paid?.note ?? handedOver.note }
  return saleOf(await recordMorePaymentOption({ ...details, ...byHand, isOnline: await isDeviceOnline() }))
}

/**
 * Whatever forbids a split is checked before its first part. Later parts may be refused by phone or card, but never in
 * cash: a sale that has begun can always be paid to its end.
 */
async function assertPartAllowed(
  { paymentType, paymentMethod, clientTxnId }: HandedOverPayment,
  split: SplitPayment,
) {
  const { results, totalAmount, ctx } = split
  if (!hasPartLeft(split) || results.some((part) => part.clientTxnId === clientTxnId)) return
  const isFirst = results.length === 0
  const isCash = normalizeSplitPaymentMethod({ amount: totalAmount, paymentType, paymentMethod }) === 'cash'
  if (isFirst || !isCash) await assertManualRecordedPaymentPolicy(isCash ? 'Cash' : 'Split', totalAmount)
  if (isFirst) await assertSufficientLocalVariationStock(ctx?.cartItems ?? [])
}

/** For money that no part of the split needs: a phone paid the part at the same moment, or the split was given up. */
async function recordSurplusPart(handedOver: HandedOverPayment, part: PartOfSplit): Promise<RecordedSale> {
  const { amount, customerId, paymentMethod, note, clientTxnId, circumstances } = handedOver
  const isSplitOpen = findSplit(part.splitId) !== undefined
  const payment = await recordUncountedMoney({
    ...circumstances,
    amount,
    customerId,
    clientTxnId,
    paymentMethod,
    status: isSplitOpen ? 'Paid Twice' : 'Unfinished',
    reference: `${splitReferenceOf(part.splitId)}-${part.index + 1}-${clientTxnId.slice(0, 4)}`,
    advice: [`Part ${part.index + 1} of a split payment, which had been paid or was over`, note]
      .filter(Boolean)
      .join(' - '),
  })
  return {
    amount,
    paymentMethod,
    reference: payment.reference,
    isPart: true,
    payment: { ...payment, isSecond: true },
  }
}

/** Each guest's paper tells of the whole sale, so that nobody has to add up the papers of the others. */
function standingOf(split: SplitPayment, clientTxnId: string): PaidPart[] {
  const paid = split.results.map(({ amount, paymentMethod, ...part }) => ({
    amount,
    method: part.clientTxnId === clientTxnId ? `Paid now (${paymentMethod})` : paymentMethod,
  }))
  return [...paid, { method: 'Still due', amount: difference(split.totalAmount, paidAmountOf(split)) }]
}

async function recordSplitPart(handedOver: HandedOverPayment, onSaved: OnSaved): Promise<RecordedSale> {
  const { paymentType, paymentMethod, note, pushReference, part, circumstances } = handedOver
  // A part that a phone paid may be among the paid parts already, under the id made of the phone's reference.
  const clientTxnId = pushReference ? clientTxnIdOf(pushReference) : handedOver.clientTxnId
  const { commitCurrentPart, finalizeAll, ...atCounter } = useSplitPaymentStore.getState()
  // Not always the split at the counter: the next customer may stand there by now.
  const splitId = part?.splitId ?? atCounter.checkoutSessionId
  const findThisSplit = () => findSplit(splitId) ?? atCounter
  if (!circumstances?.isMoneyTaken) await assertPartAllowed({ ...handedOver, clientTxnId }, findThisSplit())
  const isCommitted = findThisSplit().results.some((paid) => paid.clientTxnId === clientTxnId)
  if (part && !isCommitted && !isPartDue({ part })) return recordSurplusPart(handedOver, part)
  const paid = {
    paymentType,
    paymentMethod: paymentMethod || paymentType,
    selectedNetwork: paymentMethod,
    note,
    clientTxnId,
    teamMemberId: circumstances?.attribution?.teamMemberId,
  }
  commitCurrentPart(paid, splitId)
  const { totalAmount: amount, results } = findThisSplit()
  if (hasPartLeft(findThisSplit()))
    return {
      payment: null,
      reference: splitReferenceOf(splitId ?? ''),
      amount,
      paymentMethod: paid.paymentMethod,
      isPart: true,
      standing: standingOf(findThisSplit(), clientTxnId),
    }
  const methods = [...new Set(results.map((part) => part.paymentMethod))].join(', ')
  const saleOf = (payment: RecordedPayment) => ({
    payment,
    reference: payment.reference,
    amount,
    paymentMethod: methods,
  })
  const payment = await finalizeAll(
    (saved) => onSaved(saleOf(saved)),
    handedOver.saleId ?? undefined,
    splitId,
  )
  if (!payment) throw new Error('Payment recording failed.')
  return saleOf(payment)
}

/**
 * Does what is still to be done about a payment. Calls `onSaved` when the sale is safe on this device, and answers when
 * the backend has been tried. Throws what the cashier is to read. Repeated for the same `clientTxnId`, it makes no
 * second sale.
 */
export async function recordPayment(
  handedOver: HandedOverPayment,
  onSaved: OnSaved = () => undefined,
): Promise<RecordedSale> {
  const { pending, reference, amount, paymentMethod } = handedOver
  if (pending === 'split') return recordSplitPart(handedOver, onSaved)
  if (pending !== 'recorded') return recordWhole(handedOver, onSaved)
  return { payment: await findRecorded(handedOver), reference, amount, paymentMethod }
}
