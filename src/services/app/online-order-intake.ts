import {
  ONLINE_ORDER_ALREADY_CLAIMED,
  ONLINE_ORDER_CANCELLED,
  ONLINE_ORDER_MISSING_VARIATION,
  ONLINE_ORDER_PAYMENT_FAILED,
  ONLINE_ORDER_SOLD_ELSEWHERE,
  onlineOrderService,
  whenPlaced,
} from '@/services/domain/online-order-service'
import { findKitchenPrinting } from '@/services/domain/printing/kitchen-registers'
import { OnlineOrderAutoPrinter } from '@/services/domain/printing/online-order-auto-printer'
import { notifyOnlineOrderReceived } from '@/services/notifications/app-notification-service'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import { useLocationStore } from '@/store/useLocationStore'
import type { OnlineOrder, OnlineOrderConversion, OnlineOrderConversionOptions } from '@/types/online-order'
import { codeOf, isNoAnswer } from '@/utils/errors'

/** A refused conversion changes the list itself. Trying again at each change of the list would never end. */
const RETRY_MS = 30_000
/** Without an answer the order may be claimed already: no other register takes it up, and the kitchen waits. */
const UNANSWERED_RETRY_MS = 2000
/** Long, since nobody waits for the answer. */
const PATIENCE_MS = 10_000

export interface IntakeRegister extends OnlineOrderConversionOptions {
  teamMemberName?: string | null
}

interface IntakeListeners {
  onConverted: () => void
  /** The sale stands, and no second print is tried. */
  onPrintFailed: (order: OnlineOrder) => void
  /** Once for an order. It waits for the staff, or for a payment that succeeds. */
  onPaymentFailed: (order: OnlineOrder) => void
  /** Once for a paid order with items that are no longer sold. It waits for the staff, or for these items to be back. */
  onItemsMissing: (order: OnlineOrder) => void
  /** Once for an order of which other locations sell a part. It waits for the staff: a kitchen cooks only its own. */
  onSoldElsewhere: (order: OnlineOrder) => void
}

export const announceOnlineOrder = ({ id, customer_name, line_items, created_at }: OnlineOrder) =>
  notifyOnlineOrderReceived({
    orderId: id,
    placed: whenPlaced({ created_at }),
    customerName: customer_name || 'Online customer',
    itemCount: line_items.length,
    items: line_items.map(({ name, quantity, variationName }) => ({
      name: name || 'Item',
      quantity: quantity || 1,
      variationName,
    })),
  })

const findPrintingElsewhere = () =>
  findKitchenPrinting(useLocationStore.getState().currentLocation?.id, PATIENCE_MS).catch(() => null)

/** False when somebody has to tell the kitchen. Without a printer, another register may print for this one. */
export async function printConversion(
  { order, ticketId, ticketCode, printItems }: OnlineOrderConversion,
  teamMemberName?: string | null,
): Promise<boolean> {
  try {
    if (!(await OnlineOrderAutoPrinter.hasPrinter()))
      return (await findPrintingElsewhere())?.printsReceivedTickets ?? false
    const context = { ticketId, ticketCode, teamMemberName }
    await OnlineOrderAutoPrinter.printOnlineOrder(order, printItems, context)
    return true
  } catch (error) {
    warn(order, error)
    return false
  }
}

/** Announces, converts and prints the new orders in each list that `take` gets. */
export function createOnlineOrderIntake({ onConverted, onPrintFailed, ...listeners }: IntakeListeners) {
  let latest: { orders: readonly OnlineOrder[]; register: IntakeRegister } | null = null
  /** Being converted, converted, lost to another register, or waiting for the next try. */
  const taken = new Set<string>()
  /** Whom to tell, by the code of a refusal that only the staff can do something about. */
  const tellers = new Map([
    [ONLINE_ORDER_PAYMENT_FAILED, listeners.onPaymentFailed],
    [ONLINE_ORDER_MISSING_VARIATION, listeners.onItemsMissing],
    [ONLINE_ORDER_SOLD_ELSEWHERE, listeners.onSoldElsewhere],
  ])
  const told = new Set<string>()

  function tryLater({ id }: OnlineOrder, ms: number) {
    setTimeout(() => {
      taken.delete(id)
      if (latest) void take(latest.orders, latest.register)
    }, ms)
  }

  function handleFailure(order: OnlineOrder, error: unknown) {
    const code = codeOf(error)
    if (code === ONLINE_ORDER_ALREADY_CLAIMED || code === ONLINE_ORDER_CANCELLED) return
    const tell = tellers.get(code ?? '')
    if (!tell) warn(order, error)
    else if (!told.has(code + order.id)) {
      told.add(code + order.id)
      tell(order)
    }
    tryLater(order, isNoAnswer(error) ? UNANSWERED_RETRY_MS : RETRY_MS)
  }

  async function takeIn(order: OnlineOrder, register: IntakeRegister) {
    taken.add(order.id)
    // Not awaited: it lasts until somebody answers the device's question whether the app may notify.
    if (order.status === 'NEW') void announceOnlineOrder(order)
    // The register that converts an order prints it. One without a printer converts it only if no other can print it.
    if (
      !(await OnlineOrderAutoPrinter.hasPrinter()) &&
      (await findPrintingElsewhere())?.printsWebOrders !== false
    )
      return tryLater(order, RETRY_MS)
    try {
      const conversion = await onlineOrderService.convertOnlineOrderToTicket(order, {
        ...register,
        isAutomatic: true,
      })
      useLocalTicketPrintGuardStore.getState().addLocalTicketId(conversion.ticketId)
      onConverted()
      if (conversion.alreadyConverted) return
      if (!(await printConversion(conversion, register.teamMemberName))) onPrintFailed(order)
    } catch (error) {
      handleFailure(order, error)
    }
  }

  const isDue = (order: OnlineOrder) =>
    !taken.has(order.id) && (order.status === 'NEW' || onlineOrderService.hasUnfinishedConversion(order))

  /** The orders are worked on side by side. Never fails. */
  async function take(orders: readonly OnlineOrder[], register: IntakeRegister): Promise<void> {
    latest = { orders, register }
    await Promise.all(orders.filter(isDue).map((order) => takeIn(order, register)))
  }

  /** Nothing is tried again until the next `take`. */
  function pause(): void {
    latest = null
  }

  return { take, pause }
}

function warn({ id }: OnlineOrder, error: unknown) {
  console.warn('[useAutoPrintOnlineOrders] Failed to auto-print online order', id, error)
}
