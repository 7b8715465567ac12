import type { OnlineOrder, OnlineOrderConversion, OnlineOrderConversionOptions } from '@/types/online-order'
import { createSingleFlight } from '@/utils/single-flight'

import { claimNewOnlineOrder, forgetClaim, isClaimedHere, releaseClaim } from './claims'
import { buildPrintItemsForOnlineOrder, resolveVariations } from './lines'
import { fetchOnlineOrder, updateOnlineOrderStatus } from './orders'
import { createCompletedOnlineOrderPayment } from './payment'
import { hasFailedPayment } from './records'
import { alreadyClaimed, cancelled, isRefusal, paymentFailed, soldElsewhere } from './refusals'
import { findConvertedTicket, ticketCodeOf } from './ticket'

type Options = OnlineOrderConversionOptions

/** Releases the claim, unless the order has its ticket or may have it. */
async function giveBack(orderId: string, ownerId: string): Promise<void> {
  try {
    if (!(await findConvertedTicket(orderId, ownerId))) await releaseClaim(orderId)
  } catch (error) {
    console.warn('[OnlineOrderService] Failed to restore online order status after conversion error', error)
  }
}

function findObjection(order: OnlineOrder, { isAutomatic, locationId }: Options): Error | null {
  if (order.status === 'CANCELLED') return cancelled()
  if (!isAutomatic) return null
  if (locationId && order.sold_at.some((id) => id !== locationId)) return soldElsewhere()
  return hasFailedPayment(order) ? paymentFailed() : null
}

/** Writes payment and ticket, unless the ticket is there. */
async function writeSale(order: OnlineOrder, options: Options) {
  const { businessOwnerId, createdBy, assignedTo } = options
  const resolving = resolveVariations(order, businessOwnerId)
  // A failure matters only to a new sale, which waits for it below.
  resolving.catch(() => {})
  try {
    const earlier = await findConvertedTicket(order.id, businessOwnerId)
    if (earlier) return { earlier, ticketId: earlier.ticketId, lineItems: order.line_items }
    // An operator has marked it as done, and may have rung it up by hand.
    if (options.isAutomatic && order.status === 'FULFILLED') throw alreadyClaimed()

    const lineItems = await resolving
    const { ticketId } = await createCompletedOnlineOrderPayment({
      order,
      lineItems,
      businessOwnerId,
      createdBy,
      assignedTo,
      locationId: options.locationId || order.location_id,
      teamMemberId: createdBy || assignedTo || null,
    })
    return { earlier, ticketId, lineItems }
  } catch (error) {
    // Without an answer a write may have arrived, or still arrive. The claim then stays, and a repeat finishes.
    if (isRefusal(error)) await giveBack(order.id, businessOwnerId)
    throw error
  }
}

async function convert(shown: OnlineOrder, options: Options): Promise<OnlineOrderConversion> {
  const order = await fetchOnlineOrder(shown.id)
  const isResumed = isClaimedHere(order)
  const objection = findObjection(order, options)
  if (objection) {
    if (isResumed) await giveBack(order.id, options.businessOwnerId)
    forgetClaim(order.id)
    throw objection
  }
  const needsClaim = !isResumed && (options.isAutomatic || shown.status === 'NEW' || order.status === 'NEW')
  if (needsClaim && !(await claimNewOnlineOrder(order.id))) throw alreadyClaimed()

  const { earlier, ticketId, lineItems } = await writeSale(order, options)
  const [printItems] = await Promise.all([
    buildPrintItemsForOnlineOrder({ ...order, line_items: lineItems }),
    updateOnlineOrderStatus(order.id, 'FULFILLED'),
  ])
  forgetClaim(order.id)
  return {
    order,
    ticketId,
    ticketCode: earlier?.ticketCode ?? ticketCodeOf(ticketId),
    printItems,
    // A conversion that was cut off and ends only now has not printed in the kitchen yet.
    ...(earlier && !isResumed && { alreadyConverted: true }),
  }
}

const conversions = createSingleFlight<OnlineOrderConversion>()

/** Makes a completed ticket and its payment of the order. Safe to repeat, here or on another register. */
export async function convertOnlineOrderToTicket(
  order: OnlineOrder,
  options: Options,
): Promise<OnlineOrderConversion> {
  const running = conversions.find(order.id)
  if (!running) return conversions.run(() => convert(order, options), order.id)
  try {
    // The first caller prints in the kitchen.
    return { ...(await running), alreadyConverted: true }
  } catch (error) {
    if (options.isAutomatic) throw error
    // The running conversion may have been refused only because it was automatic.
    return convertOnlineOrderToTicket(order, options)
  }
}

/** This register began the conversion and was cut off. No other will take it up. */
export const hasUnfinishedConversion = (order: OnlineOrder): boolean =>
  isClaimedHere(order) && !conversions.find(order.id)
