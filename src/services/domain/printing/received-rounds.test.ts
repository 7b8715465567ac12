import { changeElsewhere, loseNextAnswer, setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import { holdAnswers } from '@test/late-answers'
import { goOffline, goOnline } from '@test/owner-session'
import { until } from '@test/until'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { ticketService } from '@/services/domain/ticket-service'
import { buildTicketItemPayloads } from '@/services/domain/ticket-service/records'
import { clearAllOfflineDatabaseData } from '@/services/platform/database/wipe'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'
import type { Json } from '@/types/database'
import type { TicketLineInput, TicketSaveInput } from '@/types/ticket'

import { noteOwnRound, writeOwnRound } from './own-rounds'
import {
  forgetReceivedRounds,
  keepLookingForRounds,
  type NotedRound,
  printReceivedRounds,
  type RoundsPrinter,
} from './received-rounds'

const { shop, aLine: aDish, anInput, openTicket } = setUpTicketShop()
const aLine = (over: Partial<TicketLineInput> = {}) => ({ ...aDish(over), id: randomUUID() })

let told: string[]

const printerThat = (note: (printed: string) => void): RoundsPrinter => ({
  isWanted: () => true,
  async print({ ticket, lines }, alsoWrite) {
    for (const { quantity } of lines) note(`${ticket.ticket_name}: ${quantity}`)
    await writeTransaction(alsoWrite)
  },
  tell: (changes) =>
    told.push(...changes.map(({ line, isLess, quantity }) => (isLess ? `${quantity} less` : `${line.note}`))),
})

/** What is printed now, and told. */
async function look(locationId = shop.locationId, fromFeed?: NotedRound[]): Promise<string[]> {
  const printed: string[] = []
  told = []
  await printReceivedRounds(
    locationId,
    printerThat((one) => printed.push(one)),
    fromFeed,
  )
  return printed
}

const save = (ticket: TicketSaveInput, items: TicketLineInput[], more: Partial<TicketSaveInput> = {}) =>
  ticketService.updateTicketOnline({
    ...ticket,
    items,
    loaded: { fields: {}, items: ticket.items },
    changeId: randomUUID(),
    ...more,
  })

test('what was there is left alone; what is added is printed once, and what is changed is told', async () => {
  const hall = await openTicket({ ticketName: 'Hall', items: [aLine(), aLine({ note: 'cold' })] })
  expect(await look()).toEqual([])
  await openTicket({ ticketName: 'Bar' })
  const [one, other] = hall.items
  const items = [
    { ...one!, quantity: 3 },
    { ...other!, quantity: 1, note: 'hot' },
  ]
  await save(hall, items)
  expect(await look()).toEqual(['Bar: 2', 'Hall: 1'])
  expect(told).toEqual(['1 less', 'hot'])
  expect(await look()).toEqual([])

  await forgetReceivedRounds()
  await openTicket()
  expect(await look()).toEqual([])
})

test('what is heard of is printed without a question, and what is missing between is read', async () => {
  await look()
  const order = async (quantity: number) => {
    const { id } = await openTicket({ ticketName: 'Bar', items: [aLine({ quantity })] })
    const rounds = supabase.from('ticket_rounds').select<string, NotedRound>('*').eq('ticket_id', id)
    return (await rounds.single().throwOnError()).data
  }
  const [one, two, three, four] = [await order(1), await order(2), await order(3), await order(4)]
  const asked = jest.spyOn(globalThis, 'fetch')
  expect(await look(shop.locationId, [one, two])).toEqual(['Bar: 1', 'Bar: 2'])
  expect(await look(shop.locationId, [two])).toEqual([])
  expect(asked).not.toHaveBeenCalled()
  expect(await look(shop.locationId, [four])).toEqual(['Bar: 3', 'Bar: 4'])
  expect(await look(shop.locationId, [three, four])).toEqual([])
  // Too long for the feed
  const { lines: _, ...cut } = await order(5)
  expect(await look(shop.locationId, [cut as NotedRound])).toEqual(['Bar: 5'])
})

test('a look that is answered late holds up no other, and prints nothing twice', async () => {
  await look()
  await openTicket({ ticketName: 'Bar' })
  const { whenAsked, release } = holdAnswers('ticket_rounds')
  const late = look()
  await whenAsked()
  jest.restoreAllMocks()
  await openTicket({ ticketName: 'Hall' })
  expect(await look()).toEqual(['Bar: 2', 'Hall: 2'])
  release()
  expect(await late).toEqual([])
})

test('what another register sends late after an outage is printed before the feed is back', async () => {
  await look()
  const printed: string[] = []
  const stop = keepLookingForRounds(
    shop.locationId,
    printerThat((one) => printed.push(one)),
  )
  for (const ticketName of ['Bar', 'Hall']) {
    await openTicket({ ticketName })
    await until(async () => printed.includes(`${ticketName}: 2`))
  }
  stop()
  expect(printed).toEqual(['Bar: 2', 'Hall: 2'])
})

test('a dish that was taken off and tapped anew is neither printed nor told', async () => {
  const hall = await openTicket({ ticketName: 'Hall', items: [aLine(), aLine({ note: 'cold' })] })
  await look()
  await save(hall, [aLine({ quantity: 3 }), hall.items[1]!])
  expect(await look()).toEqual(['Hall: 1'])
  expect(told).toEqual([])
})

test('what came while nobody was signed in, or another location was open, is printed afterwards', async () => {
  await look()
  await look(randomUUID())
  await clearAllOfflineDatabaseData()
  await openTicket({ ticketName: 'Hall' })
  expect(await look()).toEqual(['Hall: 2'])
})

test('what has only moved is no new work; what was ordered before that is', async () => {
  await look()
  const items = [aLine({ quantity: 3 })]
  const [hall, bar] = [
    await openTicket({ ticketName: 'Hall', items }),
    await openTicket({ ticketName: 'Bar' }),
  ]
  expect(await look()).toEqual(['Hall: 3', 'Bar: 2'])
  await openTicket({ ticketName: 'Dock' }).then(({ id: sourceId }) =>
    ticketService.mergeTickets({ targetId: bar.id, sourceId, voidedBy: null }),
  )
  const split = { ticketId: hall.id, newTicketId: randomUUID(), newTicketName: 'Hall b', createdBy: null }
  await ticketService.splitTicket({ ...split, moves: [{ id: items[0]!.id, quantity: 1 }] })
  await ticketService.mergeTickets({ targetId: bar.id, sourceId: hall.id, voidedBy: null })
  expect(await look()).toEqual(['Dock: 2'])
  expect(told).toEqual([])
})

test('what this register has ordered is not printed as an arrival, unless it was killed before its slips were stored', async () => {
  await look()
  const [changeId, killed] = [randomUUID(), randomUUID()]
  noteOwnRound(changeId)
  const hall = await openTicket({ ticketName: 'Hall', changeId, items: [aLine()] })
  await save(hall, [...hall.items, aLine({ quantity: 5 })])
  expect(await look()).toEqual(['Hall: 5'])

  await writeTransaction(writeOwnRound(killed))
  await openTicket({ changeId: killed })
  await openTicket({ ticketName: 'Bar', changeId: randomUUID() })
  expect(await look()).toEqual(['Bar: 2'])
})

test('a save whose answer was lost is one round', async () => {
  await look()
  const ticket = anInput({ changeId: randomUUID() })
  loseNextAnswer()
  await ticketService.storeTicket(ticket)
  await goOnline()
  expect(await look()).toEqual(['Table 4: 2'])
  expect(await look()).toEqual([])
})

const payOf = (id: string, items: TicketLineInput[], loaded: number, p_payment_id = randomUUID()) => {
  const p_items = buildTicketItemPayloads(id, items, shop.locationId) as unknown as Json[]
  const lines = { p_items, p_loaded: p_items.slice(0, loaded) }
  const p_ticket = { id, status: 'completed', completed_at: new Date().toISOString() }
  return supabase.rpc('close_ticket', { p_ticket, ...lines, p_payment_id }).throwOnError()
}

test.each([
  {
    how: 'merged',
    close: async (sourceId: string) => {
      const { id: targetId } = await openTicket({ ticketName: 'Bar' })
      await look()
      await ticketService.mergeTickets({ targetId, sourceId, voidedBy: null })
    },
  },
  { how: 'voided', close: (id: string) => changeElsewhere(id, { status: 'voided' }) },
  { how: 'paid', close: (id: string, line: TicketLineInput) => payOf(id, [line], 1) },
])(
  'what is added without a network to a ticket that had been $how, and charged, is cooked once',
  async ({ close }) => {
    await look()
    const line = aLine()
    const { id } = await openTicket({ items: [line] })
    expect(await look()).toEqual(['Table 4: 2'])
    await close(id, line)
    await payOf(id, [line, aLine({ note: 'cold', quantity: 5 })], 1)
    expect(await look()).toEqual([expect.stringMatching(/: 5$/)])
    expect(await look()).toEqual([])
  },
)

test('what is voided is told, and not cooked when nobody has seen it', async () => {
  await look()
  const hall = await openTicket({ ticketName: 'Hall' })
  expect(await look()).toEqual(['Hall: 2'])
  const bar = await openTicket({ ticketName: 'Bar', items: [aLine({ quantity: 3 })] })
  for (const { id } of [hall, bar])
    await ticketService.updateTicketStatus(id, 'voided', { voidReasonCode: 'other' })
  expect(await look()).toEqual([])
  expect(told).toEqual(['2 less'])
})

test('what was charged here is not taken for an arrival when the backend hears of it late', async () => {
  await look()
  const line = aLine()
  const { id: ticketId } = await openTicket({ items: [line] })
  await look()
  goOffline()
  const clientTxnId = randomUUID()
  const cartItems = [line, aLine({ note: 'cold' })].map((sold) => ({ ...sold, ticketId }))
  const sale = { amount: 4000, reference: 'CASH-1', cartItems, clientTxnId, isMoneyTaken: true }
  await storeCashPaymentInfo(sale)
  await goOnline()
  await payOf(ticketId, cartItems, 1, clientTxnId)
  expect(await look()).toEqual([])
})
