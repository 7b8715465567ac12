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

import type { Till, WaitingSheet } from './paid-request'
import {
  inWholeUnits,
  prepareRequest,
  reviewEarlierRequests,
  waitForPayment,
  withSheet,
} from './pay-by-phone'
import { recordUncounted } from './request-records'
import { isFresh } from './request-status'
import { findSaleId } from './sale-id'
import {
  findPhoneRequest,
  forgetPhoneRequest,
  isPartDue,
  isRequestFor,
  listPhoneRequests,
  noticeOf,
  type PhoneSale,
  savePhoneRequest,
  type SnippePhoneRequest,
  type TraceableRequest,
  updatePhoneRequest,
} from './stored-requests'

const SETTING_NAMES = { api_key: 'API key', webhook_url: 'Webhook URL' }

/** Why this number cannot be asked to pay now, as an alert. Null when it can. */
export async function findPhoneObjection(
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

const createRequestKey = (): string => `pos-mm-${Date.now()}-${Math.floor(Math.random() * 10_000)}`

function gatewayRequestOf(sale: PhoneSale, idempotencyKey: string): SnippeMobileRequest {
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

const sending = createSingleFlight<TraceableRequest>()

/** Safe to repeat when no answer came: Snippe takes the same key for the same request. */
const send = (request: SnippePhoneRequest, { isRepeat }: { isRepeat: boolean }) =>
  sending.run(async () => {
    try {
      const { reference } = await createSnippeMobilePayment(request.request)
      updatePhoneRequest(request, { reference })
      return { ...request, reference }
    } catch (error) {
      // When a repeat finds Snippe busy, the first try may still have arrived.
      if (error instanceof SnippeRefusal && !(isRepeat && error.isBusy)) forgetPhoneRequest(request)
      throw error
    }
  }, request.key)

/** Its sale is not paid yet, and no later request asks for the same money. */
const isStillWanted = (request: SnippePhoneRequest) =>
  !request.isSurplus &&
  (!request.part || isPartDue(request)) &&
  !listPhoneRequests().some((other) => other.sentAt > request.sentAt && isRequestFor(other, request.saleId))

/**
 * For a request whose answer was lost. Only sending it again tells its reference, and that may ask the phone for the
 * first time. So it is repeated while the customer still expects the question. After that a person has to look it up.
 */
export async function askForReference(
  unanswered: SnippePhoneRequest,
  { alert }: Till,
): Promise<TraceableRequest | null> {
  const request = findPhoneRequest(unanswered)
  if (request?.gateway !== 'snippe' || request.isReported) return null
  if (isFresh(request)) return isStillWanted(request) ? send(request, { isRepeat: true }) : null
  const advice = 'Snippe never answered, so it counts as no sale. Check with Snippe whether it was paid.'
  await recordUncounted(request, 'Unconfirmed', advice)
  updatePhoneRequest(request, { isReported: true })
  if (isStillWanted(request))
    alert(...(await noticeOf(request, 'Payment Not Completed', (payment) => `${payment}: ${advice}`)))
  return null
}

/**
 * Asks the customer's phone for the money, or waits for an earlier request that it can still answer, and records the
 * sale when it is paid. Throws what the cashier is to read. What may be paid later is followed in the background.
 */
export async function payBySnippePhone(
  exactSale: PhoneSale,
  till: Till,
  sheet: WaitingSheet,
  wait = pause,
): Promise<void> {
  const sale = inWholeUnits(exactSale)
  const saleId = findSaleId(sale.cartItems)
  const { paid, standing, open } = await reviewEarlierRequests(sale, saleId, sheet)
  const earlier = paid ?? standing
  if (earlier) return waitForPayment(earlier, till, sheet, { wait })

  const unanswered = open
    .filter((request) => request.gateway === 'snippe')
    .find((request) => !request.reference && request.sale.phone === sale.phone && !sheet.asksAgain)
  const key = unanswered?.key ?? createRequestKey()
  const request: SnippePhoneRequest = {
    ...(await prepareRequest(sale, saleId)),
    gateway: 'snippe',
    key,
    request: unanswered?.request ?? gatewayRequestOf(sale, key),
  }
  // The sale may be paid in another way by now.
  if (!sheet.isShown()) return
  savePhoneRequest(request)
  await withSheet(request, sheet, async () =>
    waitForPayment(await send(request, { isRepeat: Boolean(unanswered) }), till, sheet, { wait }),
  )
}
