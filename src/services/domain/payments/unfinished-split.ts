import { showAlert } from '@/services/platform/device/alert'
import { kvStorage } from '@/services/platform/kv-storage'
import { formatMoney } from '@/store/format-currency'
import type { PaymentContext, SplitPartResult } from '@/types/cart'
import { createSingleFlight } from '@/utils/single-flight'

import { describePayment, nameSale, titleFor } from '../cart/whose-payment'
import { clientTxnIdOf } from './payment-record'
import { normalizeSplitPaymentMethod } from './split-methods'
import { findDevicePayment } from './stored-payments'
import { recordUncountedMoney } from './uncounted-money'

// A split payment may be given up after some parts were paid. That money is recorded by itself, so that it can be given
// back.

interface UnfinishedSplit {
  checkoutSessionId: string
  userId: string
  locationId: string | null
  totalAmount: number
  ctx: PaymentContext | null
  results: SplitPartResult[]
}

export const splitReferenceOf = (checkoutSessionId: string): string => `SPLIT-${checkoutSessionId}`

// Not a scoped key: a sign-out removes those.
const keyOf = (userId: string) => `unfinished-splits:${userId}`
const list = (userId: string) => kvStorage.getList<UnfinishedSplit>(keyOf(userId))

/** A `why` for `giveUpSplit`. */
export const PAID_WHOLE = 'which was then paid as a whole'

const isMoney = (part: SplitPartResult) => normalizeSplitPaymentMethod(part) !== 'complimentary'

async function tellCashier(
  { ctx, results }: UnfinishedSplit,
  paid: number,
  why: string,
  onRead?: () => void,
): Promise<void> {
  // Before the first `await`: a sign-out forgets the shop's currency.
  const [taken, parts] = [formatMoney(paid), results.filter(isMoney).map(describePayment).join(' and ')]
  const whose = await nameSale(ctx?.cartItems)
  showAlert(
    titleFor(whose, 'Split payment not finished'),
    `${taken} was taken for "${whose}", ${why}. Give back ${parts}: it stands among the transactions as "Unfinished", and counts as no sale.`,
    onRead && [{ text: 'OK', onPress: onRead }],
  )
}

/**
 * Stores the split first: the app may end before its money is recorded. Returns whether there was money, of which the
 * cashier is then told.
 */
export function giveUpSplit(
  split: UnfinishedSplit,
  onRead?: () => void,
  why = 'whose split payment was never finished',
): boolean {
  const paid = split.results.filter(isMoney).reduce((sum, { amount }) => sum + amount, 0)
  if (paid === 0) return false
  kvStorage.setJSON(keyOf(split.userId), [...list(split.userId), split])
  void tellCashier(split, paid, why, onRead)
  void recordUnfinishedSplits(split.userId)
  return true
}

async function record({ checkoutSessionId, userId, locationId, ctx, ...split }: UnfinishedSplit) {
  const { totalAmount, results } = split
  const reference = splitReferenceOf(checkoutSessionId)
  // The app may have ended right after the whole sale was recorded.
  if (await findDevicePayment(userId, { reference })) return
  for (const [index, part] of results.entries()) {
    if (!isMoney(part)) continue
    const { amount, paymentMethod, note, paidAt, teamMemberId } = part
    const advice = `Part ${index + 1} of a split payment of ${formatMoney(totalAmount)} that was never finished`
    await recordUncountedMoney({
      status: 'Unfinished',
      reference: `${reference}-${index + 1}`,
      clientTxnId: clientTxnIdOf(`${reference}-${index + 1}`),
      customerId: ctx?.customerId,
      amount,
      paymentMethod,
      takenAt: paidAt,
      attribution: teamMemberId ? { teamMemberId } : null,
      origin: { userId, locationId },
      advice: [advice, note].filter(Boolean).join(' - '),
    })
  }
}

const recording = createSingleFlight<void>()

/** Also those of an earlier run of the app. Never throws: what fails is tried again the next time. */
export const recordUnfinishedSplits = (userId: string): Promise<void> =>
  recording.run(async () => {
    for (let next = list(userId)[0]; next; next = list(userId)[0]) {
      try {
        await record(next)
      } catch (error) {
        return console.error('An unfinished split could not be recorded:', error)
      }
      kvStorage.setJSON(keyOf(userId), list(userId).slice(1))
    }
    kvStorage.remove(keyOf(userId))
  }, userId)
