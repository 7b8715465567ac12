/*
 * Lets kitchen slips wait for a printer that is switched off, changes their tickets meanwhile, and
 * reads what comes out once it is on again. Each slip that has waited is compared with its ticket
 * just before it is sent, and is then dropped, marked or printed as it was. The tests wait until
 * the job store is empty, which covers printed and dropped slips alike.
 */
import { changeElsewhere, setUpTicketShop } from '@test/ticket-shop'

import { assignPrinter } from '@test/assign-printer'
import { startPrinter } from '@test/printer'
import { until } from '@test/until'

import { ticketService } from '@/services/domain/ticket-service'
import { usePrintJobsStore } from '@/store/usePrintJobsStore'
import type { TicketLineInput } from '@/types/ticket'

import { KitchenAutoPrinter, type KitchenPrintItem } from '../kitchen-auto-printer'
import { readJobs } from './table'

const { aLine, openTicket } = setUpTicketShop()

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
    // Only a slip that has waited is compared with its ticket, so the test would prove nothing if
    // one had printed at once.
    expect(result.status).toBe('waiting')
    return id
  }
  const voidedHere = await order('Voided here')
  const voidedThere = await order('Voided there')
  const merged = await order('Merged')
  const paid = await order('Paid')
  await ticketService.updateTicketStatus(voidedHere, 'voided', { voidReasonCode: 'guest_left' })
  await changeElsewhere(voidedThere, { status: 'voided' })
  // A merge is no reason to drop food: the slip of the source ticket still prints.
  await ticketService.mergeTickets({ targetId: paid, sourceId: merged })
  await changeElsewhere(paid, { status: 'completed' })

  await kitchen.switchOn()
  await until(async () => usePrintJobsStore.getState().jobs.length === 0)
  // The oldest comes first, and neither of the voided two appears.
  expect(kitchen.jobs).toEqual([expect.stringContaining('Merged'), expect.stringContaining('Paid')])
  await kitchen.switchOff()
})

test('a slip that has waited says what is fewer on its ticket by now, one that is still right says nothing', async () => {
  const kitchen = await startPrinter('Kitchen')
  await assignPrinter(kitchen.record)
  await kitchen.switchOff()
  const soda = { ...aLine({ quantity: 3 }), modifiers: [] }
  // Without an item_id it is printed but not listed in "ordered", so its removal from the ticket
  // below goes unreported.
  const unlisted = { ...soda, item_id: null, name: 'Soup' }
  const meta = (ticketId: string, ticketName: string) => ({ ticketId, ticketName })
  const order = async (ticketName: string, ...items: KitchenPrintItem[]) => {
    const ticket = await openTicket({ ticketName, items: items as TicketLineInput[] })
    await KitchenAutoPrinter.printForNewTicket(items, meta(ticket.id, ticketName))
    return ticket
  }
  const window = await order('Window', soda, unlisted)
  const door = await order('Door', soda)
  const bar = await order('Bar', soda)
  // Two more came, and one of the five was taken off again.
  const more = { ...soda, quantity: 5 }
  await KitchenAutoPrinter.printForTicketUpdate([more], [soda], meta(door.id, 'Door'))
  // Window falls from 3 to 1 and must say so. Door has 4 left, enough for its first slip of 3 but
  // not for its second of 5. Bar only grows, from 3 to 5.
  await ticketService.updateTicketOnline({ ...window, items: [{ ...soda, quantity: 1 }] })
  await ticketService.updateTicketOnline({ ...door, items: [{ ...soda, quantity: 4 }] })
  await ticketService.updateTicketOnline({ ...bar, items: [more] })

  // In order of printing: Window, Door, Bar, then the update for Door, which counts all 5 and not
  // just the 2 that were added.
  expect((await readJobs()).map(({ ordered }) => ordered)).toMatchObject(
    [3, 3, 3, 5].map((quantity) => [{ name: 'Soda', quantity }]),
  )
  await kitchen.switchOn()
  await until(async () => usePrintJobsStore.getState().jobs.length === 0)
  // Takes the first line below the notice, or undefined for a slip without one.
  const changes = kitchen.jobs.map((job) => /changed since, please ask:\n(.*)\n/.exec(job)?.[1])
  expect(changes).toEqual(['now 1 x Soda', undefined, undefined, 'now 4 x Soda'])
  // The notice is put in front, and the slip itself keeps its original quantities.
  expect(kitchen.jobs[0]).toMatch(/3 x Soda[^]*3 x Soup/)
  await kitchen.switchOff()
})
