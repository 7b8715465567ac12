import { resolvePaymentTeamContext } from '@/services/domain/payments/attribution'
import { currentSaleOrigin } from '@/services/domain/payments/make-sale'
import { assertManualRecordedPaymentPolicy } from '@/services/domain/payments/payment-policy'
import { assertSufficientLocalVariationStock } from '@/services/domain/payments/stock'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { toCents, toWholeUnits } from '@/utils/money'
import type { pause } from '@/utils/time'

import { thisRun } from '../this-run'
import { settlePaidRequest, type Till, type WaitingSheet, waitingSheets } from './paid-request'
import { isFresh, POLL_EVERY_MS, readStatus } from './request-status'
import {
  findDuePart,
  findPhoneRequest,
  hasReference,
  listEarlierRequests,
  noteRefusal,
  type PhoneRequest,
  type PhoneSale,
  type TraceableRequest,
  updatePhoneRequest,
} from './stored-requests'

// The steps that both gateways share.

/**
 * Phones pay whole units only. The cents of a whole sale become a discount, those of a split are left to its last part.
 */
export function inWholeUnits(sale: PhoneSale): PhoneSale {
  const amount = toWholeUnits(sale.amount)
  const rest = (toCents(sale.amount) - toCents(amount)) / 100
  return rest === 0 || findDuePart()
    ? { ...sale, amount }
    : { ...sale, amount, discount: (sale.discount ?? 0) + rest }
}

/** Whatever could refuse the sale does so here, before the customer is asked. */
export async function prepareRequest(sale: PhoneSale, saleId: string | null) {
  if (!(sale.amount > 0)) throw new Error('There is nothing to pay.')
  const [origin, part] = [currentSaleOrigin(), findDuePart()]
  const total = part ? useSplitPaymentStore.getState().totalAmount : sale.amount
  await assertManualRecordedPaymentPolicy(sale.paymentType, total)
  if (!part?.index) await assertSufficientLocalVariationStock(sale.cartItems)
  const { teamMemberId, shiftLogId } = await resolvePaymentTeamContext('payByPhone')
  const attribution = teamMemberId ? { teamMemberId, shiftLogId: shiftLogId ?? undefined } : null
  return { sale, saleId, origin, part, attribution, sentAt: Date.now(), run: thisRun }
}

interface EarlierRequests {
  paid?: TraceableRequest
  /** The customer can still answer it, at this number. */
  standing?: TraceableRequest
  /** All that may yet turn out to be paid. */
  open: PhoneRequest[]
}

/** Whether the phone shows this question already. In Kenya each network has its own way of asking. */
const isAsked = (request: TraceableRequest, { phone, paymentMethod }: PhoneSale) =>
  isFresh(request) &&
  request.sale.phone === phone &&
  (request.gateway !== 'kenya' ||
    (request.response !== undefined && request.sale.paymentMethod === paymentMethod))

/**
 * What has become of the earlier requests for this sale. Throws when the gateway cannot tell about one to the same
 * number, which the customer might then pay twice. `asksAgain` takes that risk.
 */
export async function reviewEarlierRequests(
  sale: PhoneSale,
  saleId: string | null,
  { asksAgain }: WaitingSheet,
): Promise<EarlierRequests> {
  const requests = listEarlierRequests(sale, saleId)
  for (const request of requests)
    updatePhoneRequest(request, { saleId, sale: { ...request.sale, note: sale.note ?? request.sale.note } })
  const earlier: EarlierRequests = { open: requests.filter((request) => !hasReference(request)) }
  for (const request of requests.filter(hasReference)) {
    const mayBeUnknown = asksAgain || request.refusedAt || request.sale.phone !== sale.phone
    const status = await readStatus(request).catch((error: unknown) => {
      if (!mayBeUnknown) throw error
      return 'unknown'
    })
    if (status === 'paid') return { ...earlier, paid: request }
    if (request.refusedAt) continue
    if (typeof status === 'object') noteRefusal(request)
    else {
      earlier.open.push(request)
      if (isAsked(request, sale) && !asksAgain) earlier.standing = request
    }
  }
  return earlier
}

/** While the work runs, the sheet waits for the request, and nothing checks it in the background. */
export async function withSheet<Result>(
  { key }: PhoneRequest,
  sheet: WaitingSheet,
  work: () => Promise<Result>,
) {
  waitingSheets.set(key, sheet)
  try {
    return await work()
  } finally {
    if (waitingSheets.get(key) === sheet) waitingSheets.delete(key)
  }
}

const POLLS = 36

/**
 * Records the sale when the phone has paid, even if the sheet is closed by then. Throws what the cashier is to read.
 * Once the sheet is closed that is only a refusal: any other error would seem to be about the next sale.
 */
export function waitForPayment(
  request: TraceableRequest,
  till: Till,
  sheet: WaitingSheet,
  { wait, read = readStatus }: { wait: typeof pause; read?: typeof readStatus },
) {
  const isAwaitedHere = () => {
    const saved = findPhoneRequest(request)
    return saved && !saved.isSurplus && waitingSheets.get(request.key) === sheet
  }
  sheet.showAskedAt?.(request.sentAt)
  return withSheet(request, sheet, async () => {
    for (let poll = 0; poll < POLLS && isAwaitedHere(); poll++) {
      const status = await read(request).catch((error: unknown) => {
        if (sheet.isShown()) throw error
      })
      if (!status) return
      if (status === 'paid') return settlePaidRequest(request, till)
      if (status !== 'open' && isAwaitedHere()) {
        noteRefusal(request)
        throw new Error(status.refusal)
      }
      await wait(POLL_EVERY_MS)
    }
    if (isAwaitedHere() && sheet.isShown())
      throw new Error('Timed out waiting for mobile money confirmation.')
  })
}
