import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { mayBeOnline } from '@/services/platform/online'
import { tellUntilRead } from '@/services/platform/unread-notices'
import { messageOf } from '@/utils/errors'

import { thisRun } from '../this-run'
import { settlePaidRequest, type Till, waitingSheets } from './paid-request'
import { recordUncounted } from './request-records'
import { ageOf, POLL_EVERY_MS, readStatus } from './request-status'
import { findSaleId, wasCutOff } from './sale-id'
import { askForReference } from './snippe-phone'
import {
  findPhoneRequest,
  forgetPhoneRequest,
  hasReference,
  isRequestFor,
  listPhoneRequests,
  noteRefusal,
  noticeOf,
  type PhoneRequest,
  STILL_DUE,
} from './stored-requests'

const MINUTE_MS = 60_000
/** Older requests are hardly ever paid, nor are refused ones: both are checked seldom. */
const LIKELY_FOR_MS = 10 * MINUTE_MS
const SELDOM_EVERY_MS = 5 * MINUTE_MS
const isLikely = (request: PhoneRequest) => !request.refusedAt && ageOf(request) < LIKELY_FOR_MS
const GIVE_UP_AFTER_MS = 24 * 60 * MINUTE_MS

/** Leaves it to a person: the gateway has not said for a day how it ended. */
async function endUnsettled(request: PhoneRequest): Promise<void> {
  const isTold = request.refusedAt || (request.gateway === 'snippe' && request.isReported)
  const advice =
    'The gateway has never said how it ended, so it counts as no sale. Check there whether it was paid.'
  if (!isTold) await recordUncounted(request, 'Unconfirmed', advice)
  forgetPhoneRequest(request)
}

/** Whether the cart or the list of tickets shows that the goods of this request are still to be paid. */
function isInSight(request: PhoneRequest, { cart }: Till): boolean {
  if (wasCutOff(request)) return false
  const isInCart = isRequestFor(request, findSaleId(cart.getState().items))
  return isInCart || Boolean(request.part || request.isSurplus || findTicketIdOf(request.sale.cartItems))
}

async function check(saved: PhoneRequest, till: Till): Promise<void> {
  const request =
    saved.gateway === 'snippe' && !hasReference(saved) ? await askForReference(saved, till) : saved
  if (!request || !hasReference(request)) return
  const status = await readStatus(request)
  if (waitingSheets.has(request.key)) return
  if (status === 'paid') return settlePaidRequest(request, till)
  if (status === 'open') return
  const refused = findPhoneRequest(request)
  if (!refused || refused.refusedAt) return
  noteRefusal(refused)
  const isAskedElsewhere = listPhoneRequests().some(
    (other) => !other.refusedAt && isRequestFor(other, refused.saleId),
  )
  if (isInSight(refused, till) || isAskedElsewhere) return
  const when = refused.run === thisRun ? '' : ', asked for before the register closed,'
  const notice = await noticeOf(
    refused,
    'Payment Not Completed',
    (payment) => `${payment}${when} is not paid: ${status.refusal}\n\n${STILL_DUE}`,
  )
  tellUntilRead(till.alert, ...notice)
}

/** Checks once the requests that no sheet waits for, and records those that are paid. Never throws. */
export async function checkPhoneRequests(
  till: Till,
  isIncluded: (request: PhoneRequest) => boolean = () => true,
): Promise<void> {
  const unattended = listPhoneRequests().filter(
    (request) => !waitingSheets.has(request.key) && isIncluded(request),
  )
  if (unattended.length === 0 || !(await mayBeOnline())) return
  for (const request of unattended) {
    try {
      await check(request, till).catch((error: unknown) => {
        // While its check fails, a request is given up after two days, not after one: when the shop opens after a day
        // off, the first check may come before the network.
        if (ageOf(request) < 2 * GIVE_UP_AFTER_MS) throw error
      })
      const open = findPhoneRequest(request)
      if (open && Date.now() - (open.refusedAt ?? open.sentAt) > GIVE_UP_AFTER_MS) await endUnsettled(open)
    } catch (error) {
      console.warn(`[PhoneRequests] ${request.key} is not settled yet: ${messageOf(error)}`)
    }
  }
}

function repeat(work: () => Promise<void>, everyMs: number): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isStopped = false
  async function round() {
    await work()
    if (!isStopped) timer = setTimeout(() => void round(), everyMs)
  }
  void round()
  return () => {
    isStopped = true
    clearTimeout(timer)
  }
}

/** Call it once an interrupted split is restored. Returns the function that stops this. */
export function followPhoneRequests(till: Till): () => void {
  const stops = [
    repeat(() => checkPhoneRequests(till, isLikely), POLL_EVERY_MS),
    // Apart from the others: a slow answer about an old request must not delay the customer at the counter.
    repeat(() => checkPhoneRequests(till, (request) => !isLikely(request)), SELDOM_EVERY_MS),
  ]
  return () => stops.forEach((stop) => stop())
}
