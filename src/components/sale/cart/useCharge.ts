import { use, useRef, useState } from 'react'

import { useChargeRefusal } from '@/hooks/useChargeRefusal'
import { POSCartContext } from '@/hooks/usePOSCart'
import { useWanted } from '@/hooks/useWanted'
import type { POSCart } from '@/services/domain/cart/cart-store'
import { askWhoseGoods, findSaleId } from '@/services/app/checkout/phone-requests/sale-id'
import { authorizeAddItems, isChangeProtected } from '@/services/app/cart-tickets'
import { addedLinesOf, offerNewOrder } from '@/services/app/closed-ticket'
import { findTicketInTime } from '@/services/app/latest-ticket'
import { consumeAddItemsAuthorization, markTicketActionResult } from '@/services/app/ticket-action-guard'
import { paymentContextOf } from '@/services/domain/cart/payment-context'
import { lineKey } from '@/services/domain/ticket-service/line-comparison'
import { lineTotalOf } from '@/services/domain/ticket-service/records'
import { showAlert } from '@/services/platform/device/alert'
import { formatMoney } from '@/store/format-currency'
import { useLocationStore } from '@/store/useLocationStore'
import type { CartLine, PaymentContext } from '@/types/cart'
import type { TicketLineInput, TicketWithItems } from '@/types/ticket'
import { toCents } from '@/utils/money'

import { beginPayment, findSplitFor } from '../begin-payment'
import { describeChangeElsewhere, tellChangeElsewhere } from '../changed-elsewhere'
import { findClosureNotice, isOtherSale, mayChargeWhole, refuseIfClosed } from '../chargeable-ticket'
import { listOf, settleNextCustomer } from './whose-order'

const toSale = ({ items, total: amount }: POSCart) => ({
  id: findSaleId(items),
  items,
  inCart: items,
  amount,
})

/**
 * Charging less than the printed bill takes a manager: whoever takes lines off or lowers a price could keep the
 * difference. Charging more does not, since the guests see it, nor does a discount, which has a right of its own.
 */
function isLessThanBilled({ originalTicketSnapshot, items }: POSCart): boolean {
  const costOf = (lines: readonly TicketLineInput[]) =>
    toCents(lines.reduce((sum, line) => sum + lineTotalOf(line), 0))
  return costOf(items) < costOf(originalTicketSnapshot)
}

/** Turns the cart into a payment to collect, for those who may charge it. */
export function useCharge(collect: (payment: PaymentContext) => void) {
  const cart = use(POSCartContext)!
  const refusal = useChargeRefusal()
  const beginAttempt = useWanted()
  const collectCart = () => collect(paymentContextOf(cart.getState()))
  /** The billed ticket that waits for a PIN. */
  const [askedFor, setAskedFor] = useState<string | null>(null)
  /** The lines that a manager has approved. Any change of the cart makes a new list, and so ends the approval. */
  const approved = useRef<CartLine[]>(null)

  function charge() {
    askWhoseGoods(cart, showAlert, () =>
      beginPayment({ sale: toSale(cart.getState()), begin: collectCart, collect }),
    )
  }

  async function chargeTicket(id: string) {
    const isWanted = beginAttempt()
    // While the backend or the cashier is asked, the cart may be cleared, or left for another ticket.
    const isStillDue = () => isWanted() && cart.getState().currentTicketId === id
    const ticket = await findTicketInTime(id)
    if (!isStillDue()) return
    if (ticket && findClosureNotice(ticket)) {
      if (addedLinesOf(cart.getState().items).length === 0) return void refuseIfClosed(ticket)
      const isMerged = ticket.void_reason_code === 'merged'
      return void offerNewOrder(cart, ticket.status === 'completed' ? 'paid' : isMerged ? 'merged' : 'voided')
    }
    const needsPin = isLessThanBilled(cart.getState()) && cart.getState().items !== approved.current
    const isPinDue = needsPin && (await isChangeProtected(cart, id, ticket))
    if (!isStillDue()) return
    if (isPinDue) return setAskedFor(id)
    if (ticket && !(await mayChargeWhole(ticket))) return
    return ticket ? chargeAsItIs(ticket, isStillDue) : charge()
  }

  /** If another register has changed the ticket, reloads it or asks the cashier. */
  async function chargeAsItIs(ticket: TicketWithItems, isStillDue: () => boolean) {
    const { items, discountAmount, total, ...state } = cart.getState()
    const nameOf = (line: TicketLineInput) =>
      items.find((inCart) => lineKey(inCart) === lineKey(line))?.name ?? 'item'
    const loaded = {
      ticket_name: state.currentTicketName,
      discount_amount: state.originalTicketFields?.discount_amount,
      items: state.originalTicketSnapshot.map((line) => ({ ...line, item_name: nameOf(line) })),
    }
    const inCart = { items, discount_amount: discountAmount }
    if (!isOtherSale(loaded, ticket) || !isOtherSale(inCart, ticket)) return charge()
    const isLeftAlone = () => isStillDue() && cart.getState().items === items
    const reload = () => cart.getState().recallOrder(ticket.id, isLeftAlone, ticket)
    if (!isOtherSale(loaded, inCart)) {
      if (!(await reload())) return
      tellChangeElsewhere(loaded, ticket, cart.getState().total)
      return charge()
    }
    const added = addedLinesOf(items)
    const lost = added.length > 0 ? ` Then ring up again: ${listOf(added)}.` : ''
    showAlert(
      'Ticket changed',
      `${describeChangeElsewhere(loaded, ticket)} It comes to ${formatMoney(ticket.total_amount)} there, and to ${formatMoney(total)} here. Reload it to charge what it is there? Changes made here are lost by that.${lost}`,
      [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Charge anyway', style: 'destructive', onPress: () => isStillDue() && charge() },
        { text: 'Reload', onPress: () => void reload() },
      ],
    )
  }

  async function validateCode(pin: string) {
    const { currentTicketId: id, items } = cart.getState()
    const locationId = useLocationStore.getState().currentLocation?.id
    if (!id || !locationId) return false
    const allowed = await authorizeAddItems(cart, locationId, pin).catch(() => null)
    if (!allowed) return false
    // Used up here: otherwise the approval would cover any further change of this ticket.
    consumeAddItemsAuthorization(id)
    void markTicketActionResult(allowed.eventId, 'succeeded')
    approved.current = items
    return true
  }

  const pad = {
    visible: askedFor !== null,
    title: 'Manager approval required',
    subtitle: 'Enter owner or manager passcode to charge less than the printed bill',
    invalidMessage: 'Enter a valid owner or manager PIN',
    validateCode,
    onSuccess() {
      setAskedFor(null)
      if (askedFor) void chargeTicket(askedFor)
    },
    onClose: () => setAskedFor(null),
  }

  function chargeCart() {
    const ticketId = cart.getState().currentTicketId
    // A split that has taken money must be finished: only then is that money recorded.
    const isPartPaid = Boolean(findSplitFor(toSale(cart.getState()))?.results.length)
    return ticketId && !isPartPaid ? chargeTicket(ticketId) : charge()
  }
  function handleChargePress() {
    if (refusal) return showAlert(...refusal)
    const isWanted = beginAttempt()
    return settleNextCustomer(cart, () => isWanted() && chargeCart())
  }
  /** Called when the cashier does something else while a ticket is still being read. */
  const giveUp = () => void beginAttempt()
  return { isRefused: refusal !== null, handleChargePress, giveUp, pad }
}
