import { resolvePaymentTeamContext } from '@/services/domain/payments/attribution'
import { currentSaleOrigin } from '@/services/domain/payments/make-sale'
import { assertManualRecordedPaymentPolicy } from '@/services/domain/payments/payment-policy'
import { SnippeRefusal } from '@/services/domain/payments/snippe/snippe-request'
import { createSnippeMobilePayment } from '@/services/domain/payments/snippe/snippe-service'
import { assertSufficientLocalVariationStock } from '@/services/domain/payments/stock'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { pause } from '@/utils/time'

import {
  type AcceptedPush,
  findDuePart,
  findPush,
  forgetPush,
  isAccepted,
  keepPush,
  listPushesFor,
  type PushSale,
  type SnippePush,
  updatePush,
} from './kept-pushes'
import { settlePaidPush, type Till, type WaitingSheet, waitingSheets } from './paid-push'
import { createPushKey, pushRequestOf } from './push-request'
import { isFresh, isRefusal, POLL_EVERY_MS, POLLS, readStatus } from './push-status'
import { findSaleId } from './sale-id'

/** Whatever could refuse the sale does so here, before the customer is asked. */
async function preparePush(
  sale: PushSale,
  saleId: string | null,
  unanswered?: SnippePush,
): Promise<SnippePush> {
  const [origin, part] = [currentSaleOrigin(), findDuePart()]
  const total = part ? useSplitPaymentStore.getState().totalAmount : sale.amount
  await assertManualRecordedPaymentPolicy(sale.paymentType, total)
  if (!part?.index) await assertSufficientLocalVariationStock(sale.cartItems)
  const { teamMemberId, shiftLogId } = await resolvePaymentTeamContext('snippe-push')
  const attribution = teamMemberId ? { teamMemberId, shiftLogId: shiftLogId ?? undefined } : null
  // A request without an answer may have arrived. Sent again as it was, it is one push to the gateway.
  const key = unanswered?.key ?? createPushKey()
  const request = unanswered?.request ?? pushRequestOf(sale, key)
  return { key, request, sale, saleId, origin, part, attribution, sentAt: Date.now() }
}

async function send(push: SnippePush): Promise<AcceptedPush> {
  keepPush(push)
  try {
    const { reference } = await createSnippeMobilePayment(push.request)
    updatePush(push, { reference })
    return { ...push, reference }
  } catch (error) {
    if (error instanceof SnippeRefusal) forgetPush(push)
    throw error
  }
}

/** One that is paid, else one that the customer can still answer. Throws when the gateway cannot tell. */
async function findStandingPush(earlier: AcceptedPush[], phone: string): Promise<AcceptedPush | undefined> {
  let open: AcceptedPush | undefined
  for (const push of earlier) {
    const status = await readStatus(push)
    if (status === 'completed') return push
    if (isRefusal(status)) forgetPush(push)
    else if (isFresh(push) && push.sale.phone === phone) open = push
  }
  return open
}

async function waitFor(push: AcceptedPush, till: Till, sheet: WaitingSheet, wait: typeof pause) {
  const isAwaitedHere = () => {
    const kept = findPush(push)
    return kept && !kept.isSurplus && waitingSheets.get(push.key) === sheet
  }
  for (let poll = 0; poll < POLLS && isAwaitedHere(); poll++) {
    const status = await readStatus(push)
    if (status === 'completed') return settlePaidPush(push, till)
    if (isRefusal(status) && isAwaitedHere()) {
      forgetPush(push)
      throw new Error(`Mobile money payment ${status}.`)
    }
    await wait(POLL_EVERY_MS)
  }
  if (isAwaitedHere()) throw new Error('Timed out waiting for mobile money confirmation.')
}

/**
 * Asks the customer's phone for the money, unless an earlier push for this sale stands, and records the sale when it is
 * paid. A push that has left is waited for also when the sheet is closed.
 * Throws what the cashier is to read; a push that may yet be paid stays kept.
 */
export async function payByPush(
  sale: PushSale,
  till: Till,
  sheet: WaitingSheet,
  wait = pause,
): Promise<void> {
  const saleId = findSaleId(sale.cartItems, till.cart)
  const earlier = listPushesFor(sale, saleId)
  for (const push of earlier)
    updatePush(push, { saleId, sale: { ...push.sale, note: sale.note ?? push.sale.note } })
  const standing = await findStandingPush(earlier.filter(isAccepted), sale.phone)
  const unanswered = earlier.find((push) => !isAccepted(push) && push.sale.phone === sale.phone)
  let push = standing
  if (!push) {
    const prepared = await preparePush(sale, saleId, unanswered)
    // The sale may be paid in another way by now.
    if (!sheet.isShown()) return
    push = await send(prepared)
  }

  waitingSheets.set(push.key, sheet)
  try {
    await waitFor(push, till, sheet, wait)
  } finally {
    if (waitingSheets.get(push.key) === sheet) waitingSheets.delete(push.key)
  }
}
