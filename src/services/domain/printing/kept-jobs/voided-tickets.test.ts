/*
 * Queues four tickets while the printer is off, changes each in a different way, then switches the
 * printer on and checks which slips come out.
 */
import { changeElsewhere, setUpTicketShop } from '@test/ticket-shop'

import { assignPrinter } from '@test/assign-printer'
import { startPrinter } from '@test/printer'
import { until } from '@test/until'

import { ticketService } from '@/services/domain/ticket-service'
import { usePrintJobsStore } from '@/store/usePrintJobsStore'

import { KitchenAutoPrinter } from '../kitchen-auto-printer'

const { openTicket } = setUpTicketShop()

test('what was voided while the printer was off is not cooked afterwards, what was merged or paid is', async () => {
  const kitchen = await startPrinter('Kitchen')
  await assignPrinter(kitchen.record)
  await kitchen.switchOff()
  const order = async (ticketName: string) => {
    const { id } = await openTicket({ ticketName })
    const result = await KitchenAutoPrinter.printForNewTicket([{ name: 'Soda' }], {
      ticketId: id,
      ticketName,
    })
    // Proves that the job is really kept, so that the changes below reach a ticket that has not
    // been printed yet.
    expect(result.status).toBe('waiting')
    return id
  }
  const voidedHere = await order('Voided here')
  const voidedThere = await order('Voided there')
  const merged = await order('Merged')
  const paid = await order('Paid')
  await ticketService.updateTicketStatus(voidedHere, 'voided', { voidReasonCode: 'guest_left' })
  await changeElsewhere(voidedThere, { status: 'voided' })
  // The source of a merge is closed too, but its food is still wanted, so its slip must come out.
  await ticketService.mergeTickets({ targetId: paid, sourceId: merged })
  await changeElsewhere(paid, { status: 'completed' })

  await kitchen.switchOn()
  // Nothing here asks for printing again: the queue has to empty by its own retries, by printing
  // or by withdrawing.
  await until(async () => usePrintJobsStore.getState().jobs.length === 0)
  // The exact list also proves that both voided tickets are absent and that the older slip comes
  // first.
  expect(kitchen.jobs).toEqual([expect.stringContaining('Merged'), expect.stringContaining('Paid')])
  await kitchen.switchOff()
})
