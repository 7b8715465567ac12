import { act, screen, waitFor } from '@testing-library/react-native'

import { assignPrinter } from '@test/assign-printer'
import { holdAnswers } from '@test/late-answers'
import { answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { startPrinter, type TestPrinter } from '@test/printer'
import { press, renderScreen } from '@test/render-screen'
import { expectCards, openCard, openRestaurant } from '@test/ticket-board'

import { printKitchenTicket } from '@/services/app/checkout/print-sale'
import type { HandedOverPayment } from '@/services/app/checkout/record-payment'
import type { TicketActionAuthorization } from '@/services/app/ticket-action-guard'
import { ticketService } from '@/services/domain/ticket-service'
import {
  DEFAULT_TICKET_ACTION_POLICY,
  persistTicketActionPolicyCache,
} from '@/services/domain/ticket-service/action-policy'
import { randomUUID } from '@/services/platform/device/random'
import { useTicketStore } from '@/store/useTicketStore'

import { TicketsScreen } from '../TicketsScreen'
import { printForKitchen } from './print-ticket'

let printer: TestPrinter
let shop: Awaited<ReturnType<typeof openRestaurant>>

beforeAll(async () => void (printer = await startPrinter()))
beforeEach(async () => {
  shop = await openRestaurant()
  printer.jobs.length = 0
})
afterEach(async () => {
  await act(goOnline)
  act(() => void useTicketStore.getState().reset())
})
afterAll(() => printer.switchOff())

async function openWindow(use?: 'kitchen' | 'receipts') {
  if (use) await assignPrinter(printer.record, use)
  const modifiers = [{ option_id: 'egg', name: 'Egg', type: 'addon', price: 0, quantity: 1 }]
  const id = await shop.addTicket('Window', {}, { modifiers, note: 'No chilli' })
  await renderScreen(<TicketsScreen />)
  await openCard('Window')
  return id
}

const expectEvents = (...events: object[]) =>
  waitFor(async () => expect(await shop.read('ticket_action_events')).toMatchObject(events))

// First: a printer stays saved on the device.
test('without a printer the guard is not even asked', async () => {
  await openWindow()
  await press('Print Bill')
  expect(await answerAlert()).toMatchObject({ title: 'No Printer Connected' })
  await expectEvents()
})

test('a bill is printed and counted, also while another printer is at work', async () => {
  const id = await openWindow('receipts')
  act(() => void useTicketStore.getState().setIsPrinting(true))
  await press('Print Bill')
  expect(await answerAlert()).toEqual({
    title: 'Print Complete',
    message: 'Bill has been sent to the printer.',
  })
  for (const text of ['OLIVE KITCHEN', id.slice(0, 8).toUpperCase(), 'Pilau (Large)', '10,000'])
    expect(printer.jobs).toEqual([expect.stringContaining(text)])
  expect(printer.jobs[0]).not.toContain('(Large) (Large)')
  await expectEvents({ action: 'bill_print', status: 'succeeded' })
})

test.each(['Bill', 'Ticket'])(
  'who has gone on to another table is told whose %s was printed',
  async (paper) => {
    await shop.addTicket('Door')
    await openWindow(paper === 'Bill' ? 'receipts' : 'kitchen')
    const { whenAsked, release } = holdAnswers('rpc/authorize_ticket_action')
    await press(`Print ${paper}`)
    await act(whenAsked)
    await press('Close')
    await openCard('Door')
    release()
    expect((await answerAlert()).title).toMatch(/^Window: (Print Complete|Success)$/)
    screen.getByText('Ticket Details')
  },
)

test('a bill names what a dish is cheaper, and a price that was typed', async () => {
  await assignPrinter(printer.record, 'receipts')
  const id = await shop.addTicket('Window', { total_amount: 21_000 }, { quantity: 2, total_price: 9000 })
  await shop.addLine(id, { quantity: 2, total_price: 12_000 })
  await renderScreen(<TicketsScreen />)
  await openCard('Window')
  await press('Print Bill')
  await answerAlert()
  const [bill] = printer.jobs
  expect(bill).toMatch(/Sh9,000.*\n.*@ Sh5,000 each\n.*Discount: -Sh1,000\n/)
  expect(bill).toMatch(/Sh12,000.*\n.*@ Sh6,000 each\n.*-----/)
})

test('after a merge, card, detail, bill and charge all have the additive tax', async () => {
  await assignPrinter(printer.record, 'receipts')
  await shop.add('pos_taxes', { ...shop.here, name: 'Levy', rate: 10, collection_method: 'additive' })
  const targetId = await shop.addTicket('Window', { total_amount: 10_450, discount_amount: 500 })
  await ticketService.mergeTickets({ targetId, sourceId: await shop.addTicket('Door') })
  const { cart } = await renderScreen(<TicketsScreen />)
  await screen.findByText(/21,450/)
  await openCard('Window')
  await waitFor(() => expect(screen.getAllByText(/21,450/, { includeHiddenElements: true })).toHaveLength(2))
  await press('Print Bill')
  await answerAlert()
  expect(printer.jobs).toEqual([expect.stringMatching(/1,950[^]*21,450/)])
  await act(() => cart.getState().recallOrder(targetId))
  await waitFor(() => expect(cart.getState().total).toBeCloseTo(21_450))
})

test('a bill asks only for what is still due', async () => {
  await assignPrinter(printer.record, 'receipts')
  await shop.addTicket('Window', { total_amount: 60_000, part_paid: 20_000 })
  await renderScreen(<TicketsScreen />)
  await openCard('Window')
  await press('Print Bill')
  await answerAlert()
  expect(printer.jobs).toEqual([expect.stringMatching(/Already paid: +-Sh20,000\n.*TOTAL DUE: +Sh40,000/)])
})

test('a bill without a profile says so, and the detail stays', async () => {
  await openWindow('kitchen')
  await press('Print Bill')
  expect(await answerAlert()).toMatchObject({ title: 'Bill Printer Not Configured' })
  await expectEvents({ status: 'failed' })
  screen.getByText('Ticket Details')
})

test('a kitchen ticket has its department, options and note, offline too; a repeat is not called sent', async () => {
  await openWindow('kitchen')
  await persistTicketActionPolicyCache({ ...DEFAULT_TICKET_ACTION_POLICY, locationId: shop.locationId })
  act(goOffline)
  await press('Print Ticket')
  expect(await answerAlert()).toEqual({ title: 'Success', message: 'Department tickets sent to printer.' })
  for (const text of [/grill/i, /2 x Pilau \(Large\)/, /Egg/, /No chilli/])
    expect(printer.jobs).toEqual([expect.stringMatching(text)])

  await openCard('Window')
  await press('Print Ticket')
  expect(await answerAlert()).toMatchObject({ title: 'Nothing Printed' })
})

test('what phones without a printer order is new on the paper of the till once, and a copy after that', async () => {
  await assignPrinter(printer.record, 'kitchen')
  const id = await shop.addTicket('Window')
  const print = async () => {
    const [ticket] = await ticketService.fetchTicketsByStatusCacheFirst(shop.userId, 'active')
    await printForKitchen(ticket!, { eventId: randomUUID(), billPrintCount: 0 } as TicketActionAuthorization)
    return printer.jobs.splice(0).map((job) => [job.includes('second copy'), /\d x Pilau/.exec(job)?.[0]])
  }
  expect(await print()).toEqual([[false, '2 x Pilau']])
  await shop.addLine(id, { quantity: 1 })
  expect(await print()).toEqual([
    [false, '1 x Pilau'],
    [true, '2 x Pilau'],
  ])
})

test('guests who pay apart: what the kitchen has made for the table is a copy after each payment', async () => {
  await assignPrinter(printer.record, 'kitchen')
  const ticketId = await shop.addTicket('Window')
  const { cart } = await renderScreen(<TicketsScreen />)
  const printPaid = async (paidId: string) => {
    await act(() => cart.getState().recallOrder(paidId))
    const { items: cartItems } = cart.getState()
    await printKitchenTicket({ ticketId: paidId, cartItems } as HandedOverPayment)
    return printer.jobs.splice(0).map((job) => [job.includes('second copy'), /\d x Pilau/.exec(job)?.[0]])
  }
  expect(await printPaid(ticketId)).toEqual([[false, '2 x Pilau']])
  const [line] = (await shop.read('saved_order_items')) as { id: string }[]
  const newTicketId = randomUUID()
  await ticketService.splitTicket({ ticketId, newTicketId, moves: [{ id: line!.id, quantity: 1 }] })
  expect(await printPaid(newTicketId)).toEqual([[true, '1 x Pilau']])
})

test('a kitchen ticket whose printer is off comes by itself when it is on again', async () => {
  await openWindow('kitchen')
  await printer.switchOff()
  await press('Print Ticket')
  const alert = await answerAlert().finally(printer.switchOn)
  expect(alert).toEqual({
    title: 'Not Printed Yet',
    message: 'Counter cannot be reached. The ticket prints by itself as soon as the printer is ready.',
  })
  await expectEvents({ action: 'ticket_print', status: 'failed' })
  await waitFor(() => expect(printer.jobs).toEqual([expect.stringContaining('2 x Pilau')]))
})

test.each([
  { billed: [0, 0], title: 'Print Complete', message: 'Selected bill(s) have been sent to the printer.' },
  { billed: [0, 1], title: 'Print Incomplete', message: 'Printed: Window\nNot printed: Door' },
  { billed: [1, 1], title: 'Nothing Printed', message: 'Not printed: Door, Window' },
])('a batch of bills with reprints $billed ends with "$title"', async ({ billed, ...closing }) => {
  await assignPrinter(printer.record, 'receipts')
  const policy = { p_require_bill_reprint_override: true, p_require_ticket_print_override: false }
  await shop.client.rpc('ensure_owner_team_member', { owner_user_id: shop.userId, requested_pin: '4444' })
  await shop.client
    .rpc('update_location_ticket_action_policy', {
      ...policy,
      p_require_add_items_override: true,
      p_location_id: shop.locationId,
      p_pin: '4444',
    })
    .throwOnError()
  await shop.addTicket('Window', { bill_print_count: billed[0] })
  await shop.addTicket('Door', { bill_print_count: billed[1] })
  await renderScreen(<TicketsScreen />)
  await expectCards('Door', 'Window')
  const tickets = await ticketService.fetchTicketsByStatusCacheFirst(shop.userId, 'active')
  act(() => void useTicketStore.getState().setPrintOptionsVisible(true, tickets))

  await press('Print Bill')
  for (const _ of billed.filter(Boolean))
    expect(await answerAlert()).toMatchObject({ title: 'Override Required' })
  expect(await answerAlert()).toEqual(closing)
  expect(printer.jobs).toHaveLength(billed.filter((count) => count === 0).length)
})
