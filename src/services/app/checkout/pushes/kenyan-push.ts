import { mobileMoneyGatewayService } from '@/services/domain/payments/kenya/gateway-service'
import { TIMED_OUT, takePaymentResult } from '@/services/domain/payments/kenya/payment-status'
import type { CartLine } from '@/types/cart'
import { reasonOf } from '@/utils/errors'
import { pause } from '@/utils/time'

import { findPush, forgetPush, keepPush, type KenyanPush, type PushSale, updatePush } from './kept-pushes'
import { endSaleOf, paramsOf, settlePaidPush, type Till, type WaitingSheet } from './paid-push'
import { holdPush, preparePush, reviewEarlierPushes, waitForPush } from './pay-by-push'
import { recordPushSale } from './push-records'
import { POLL_EVERY_MS, readStatus } from './push-status'
import { findSaleId } from './sale-id'

const POLLS = 12

async function send(push: KenyanPush): Promise<KenyanPush> {
  const { provider, reference, sale } = push
  keepPush(push)
  const { success, data, error, statusCode } = await (provider === 'airtel'
    ? mobileMoneyGatewayService.initiateAirtelCollection(sale.phone, sale.amount, reference)
    : mobileMoneyGatewayService.initiateMpesaCollection(sale.phone, sale.amount, reference))
  if (!success) {
    // After any failure but the gateway's own no, the phone may have been asked.
    if (statusCode && statusCode < 500) forgetPush(push)
    throw new Error(reasonOf(error, 'Payment initiation failed'))
  }
  updatePush(push, { response: data })
  return { ...push, response: data }
}

function tellInitiated({ alert }: Till, { sale }: KenyanPush, onOk?: () => void): void {
  alert(
    'Payment Initiated',
    `Please check your phone (${sale.phone}) and complete the payment. You will receive a prompt to authorize the payment.`,
    [{ text: 'OK', onPress: onOk }],
  )
}

function tellNotCompleted({ alert }: Till, { sale, reference }: KenyanPush, reason: string): void {
  alert('Payment Not Completed', `${sale.paymentMethod}: ${reason}\n\nReference: ${reference}`)
}

/** Brings the gateway's result, once there is one, onto the sale that was recorded as pending. */
export async function checkPendingSale(push: KenyanPush, till: Till): Promise<void> {
  const result = await takePaymentResult(push.reference)
  if (!result || !findPush(push)) return
  forgetPush(push)
  if (result.isSuccess) return
  const reason = result.resultDescription || 'The payment failed.'
  tellNotCompleted(
    till,
    push,
    `${reason}\n\nThe sale does not count. Ring it up again to take another payment.`,
  )
}

async function followPendingSale(push: KenyanPush, till: Till, wait: typeof pause): Promise<void> {
  for (let poll = 0; poll < POLLS && findPush(push); poll++) {
    await wait(POLL_EVERY_MS)
    await checkPendingSale(push, till).catch((error) => console.warn('[pushes] No status yet:', error))
  }
  if (findPush(push)) tellNotCompleted(till, push, TIMED_OUT.message)
}

async function recordPendingSale(push: KenyanPush, till: Till, sheet: WaitingSheet, sold: CartLine[]) {
  const { id, reference } = await recordPushSale(push, { isPaid: false })
  updatePush(push, { isRecorded: true })
  const isShown = sheet.isShown()
  const params = paramsOf(push, till, { paymentId: id, reference })
  endSaleOf(push, push.sale.amount, till, { closesSheets: !isShown })
  tellInitiated(till, push, () => {
    // The success screen empties the cart, which may be the next customer's by now.
    const { items } = till.cart.getState()
    if (isShown && (items === sold || items.length === 0)) sheet.handOver({ id, reference }, params)
  })
}

/**
 * Asks a Kenyan phone for the money, unless an earlier push for this sale stands. Throws what the cashier is to read; a
 * push that may yet be paid stays kept.
 */
export async function payByKenyanPush(
  sale: PushSale,
  provider: string,
  till: Till,
  sheet: WaitingSheet,
  wait = pause,
): Promise<void> {
  if (provider !== 'airtel' && provider !== 'mpesa') throw new Error('Invalid payment provider')
  const sold = till.cart.getState().items
  const saleId = findSaleId(sale.cartItems, till.cart)
  const { paid, standing, open } = await reviewEarlierPushes(sale, saleId)
  if (paid) return holdPush(paid, sheet, () => settlePaidPush(paid, till))

  const read: typeof readStatus = (push) => readStatus(push).catch(() => 'open')
  const patience = { polls: POLLS, timedOut: TIMED_OUT.message, wait, read }
  if (standing) return waitForPush(standing, till, sheet, patience)

  const prepared = await preparePush(sale, saleId)
  // The sale may be paid in another way by now.
  if (!sheet.isShown()) return
  const reference = `${provider.toUpperCase()}-${Date.now()}-${Math.floor(Math.random() * 10_000)}`
  const fresh: KenyanPush = { ...prepared, gateway: 'kenya', key: reference, reference, provider }
  await holdPush(fresh, sheet, async () => {
    const push = await send(fresh)
    // A part has no status that could change later, and of two pushes it is not known which will pay the sale.
    if (push.part || open.length > 0 || findPush(push)?.isSurplus) {
      tellInitiated(till, push)
      return waitForPush(push, till, sheet, patience)
    }
    await recordPendingSale(push, till, sheet, sold)
    await followPendingSale(push, till, wait)
  })
}
