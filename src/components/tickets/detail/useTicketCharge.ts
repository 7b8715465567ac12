import { use } from 'react'

import { beginPayment, findSplitFor } from '@/components/sale/begin-payment'
import { tellChangeElsewhere } from '@/components/sale/changed-elsewhere'
import {
  findClosureNotice,
  isOtherSale,
  mayChargeWhole,
  refuseIfClosed,
} from '@/components/sale/chargeable-ticket'
import { mayReplaceCart } from '@/components/sale/unsaved-order'
import { POSCartContext } from '@/hooks/usePOSCart'
import { findTicketInTime } from '@/services/app/latest-ticket'
import { consumeAddItemsAuthorization } from '@/services/app/ticket-action-guard'
import { refreshTickets } from '@/services/domain/cart/ticket-caches'
import { toCartLine } from '@/services/domain/cart/ticket-lines'
import { amountDueOf } from '@/services/domain/cart/ticket-total'
import { isBusinessOwnerTeamMember } from '@/services/domain/team-owner'
import { ticketService } from '@/services/domain/ticket-service'
import { showAlert } from '@/services/platform/device/alert'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { useCanCompleteTickets, useCurrentTeamMember } from '@/store/useTeamStore'
import { useTicketStore } from '@/store/useTicketStore'
import type { PaymentContext } from '@/types/cart'
import type { TicketWithItems } from '@/types/ticket'

import { hideDetail } from './selection'

/** Whoever has closed the detail meanwhile no longer wants to charge it, and may be serving the next guests. */
const isWanted = ({ id }: TicketWithItems) => useTicketStore.getState().selectedTicketForDetail?.id === id

/** As it is now: another register may have charged it, or added a round. Null when it is closed, which is told. */
async function findChargeable(listed: TicketWithItems): Promise<TicketWithItems | null> {
  if (await ticketService.isLocalPendingCompleted(listed.id)) {
    showAlert('Already completed', 'This ticket has already been charged and is waiting to sync.')
    ticketService.requestTicketSync(0)
    return null
  }
  const ticket = (await findTicketInTime(listed.id)) ?? listed
  if (!findClosureNotice(ticket)) return ticket
  if (isWanted(ticket)) refuseIfClosed(ticket)
  hideDetail(ticket.id)
  refreshTickets()
  return null
}

/** The guests may have been told another sum. */
function tellChange(shown: TicketWithItems, ticket: TicketWithItems, amount: number): void {
  if (!isOtherSale(shown, ticket)) return
  refreshTickets()
  tellChangeElsewhere(shown, ticket, amount)
}

function tellFailure(error: unknown) {
  console.error('Error initiating ticket payment:', error)
  showAlert('Error', 'Failed to start payment flow.')
}

/** Hands the ticket to the cart and to the payment sheets. The sale that they record closes it. */
export function useTicketCharge(onCollect: (payment: PaymentContext) => void) {
  const cart = use(POSCartContext)!
  const canComplete = useCanCompleteTickets()
  const allowOwnerCheckout = useCheckoutSettingsStore((settings) => settings.allowOwnerCheckout)
  const ownerCheckoutBlocked = isBusinessOwnerTeamMember(useCurrentTeamMember()) && !allowOwnerCheckout

  function collect(payment: PaymentContext) {
    hideDetail()
    onCollect(payment)
  }

  async function collectWhole(ticket: TicketWithItems, amount: number) {
    const { id, notes, discount_amount: discount } = ticket
    // The ticket stays in the cart when the sheet is closed. An earlier approval must not cover changes there.
    consumeAddItemsAuthorization(id)
    const cartItems = await cart.getState().prepareTicketForPayment({
      id,
      notes,
      name: ticket.ticket_name,
      code: ticket.ticket_code,
      discountAmount: discount,
      tableId: ticket.table_id,
      createdBy: ticket.created_by,
      assignedTo: ticket.assigned_to,
      customerId: ticket.customer_id,
      billPrintCount: ticket.bill_print_count,
      items: ticket.items.map(toCartLine),
    })
    collect({
      amount,
      cartItems,
      source: 'tickets',
      customerId: ticket.customer_id ?? undefined,
      discount: discount ?? 0,
    })
  }

  async function charge(listed: TicketWithItems, isStillWanted: () => boolean) {
    const ticket = await findChargeable(listed)
    if (!ticket) return
    const amount = await amountDueOf(ticket, cart.getState().getTaxRules())
    if (!isWanted(ticket) || !isStillWanted()) return
    if (!(await mayChargeWhole(ticket))) return
    const sale = { id: ticket.id, items: ticket.items, amount }
    if (!findSplitFor(sale) && !(await mayReplaceCart(cart))) return
    tellChange(listed, ticket, amount)
    beginPayment({ sale, begin: () => void collectWhole(ticket, amount).catch(tellFailure), collect })
  }

  return {
    /** Why the operator may not. */
    refusal: ownerCheckoutBlocked
      ? 'Owner checkout is disabled in checkout settings.'
      : !canComplete && "You don't have permission to complete tickets.",
    handleCompleteTicket: (...request: Parameters<typeof charge>) => charge(...request).catch(tellFailure),
  }
}
