import { useBeginPayment } from '@/components/sale/useBeginPayment'
import { usePOSCart } from '@/hooks/usePOSCart'
import { consumeAddItemsAuthorization } from '@/services/app/ticket-action-guard'
import { refreshTickets } from '@/services/domain/cart/ticket-caches'
import { toCents } from '@/services/domain/cart/split-parts'
import { toCartLine } from '@/services/domain/cart/ticket-lines'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { isBusinessOwnerTeamMember } from '@/services/domain/team-owner'
import { ticketService } from '@/services/domain/ticket-service'
import { showAlert } from '@/services/platform/device/alert'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useCanCompleteTickets, useCurrentTeamMember } from '@/store/useTeamStore'
import { useTicketStore } from '@/store/useTicketStore'
import type { PaymentContext } from '@/types/cart'
import type { TicketWithItems } from '@/types/ticket'
import { withTimeLimit } from '@/utils/time'

import { hideDetail } from './selection'

/** A guest is waiting: after this, the list's word is taken. */
const PATIENCE_MS = 2000

/** As it is now: another register may have charged it, or added a round. Null when it is closed, which is told. */
async function findChargeable(listed: TicketWithItems): Promise<TicketWithItems | null> {
  if (await ticketService.isLocalPendingCompleted(listed.id)) {
    showAlert('Already completed', 'This ticket has already been charged and is waiting to sync.')
    ticketService.requestTicketSync(0)
    return null
  }
  const reading = ticketService.findLatestTicket(listed.id).catch((error) => {
    console.warn('[TicketsScreen] The ticket could not be read before its payment:', error)
    return null
  })
  const ticket = (await withTimeLimit(reading, PATIENCE_MS, () => null)) ?? listed
  if (ticket.status === 'completed') showAlert('Already completed', 'This ticket has already been charged.')
  else if (ticketService.isVoidedStatus(ticket.status))
    showAlert('Ticket voided', 'This ticket has been voided.')
  else return ticket
  hideDetail(ticket.id)
  refreshTickets()
  return null
}

function isSplitOf({ id, total_amount }: TicketWithItems): boolean {
  const { ctx, totalAmount } = useSplitPaymentStore.getState()
  return findTicketIdOf(ctx?.cartItems) === id && toCents(totalAmount) === toCents(total_amount)
}

function tellFailure(error: unknown) {
  console.error('Error initiating ticket payment:', error)
  showAlert('Error', 'Failed to start payment flow.')
}

/** Hands the ticket to the cart and to the payment sheets. The sale that they record closes it. */
export function useTicketCharge(onCollect: (payment: PaymentContext) => void) {
  const prepareTicketForPayment = usePOSCart((cart) => cart.prepareTicketForPayment)
  const beginPayment = useBeginPayment()
  const canComplete = useCanCompleteTickets()
  const allowOwnerCheckout = useCheckoutSettingsStore((settings) => settings.allowOwnerCheckout)
  const ownerCheckoutBlocked = isBusinessOwnerTeamMember(useCurrentTeamMember()) && !allowOwnerCheckout

  function collect(payment: PaymentContext) {
    hideDetail()
    onCollect(payment)
  }

  async function collectWhole(ticket: TicketWithItems) {
    const { id, notes, discount_amount: discount } = ticket
    // The ticket stays in the cart when the sheet is closed. A leave from before its bill must not cover changes there.
    consumeAddItemsAuthorization(id)
    const cartItems = await prepareTicketForPayment({
      ...{ id, notes, name: ticket.ticket_name, code: ticket.ticket_code, discountAmount: discount },
      ...{ tableId: ticket.table_id, createdBy: ticket.created_by, billPrintCount: ticket.bill_print_count },
      items: ticket.items.map(toCartLine),
    })
    collect({
      amount: ticket.total_amount ?? 0,
      cartItems,
      source: 'tickets',
      customerId: ticket.customer_id ?? undefined,
      discount: discount ?? 0,
    })
  }

  async function charge(listed: TicketWithItems) {
    const ticket = await findChargeable(listed)
    // Whoever has closed the detail meanwhile no longer wants to charge it.
    if (!ticket || useTicketStore.getState().selectedTicketForDetail?.id !== ticket.id) return
    const begin = () => collectWhole(ticket).catch(tellFailure)
    await beginPayment({ isSameSale: isSplitOf(ticket), begin, collect })
  }

  return {
    /** Why the operator may not. */
    refusal: ownerCheckoutBlocked
      ? 'Owner checkout is disabled in checkout settings.'
      : !canComplete && "You don't have permission to complete tickets.",
    handleCompleteTicket: (ticket: TicketWithItems) => charge(ticket).catch(tellFailure),
  }
}
