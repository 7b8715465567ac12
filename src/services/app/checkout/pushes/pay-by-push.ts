import { resolvePaymentTeamContext } from '@/services/domain/payments/attribution'
import { currentSaleOrigin } from '@/services/domain/payments/make-sale'
import { assertManualRecordedPaymentPolicy } from '@/services/domain/payments/payment-policy'
import { assertSufficientLocalVariationStock } from '@/services/domain/payments/stock'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { toCents, toWholeUnits } from '@/utils/money'
import type { pause } from '@/utils/time'

import {
  findDuePart,
  findPush,
  hasReference,
  type KnownPush,
  listPushesFor,
  noteRefusal,
  type Push,
  type PushSale,
  updatePush,
} from './kept-pushes'
import { thisRun } from '../this-run'
import { settlePaidPush, type Till, type WaitingSheet, waitingSheets } from './paid-push'
import { isFresh, POLL_EVERY_MS, readStatus } from './push-status'

// The steps that a push takes with either gateway.

/** Of what a phone cannot pay, the last part of a split takes its share. The rest of a whole sale is let go. */
export function inWholeUnits(sale: PushSale): PushSale {
  const amount = toWholeUnits(sale.amount)
  const rest = (toCents(sale.amount) - toCents(amount)) / 100
  return rest === 0 || findDuePart()
    ? { ...sale, amount }
    : { ...sale, amount, discount: (sale.discount ?? 0) + rest }
}

/** Whatever could refuse the sale does so here, before the customer is asked. */
export async function preparePush(sale: PushSale, saleId: string | null) {
  if (!(sale.amount > 0)) throw new Error('There is nothing to pay.')
  const [origin, part] = [currentSaleOrigin(), findDuePart()]
  const total = part ? useSplitPaymentStore.getState().totalAmount : sale.amount
  await assertManualRecordedPaymentPolicy(sale.paymentType, total)
  if (!part?.index) await assertSufficientLocalVariationStock(sale.cartItems)
  const { teamMemberId, shiftLogId } = await resolvePaymentTeamContext('push')
  const attribution = teamMemberId ? { teamMemberId, shiftLogId: shiftLogId ?? undefined } : null
  return { sale, saleId, origin, part, attribution, sentAt: Date.now(), run: thisRun }
}

interface EarlierPushes {
  paid?: KnownPush
  /** The customer can still answer it, at this number. */
  standing?: KnownPush
  /** All that may yet turn out to be paid. */
  open: Push[]
}

/** The question that would be asked now is on the customer's phone already. In Kenya each network asks its own. */
const isAsked = (push: KnownPush, { phone, paymentMethod }: PushSale) =>
  isFresh(push) &&
  push.sale.phone === phone &&
  (push.gateway !== 'kenya' || (push.response !== undefined && push.sale.paymentMethod === paymentMethod))

/**
 * What has become of the earlier pushes for this sale. Throws when the gateway cannot tell of one at this number, unless
 * the phone is to be asked again all the same.
 */
export async function reviewEarlierPushes(
  sale: PushSale,
  saleId: string | null,
  { asksAgain }: WaitingSheet,
): Promise<EarlierPushes> {
  const pushes = listPushesFor(sale, saleId)
  for (const push of pushes)
    updatePush(push, { saleId, sale: { ...push.sale, note: sale.note ?? push.sale.note } })
  const earlier: EarlierPushes = { open: pushes.filter((push) => !hasReference(push)) }
  for (const push of pushes.filter(hasReference)) {
    const mayBeUnknown = asksAgain || push.refusedAt || push.sale.phone !== sale.phone
    const status = await readStatus(push).catch((error: unknown) => {
      if (!mayBeUnknown) throw error
      return 'unknown'
    })
    if (status === 'paid') return { ...earlier, paid: push }
    if (push.refusedAt) continue
    if (typeof status === 'object') noteRefusal(push)
    else {
      earlier.open.push(push)
      if (isAsked(push, sale) && !asksAgain) earlier.standing = push
    }
  }
  return earlier
}

/** Meanwhile the push is this sheet's, and is not followed in the background. */
export async function holdPush<Result>({ key }: Push, sheet: WaitingSheet, work: () => Promise<Result>) {
  waitingSheets.set(key, sheet)
  try {
    return await work()
  } finally {
    if (waitingSheets.get(key) === sheet) waitingSheets.delete(key)
  }
}

const POLLS = 36

/**
 * Records the push when it is paid, also when the sheet is closed. Throws what the cashier is to read: by a closed sheet
 * only a refusal. What is not known then is asked in the background, and would seem to be the next sale's error.
 */
export function waitForPush(
  push: KnownPush,
  till: Till,
  sheet: WaitingSheet,
  { wait, read = readStatus }: { wait: typeof pause; read?: typeof readStatus },
) {
  const isAwaitedHere = () => {
    const kept = findPush(push)
    return kept && !kept.isSurplus && waitingSheets.get(push.key) === sheet
  }
  sheet.showAskedAt?.(push.sentAt)
  return holdPush(push, sheet, async () => {
    for (let poll = 0; poll < POLLS && isAwaitedHere(); poll++) {
      const status = await read(push).catch((error: unknown) => {
        if (sheet.isShown()) throw error
      })
      if (!status) return
      if (status === 'paid') return settlePaidPush(push, till)
      if (status !== 'open' && isAwaitedHere()) {
        noteRefusal(push)
        throw new Error(status.refusal)
      }
      await wait(POLL_EVERY_MS)
    }
    if (isAwaitedHere() && sheet.isShown())
      throw new Error('Timed out waiting for mobile money confirmation.')
  })
}
