import type { OnlineOrder, OnlineOrderConversion, OnlineOrderConversionOptions } from '@/types/online-order'
import { createSingleFlight } from '@/utils/single-flight'

import { claimNewOnlineOrder, forgetClaim, isClaimedHere, releaseClaim } from './claims'
import { buildPrintItemsForOnlineOrder, resolveVariations } from './lines'
import { fetchOnlineOrder, updateOnlineOrderStatus } from './orders'
import { createCompletedOnlineOrderPayment, removeOnlineOrderPayment } from './payment'
import { hasFailedPayment } from './records'
import { alreadyClaimed, cancelled, isRefusal, paymentFailed } from './refusals'
import { findConvertedTicket, ticketCodeOf, writeCompletedTicket } from './ticket'

type Options = OnlineOrderConversionOptions

const warn = (what: string) => (error: unknown) =>
  console.warn(`[OnlineOrderService] Failed to ${what} after conversion error`, error)

/** Nothing is undone of an order that has its ticket, or may have. */
async function undo(orderId: string, ownerId: string, ownsPayment: boolean): Promise<void> {
  try {
    if (await findConvertedTicket(orderId, ownerId)) return
    // In this order: whoever claims the order next would build on the payment that is about to go.
    if (ownsPayment)
      await removeOnlineOrderPayment(orderId, ownerId).catch(warn('remove online order payment'))
    await releaseClaim(orderId)
  } catch (error) {
    warn('restore online order status')(error)
  }
}

function findObjection(order: OnlineOrder, { isAutomatic }: Options): Error | null {
  if (order.status === 'CANCELLED') return cancelled()
  return isAutomatic && hasFailedPayment(order) ? paymentFailed() : null
}

/** Writes payment and ticket, unless the ticket is there. `isResumed`: an earlier try may have left a payment. */
async function writeSale(order: OnlineOrder, options: Options, isResumed: boolean) {
  const { businessOwnerId } = options
  let ownsPayment = isResumed
  try {
    const earlier = await findConvertedTicket(order.id, businessOwnerId)
    if (earlier) return { earlier, lineItems: order.line_items }
    // An operator has marked it as done, and may have rung it up by hand.
    if (options.isAutomatic && order.status === 'FULFILLED') throw alreadyClaimed()

    const sale = {
      order,
      lineItems: await resolveVariations(order, businessOwnerId),
      businessOwnerId,
      locationId: options.locationId || order.location_id,
      teamMemberId: options.createdBy || options.assignedTo || null,
    }
    const { paymentId, created } = await createCompletedOnlineOrderPayment(sale)
    ownsPayment ||= created
    await writeCompletedTicket(sale, options, paymentId)
    return { earlier, lineItems: sale.lineItems }
  } catch (error) {
    // Without an answer a write may have arrived, or still arrive. The claim then stays, and a repeat finishes.
    if (isRefusal(error)) await undo(order.id, businessOwnerId, ownsPayment)
    throw error
  }
}

async function convert(held: OnlineOrder, options: Options): Promise<OnlineOrderConversion> {
  const order = await fetchOnlineOrder(held.id)
  const isResumed = isClaimedHere(order)
  const objection = findObjection(order, options)
  if (objection) {
    if (isResumed) await undo(order.id, options.businessOwnerId, true)
    forgetClaim(order.id)
    throw objection
  }
  const needsClaim = !isResumed && (options.isAutomatic || held.status === 'NEW' || order.status === 'NEW')
  if (needsClaim && !(await claimNewOnlineOrder(order.id))) throw alreadyClaimed()

  const { earlier, lineItems } = await writeSale(order, options, isResumed)
  await updateOnlineOrderStatus(order.id, 'FULFILLED')
  const printItems = await buildPrintItemsForOnlineOrder({ ...order, line_items: lineItems })
  forgetClaim(order.id)
  return {
    ticketId: order.id,
    ticketCode: earlier?.ticketCode ?? ticketCodeOf(order.id),
    printItems,
    // The kitchen has not heard of a conversion that is only now finished.
    ...(earlier && !isResumed && { alreadyConverted: true }),
  }
}

const conversions = createSingleFlight<OnlineOrderConversion>()

/** Makes a completed ticket and its payment of the order. Safe to repeat, here or on another register. */
export const convertOnlineOrderToTicket = (order: OnlineOrder, options: Options) =>
  conversions.run(() => convert(order, options), order.id)

/** This register began the conversion and was cut off. No other will take it up. */
export const hasUnfinishedConversion = (order: OnlineOrder): boolean =>
  isClaimedHere(order) && !conversions.find(order.id)
