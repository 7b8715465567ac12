import { settings } from '@/constants/settings'
import { SnippeRefusal } from '@/services/domain/payments/snippe/snippe-request'
import {
  createSnippeMobilePayment,
  getSnippeConfigHealth,
  normalizeTzPhone,
  type SnippeMobileRequest,
} from '@/services/domain/payments/snippe/snippe-service'
import { createSingleFlight } from '@/utils/single-flight'
import { pause } from '@/utils/time'

import {
  findPush,
  forgetPush,
  isPartDue,
  isPushOf,
  keepPush,
  type KnownPush,
  listPushes,
  noticeOf,
  type PushSale,
  type SnippePush,
  updatePush,
} from './kept-pushes'
import type { Till, WaitingSheet } from './paid-push'
import { holdPush, inWholeUnits, preparePush, reviewEarlierPushes, waitForPush } from './pay-by-push'
import { recordUncounted } from './push-records'
import { isFresh } from './push-status'
import { findSaleId } from './sale-id'

const SETTING_NAMES = { api_key: 'API key', webhook_url: 'Webhook URL' }

/** Why no push can go to this number now, as an alert. */
export async function findPushObjection(
  typedPhone: string,
  isOnline: boolean,
): Promise<[title: string, message: string] | null> {
  if (!isOnline) return ['No Internet Connection', 'Mobile money push requires internet.']
  const { available, missing } = await getSnippeConfigHealth('checkout')
  if (!available) {
    const names = missing.map((setting) => SETTING_NAMES[setting]).join(' and ')
    return [
      'Snippe Not Configured',
      `Missing Snippe ${names} for Tanzania checkout. Update Super Admin > Payments > snippe (TZ, checkout).`,
    ]
  }
  const phone = normalizeTzPhone(typedPhone)
  if (!phone) return ['Phone required', 'Enter a mobile number to send the payment push.']
  if (/^255\d{9}$/.test(phone)) return null
  return ['Invalid phone number', 'Enter a valid Tanzania mobile number (e.g. 07XXXXXXXX).']
}

const createPushKey = (): string => `pos-mm-${Date.now()}-${Math.floor(Math.random() * 10_000)}`

function pushRequestOf(sale: PushSale, idempotencyKey: string): SnippeMobileRequest {
  const [firstname, ...otherNames] = sale.customerName.split(/\s+/)
  return {
    amount: sale.amount,
    context: 'checkout',
    phoneNumber: sale.phone,
    customer: {
      firstname: firstname || 'Customer',
      lastname: otherNames.join(' ') || 'Name',
      email: sale.customerEmail || settings.placeholderCustomerEmail,
    },
    metadata: {
      source: 'zolva-point-of-sale',
      payment_category: sale.paymentCategory ?? '',
      payment_method: sale.paymentMethod,
      customer_id: sale.customerId ?? '',
    },
    idempotencyKey,
  }
}

const sending = createSingleFlight<KnownPush>()

/** A request without an answer may have arrived. Sent again as it was, it is one push to the gateway. */
const send = (push: SnippePush, { isRepeat }: { isRepeat: boolean }) =>
  sending.run(async () => {
    try {
      const { reference } = await createSnippeMobilePayment(push.request)
      updatePush(push, { reference })
      return { ...push, reference }
    } catch (error) {
      // A busy gateway says nothing about the request before.
      if (error instanceof SnippeRefusal && !(isRepeat && error.isBusy)) forgetPush(push)
      throw error
    }
  }, push.key)

/** Nothing else has paid its sale, and no later push is to. */
const isStillWanted = (push: SnippePush) =>
  !push.isSurplus &&
  (!push.part || isPartDue(push)) &&
  !listPushes().some((other) => other.sentAt > push.sentAt && isPushOf(other, push.saleId))

/**
 * For a push whose answer was lost. Snippe tells its reference only to the same request sent again, and that asks the
 * phone if the first never arrived. So it is repeated only while the customer expects the question; later a person
 * has to look it up.
 */
export async function askForReference(left: SnippePush, { alert }: Till): Promise<KnownPush | null> {
  const push = findPush(left)
  if (push?.gateway !== 'snippe' || push.isReported) return null
  if (isFresh(push)) return isStillWanted(push) ? send(push, { isRepeat: true }) : null
  const advice = 'Snippe never answered, so it counts as no sale. Check with Snippe whether it was paid.'
  await recordUncounted(push, 'Unconfirmed', advice)
  updatePush(push, { isReported: true })
  if (isStillWanted(push))
    alert(...(await noticeOf(push, 'Payment Not Completed', (payment) => `${payment}: ${advice}`)))
  return null
}

/**
 * Asks the customer's phone for the money, unless an earlier push for this sale stands, and records the sale when it is
 * paid. Throws what the cashier is to read; a push that may yet be paid stays kept.
 */
export async function payBySnippePush(
  given: PushSale,
  till: Till,
  sheet: WaitingSheet,
  wait = pause,
): Promise<void> {
  const sale = inWholeUnits(given)
  const saleId = findSaleId(sale.cartItems)
  const { paid, standing, open } = await reviewEarlierPushes(sale, saleId, sheet)
  const earlier = paid ?? standing
  if (earlier) return waitForPush(earlier, till, sheet, { wait })

  const unanswered = open
    .filter((push) => push.gateway === 'snippe')
    .find((push) => !push.reference && push.sale.phone === sale.phone && !sheet.asksAgain)
  const key = unanswered?.key ?? createPushKey()
  const request = unanswered?.request ?? pushRequestOf(sale, key)
  const push: SnippePush = { ...(await preparePush(sale, saleId)), gateway: 'snippe', key, request }
  // The sale may be paid in another way by now.
  if (!sheet.isShown()) return
  keepPush(push)
  await holdPush(push, sheet, async () =>
    waitForPush(await send(push, { isRepeat: Boolean(unanswered) }), till, sheet, { wait }),
  )
}
