import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { ticketService } from '@/services/domain/ticket-service'
import { codeOf } from '@/utils/errors'

/** What a driven register does with a ticket. Every unit is one of the ware, at 1000. */
export type TicketOrder = { do: 'ticket'; id: string; ware: { itemId: string; variationId: string } } & (
  | { step: 'save'; isNew: boolean; discount: number; lines: Record<string, number> }
  | { step: 'merge'; sourceId: string }
  | { step: 'split'; newTicketId: string; note: string }
  | { step: 'pay'; quantity: number }
)

async function carryOut(order: TicketOrder, userId: string): Promise<unknown> {
  const { id, ware } = order
  const sodas = (quantity: number) => ({
    ...{ item_id: ware.itemId, variation_id: ware.variationId, name: 'Soda', price: 1000, quantity },
    totalPrice: quantity * 1000,
  })
  switch (order.step) {
    case 'save': {
      const items = Object.entries(order.lines).map(([note, quantity]) => ({ ...sodas(quantity), note }))
      const totalAmount = items.reduce((total, line) => total + line.totalPrice, -order.discount)
      const locationId = getCurrentLocationId()
      const input = { id, userId, items, totalAmount, discountAmount: order.discount, locationId }
      if ((await ticketService.isOnline()) && !(await ticketService.hasPendingLocalTicket(id)))
        return ticketService.saveTicketOnline(input)
      return (order.isNew ? ticketService.saveTicketLocalFirst : ticketService.updateTicketLocalFirst)(input)
    }
    case 'merge':
      return ticketService.mergeTickets({ targetId: id, sourceId: order.sourceId })
    case 'split': {
      const line = (await ticketService.findLatestTicket(id))?.items.find(({ note }) => note === order.note)
      const moves = [{ id: line?.id, quantity: 1 }]
      return ticketService.splitTicket({ ticketId: id, newTicketId: order.newTicketId, moves })
    }
    case 'pay': {
      const sale = { amount: order.quantity * 1000, cartItems: [sodas(order.quantity)] }
      const payment = await storeCashPaymentInfo({ ...sale, reference: `CASH-${id}`, clientTxnId: id })
      return ticketService.completePaidTicket({ ticketId: id, paymentId: payment.id, completedBy: null })
    }
  }
}

/** When the backend does not answer, the waiter presses the button again. */
export const carryOutTicketOrder = (order: TicketOrder, userId: string): Promise<unknown> =>
  carryOut(order, userId).catch((error) => {
    if (codeOf(error) !== '') throw new Error(error.message)
    return carryOutTicketOrder(order, userId)
  })
