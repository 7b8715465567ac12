/*
 * Runs printReceivedRounds against a ticket shop set up for tests and checks that lines which
 * merely change ticket, or whose ticket gets paid, are not handed out for printing again, while
 * newly ordered ones are. The looks in a test build on each other: the first sets the baseline,
 * the next takes in the tickets just opened, and after the move under test a look should yield
 * just the new quantities. Changes reported for the kitchen gather in told, which must be empty
 * again when a test ends.
 */
import { changeElsewhere, setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import { goOffline, goOnline } from '@test/owner-session'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { ticketService } from '@/services/domain/ticket-service'
import { buildTicketItemPayloads } from '@/services/domain/ticket-service/records'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'
import { resetAccountStores } from '@/store/account-stores'
import { addedUnits, useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import type { Json } from '@/types/database'
import type { TicketLineInput, TicketWithItems } from '@/types/ticket'

import { printReceivedRounds } from '.'

const { shop, aLine, openTicket, list } = setUpTicketShop()

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()

/** What has only moved, or is paid, is no change for the kitchen. */
let told: string[] = []
// The void keeps the assigned array from becoming the hook's return value, where Jest expects
// nothing or a promise.
beforeEach(() => void (told = []))
// A test that expects a report has to take it out of told itself, as the one on closed tickets
// does with splice.
afterEach(() => expect(told).toEqual([]))

/**
 * Stands in for the printer by keeping one "name: quantity" string per line. Passing tickets
 * replays a list read earlier, so a test can change the backend between the reading and the look.
 */
async function look(tickets?: TicketWithItems[]): Promise<string[]> {
  const printed: string[] = []
  await printReceivedRounds(
    tickets ?? (await list()),
    shop.locationId,
    () => true,
    async ({ ticket, lines }, alsoWrite) => {
      for (const line of lines) printed.push(`${ticket.ticket_name}: ${line.quantity}`)
      // The round's own writes are done before true is returned, so a later look finds them on the
      // device even after the stores were reset.
      await writeTransaction(alsoWrite)
      return true
    },
    (changes) =>
      told.push(
        ...changes.map(
          ({ ticket, now, quantity }) => `${ticket.ticket_name}: ${now ? 'noted' : 'less'} ${quantity}`,
        ),
      ),
  )
  return printed
}

test('what was merged while the register was off is no new work; what was ordered and paid is', async () => {
  // The first look at a location takes what it finds as already there. It must come before the
  // tickets are opened, or their lines would not be printed below.
  await look()
  const [hall, bar, dock] = ['Hall', 'Bar', 'Dock'].map((ticketName) => ({
    ticketName,
    items: [aLine({ id: randomUUID() })],
  }))
  const [{ id: targetId }, { id: sourceId }, paid] = [
    await openTicket(hall),
    await openTicket(bar),
    await openTicket(dock),
  ]
  expect((await look()).sort()).toEqual(['Bar: 2', 'Dock: 2', 'Hall: 2'])

  resetAccountStores()
  await ticketService.mergeTickets({ targetId, sourceId, voidedBy: null })
  await ticketService.updateTicketOnline({
    ...paid,
    items: [...paid.items, aLine({ quantity: 3, note: 'cold' })],
  })
  await supabase.from('saved_orders').update({ status: 'completed' }).eq('id', paid.id).throwOnError()
  // Bar's 2 have moved to Hall and Dock's first 2 were printed before, which leaves the 3 cold
  // ones. They are found although Dock is already completed.
  expect(await look()).toEqual(['Dock: 3'])
  expect(await look()).toEqual([])
  // With the memory of the stores gone, the answer has to come from what the device has kept.
  resetAccountStores()
  expect(await look()).toEqual([])
})

test('what is split off and merged here without a network is no new work', async () => {
  await look()
  const items = [aLine({ id: randomUUID() })]
  const [{ id: ticketId }, { id: targetId }] = [
    await openTicket({ ticketName: 'Hall', items }),
    await openTicket({ ticketName: 'Bar' }),
  ]
  expect((await look()).sort()).toEqual(['Bar: 2', 'Hall: 2'])

  goOffline()
  const sourceId = randomUUID()
  // One of Hall's 2 goes to the new ticket, and the merge below takes that one on to Bar. Neither
  // step changes the total, so both looks stay empty.
  await ticketService.splitTicket({
    ticketId,
    newTicketId: sourceId,
    moves: [{ id: items[0]!.id!, quantity: 1 }],
    newTicketName: 'Hall b',
    createdBy: null,
  })
  expect(await look()).toEqual([])
  await ticketService.mergeTickets({ targetId, sourceId, voidedBy: null })
  expect(await look()).toEqual([])
})

test('what is split off and merged while the tickets are read is no new work', async () => {
  await look()
  const items = [aLine({ id: randomUUID(), quantity: 3 })]
  const [{ id: targetId }, { id: ticketId }, { id: sourceId }] = [
    await openTicket({ ticketName: 'Hall' }),
    await openTicket({ ticketName: 'Bar', items }),
    await openTicket({ ticketName: 'Dock' }),
  ]
  expect((await look()).sort()).toEqual(['Bar: 3', 'Dock: 2', 'Hall: 2'])

  const send = globalThis.fetch
  // Holds back the answer to the look's first request until the merge and the split are done, so
  // the look works with tickets as they were before. The replacement serves one call; the requests
  // of the merge and the split go through as usual.
  jest.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    const answer = await send(...request)
    await ticketService.mergeTickets({ targetId, sourceId, voidedBy: null })
    await ticketService.splitTicket({
      ticketId,
      newTicketId: randomUUID(),
      moves: [{ id: items[0]!.id!, quantity: 1 }],
      newTicketName: 'Bar b',
      createdBy: null,
    })
    return answer
  })
  expect(await look()).toEqual([])
  // This look reads the tickets after the move, so the new ids and places must not pass for
  // arrivals either.
  expect(await look()).toEqual([])
})

test('what was added here to a ticket that was merged meanwhile is no arrival', async () => {
  await look()
  const [first, more] = [
    { ...aLine(), id: randomUUID() },
    { ...aLine({ note: 'cold' }), id: randomUUID() },
  ]
  const hall = await openTicket({ ticketName: 'Hall', items: [first] })
  const { id: targetId } = await openTicket({ ticketName: 'Bar' })
  expect((await look()).sort()).toEqual(['Bar: 2', 'Hall: 2'])

  await ticketService.mergeTickets({ targetId, sourceId: hall.id, voidedBy: null })
  const items = [{ ...first, quantity: 3 }, more]
  const { addLocalTicketId } = useLocalTicketPrintGuardStore.getState()
  // The guard has to know the units before the save, so that a look finding them takes them for
  // this register's own: one more of the first line, going from 2 to 3, and the new cold line.
  addLocalTicketId(hall.id, addedUnits(items, [first]))
  await ticketService.updateTicketOnline({
    ...hall,
    items,
    loaded: { fields: {}, items: [first] },
  })
  expect(await look()).toEqual([])
})

test('a ticket that is paid right after the open ones were read is asked for once, and not at all when it is from here', async () => {
  await look()
  const items = [{ ...aLine(), id: randomUUID() }]
  const [own, other] = [
    await openTicket({ ticketName: 'Hall', items }),
    await openTicket({ ticketName: 'Bar' }),
  ]
  useLocalTicketPrintGuardStore.getState().addLocalTicketId(own.id, addedUnits(items))
  const tickets = await list()
  // Both tickets are completed after the list was read, so the look below gets them as open
  // although the backend has them as paid.
  for (const { id } of [own, other]) await changeElsewhere(id, { status: 'completed' })
  // Hall's units are in the guard and stay out; Bar's 2 come from elsewhere and are printed now,
  // not a second time by the next look.
  expect(await look(tickets)).toEqual(['Bar: 2'])
  expect(await look()).toEqual([])
})

/** As a register tells the backend of it that had loaded so many of the lines. */
function tell(id: string, items: TicketLineInput[], loaded: number) {
  // The first so many payloads count as loaded. With two items and loaded at 1, the second is new
  // to the backend; at 2, neither is.
  const p_items = buildTicketItemPayloads(id, items, shop.locationId) as unknown as Json[]
  const lines = { p_items, p_loaded: p_items.slice(0, loaded) }
  return {
    saved: () =>
      supabase.rpc('save_ticket_with_items', { p_ticket: { id }, ...lines, p_is_late: true }).throwOnError(),
    paid: (p_payment_id = randomUUID()) => {
      const p_ticket = { id, status: 'completed', completed_at: new Date().toISOString() }
      return supabase.rpc('close_ticket', { p_ticket, ...lines, p_payment_id }).throwOnError()
    },
  }
}

const closings: [string, (id: string, other: string, line: TicketLineInput) => PromiseLike<unknown>][] = [
  ['merged', (sourceId, targetId) => ticketService.mergeTickets({ targetId, sourceId, voidedBy: null })],
  ['voided', (id) => changeElsewhere(id, { status: 'voided' })],
  ['paid', (id, _, line) => tell(id, [line], 1).paid()],
]
const roads = ['charged', 'sent and charged', 'sent, seen and charged']

// Crosses the three ways of closing with the three roads, which gives nine cases.
test.each(closings.flatMap(([how, close]) => roads.map((road) => ({ how, close, road }))))(
  'what is added without a network to a ticket that had been $how is cooked once: $road',
  async ({ how, close, road }) => {
    await look()
    const line = { ...aLine(), id: randomUUID() }
    const hall = await openTicket({ ticketName: 'Hall', items: [line], createdAt: hoursAgo(2) })
    const bar = await openTicket({ ticketName: 'Bar' })
    expect((await look()).sort()).toEqual(['Bar: 2', 'Hall: 2'])
    await close(hall.id, bar.id, line)
    expect(await look()).toEqual([])
    // Voiding takes the 2 off, so it is reported; merging and paying are not. The splice also
    // empties told for the check after the test.
    expect(told.splice(0)).toEqual(how === 'voided' ? ['Hall: less 2'] : [])

    // The quantity 5 occurs nowhere else here, so the new line is recognised whichever ticket name
    // it is printed under.
    const items = [line, { ...aLine({ note: 'cold', quantity: 5 }), id: randomUUID() }]
    if (road !== 'charged') await tell(hall.id, items, 1).saved()
    const seen = road.includes('seen') ? await look() : []
    // Once the late save has gone through, both lines count as loaded; when charged directly, just
    // the first does.
    await tell(hall.id, items, road === 'charged' ? 1 : 2).paid()
    // Both looks are taken together because the road decides which of them finds the line. One
    // entry in total means it was cooked once.
    expect([...seen, ...(await look())]).toEqual([expect.stringMatching(/: 5$/)])
    expect(await look()).toEqual([])
    const tickets = await list()
    resetAccountStores()
    expect(await look(tickets)).toEqual([])
  },
)

test('what was charged here is not taken for an arrival when the backend hears of it late', async () => {
  await look()
  const line = { ...aLine(), id: randomUUID() }
  const { id: ticketId } = await openTicket({ items: [line], createdAt: hoursAgo(2) })
  expect(await look()).toEqual(['Table 4: 2'])

  goOffline()
  const more = { ...aLine({ note: 'cold' }), id: randomUUID() }
  const clientTxnId = randomUUID()
  const cartItems = [line, more].map((sold) => ({ ...sold, ticketId }))
  const sale = { amount: 4000, reference: 'CASH-1', cartItems, clientTxnId, isMoneyTaken: true }
  await storeCashPaymentInfo(sale)
  // The sale is still known to this device alone, and its added line must not print as received.
  expect(await look()).toEqual([])
  await goOnline()
  // Uses the transaction id of the stored sale as payment id, which ties the late closing to the
  // sale made here.
  await tell(ticketId, [line, more], 1).paid(clientTxnId)
  expect(await look()).toEqual([])
})
