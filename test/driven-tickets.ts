/*
 * Carries out what a waiter does with a ticket, through the ticket and payment services. A step
 * that fails without an error code is begun again from the start, so it may run more than once.
 * That is why the ids of tickets, changes and payments come with the order, and why a save first
 * looks whether the ticket already has the wanted lines.
 */
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { ticketService } from '@/services/domain/ticket-service'
import { codeOf } from '@/utils/errors'
import { uuidOf } from '@/utils/uuid-of'

/** What a driven register does with a ticket. Every unit is one of the ware, at 1000. */
export type TicketOrder = { do: 'ticket'; id: string; ware: { itemId: string; variationId: string } } & (
  | { step: 'save'; isNew: boolean; discount: number; lines: Record<string, number>; changeId: string }
  | { step: 'merge'; sourceId: string }
  | { step: 'split'; newTicketId: string; note: string }
  | { step: 'pay'; quantity: number }
)

async function carryOut(order: TicketOrder, userId: string): Promise<unknown> {
  const { id, ware } = order
  const sodas = (quantity: number) => ({
    item_id: ware.itemId,
    variation_id: ware.variationId,
    name: 'Soda',
    price: 1000,
    quantity,
    totalPrice: quantity * 1000,
  })
  switch (order.step) {
    case 'save': {
      // A ticket that is not found counts as one without lines.
      const latest = (await ticketService.findLatestTicket(id))?.items ?? []
      // A line is known by its note. If the ticket has one with that note, its id is kept;
      // otherwise the id is made from the ticket's id and the note.
      const items = Object.entries(order.lines).map(([note, quantity]) => ({
        ...sodas(quantity),
        note,
        id: latest.find((line) => line.note === note)?.id ?? uuidOf(`${id}:${note}`),
      }))
      // After a lost answer or a restart the waiter sees that it was done.
      const isDone = items.every((line) =>
        latest.some((one) => one.id === line.id && one.quantity === line.quantity),
      )
      // The lengths matter too. If the ticket has 2 of note a and 1 of note b, and the order asks
      // for 2 of a alone, each ordered line is found, but 1 is not 2, and the save without b goes
      // ahead.
      if (isDone && latest.length === items.length) return
      // The sum starts below zero by the discount: -500 + 2000 + 1000 = 2500.
      const totalAmount = items.reduce((total, line) => total + line.totalPrice, -order.discount)
      const input = {
        id,
        userId,
        items,
        totalAmount,
        discountAmount: order.discount,
        locationId: getCurrentLocationId(),
        changeId: order.changeId,
      }
      // While the ticket has local changes pending, even a connected register saves locally, so
      // that this save does not overtake them.
      if ((await ticketService.isOnline()) && !(await ticketService.hasPendingLocalTicket(id)))
        return ticketService.saveTicketOnline(input)
      // The method is picked first and then called, so it runs without `ticketService` as its
      // `this`.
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
      // The ticket's id is also that of the transaction, so each attempt to pay it bears the same
      // one. The payment comes first, because completing the ticket needs its id.
      const payment = await storeCashPaymentInfo({ ...sale, reference: `CASH-${id}`, clientTxnId: id })
      return ticketService.completePaidTicket({ ticketId: id, paymentId: payment.id, completedBy: null })
    }
  }
}

/** When the backend does not answer, the waiter presses the button again. */
export const carryOutTicketOrder = (order: TicketOrder, userId: string): Promise<unknown> =>
  carryOut(order, userId).catch((error) => {
    // An error with a code is an answer, and ends the step with its message alone. Any other
    // starts the step again at once, as often as it takes.
    if (codeOf(error) !== '') throw new Error(error.message)
    return carryOutTicketOrder(order, userId)
  })
