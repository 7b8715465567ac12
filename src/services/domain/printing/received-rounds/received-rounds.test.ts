/*
 * Feeds printReceivedRounds hand-made lists of open tickets and checks what it prints as new work
 * and what it reports as changed or taken off. Successive calls of read play the looks of one
 * register: the first at a location sets the baseline, and later ones are compared with what is
 * known by then. That knowledge lives partly in memory and partly in the device's database, so
 * restart drops the first to show that the second is enough. Units added on this register enter
 * through the print guard, and through writeOwnUnits where they must outlast a restart.
 */
import { randomUUID } from 'node:crypto'

import { until } from '@test/until'
import { buildTicketPayload, toTicketLine } from '@/services/domain/ticket-service/records'
import { heedBackendTime } from '@/services/platform/backend-clock'
import { clearAllOfflineDatabaseData } from '@/services/platform/database/wipe'
import { writeTransaction } from '@/services/platform/database/transaction'
import { resetAccountStores } from '@/store/account-stores'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import type { TicketLine, TicketWithItems } from '@/types/ticket'

import { forgetReceivedRounds, printReceivedRounds, writeOwnUnits } from '.'

/**
 * The dish is named after the line's id unless what is given; two lines with the same what are the
 * same dish under different ids. The cast leaves out fields these tests do not need.
 */
const aLine = (id: string, quantity: number, what = id): TicketLine =>
  ({ id, item_id: what, item_name: what, variation_id: null, note: null, modifiers: [], quantity }) as never

const aTicket = (id: string, ...items: TicketLine[]): TicketWithItems => ({ id, items }) as never

let location: string
let printed: string[]
let told: string[]

/** The open tickets as they are read next. */
async function read(...tickets: TicketWithItems[]) {
  // Emptied at the start, so printed and told hold the outcome of the latest look alone.
  printed = []
  told = []
  const written: Promise<unknown>[] = []
  await printReceivedRounds(
    tickets,
    location,
    () => true,
    async ({ ticket, lines }, alsoWrite) => {
      for (const line of lines) printed.push(`${ticket.id}: ${line.quantity} ${line.item_id}`)
      // The write is gathered rather than awaited in the callback, and read waits for it before
      // returning. A restart straight after a read therefore finds it done.
      written.push(writeTransaction(alsoWrite))
      return true
    },
    (changes) => {
      for (const { before, now, quantity } of changes)
        told.push(now ? `${quantity}: ${now.note}` : `${quantity} ${before.line?.item_name} less`)
    },
  )
  await Promise.all(written)
  return printed
}

beforeEach(() => {
  // A new location has no start yet, so the first look of a test is a first look there.
  location = randomUUID()
  return forgetReceivedRounds()
})

/** The app's memory is gone, the device's file is not. */
function restart() {
  resetAccountStores()
  // The guard's units are emptied by hand as well, so that what was added here can be recognised
  // after a restart just from what was written to the device.
  useLocalTicketPrintGuardStore.setState({ localTicketMap: {}, localUnits: {} })
}

test('what was there is left alone; what is added is printed once, also after a restart', async () => {
  expect(await read(aTicket('A', aLine('a1', 2)))).toEqual([])
  // Ticket A goes from 2 to 3, so 1 is printed; B is new as a whole.
  expect(await read(aTicket('A', aLine('a1', 3)), aTicket('B', aLine('b1', 1)))).toEqual([
    'A: 1 a1',
    'B: 1 b1',
  ])
  restart()
  const later = [
    aTicket('A', aLine('a1', 3), aLine('a2', 1)),
    aTicket('B', aLine('b1', 1)),
    aTicket('C', aLine('c1', 1)),
  ]
  expect(await read(...later)).toEqual(['A: 1 a2', 'C: 1 c1'])
  expect(await read(...later)).toEqual([])

  // With everything forgotten, the next look is a first one again and D counts as already there.
  await forgetReceivedRounds()
  expect(await read(aTicket('D', aLine('d1', 1)))).toEqual([])
})

test.each([
  {
    why: 'nobody was signed in',
    async leave() {
      resetAccountStores()
      await clearAllOfflineDatabaseData()
    },
  },
  {
    why: 'somebody looked at another location',
    async leave() {
      const here = location
      location = randomUUID()
      // The first look at the other location prints nothing, and it must not disturb what is known
      // of the first location.
      expect(await read(aTicket('C', aLine('c1', 1)))).toEqual([])
      location = here
    },
  },
  {
    why: 'somebody signed in again, at another location first',
    async leave() {
      const here = location
      resetAccountStores()
      await clearAllOfflineDatabaseData()
      location = randomUUID()
      await read()
      location = here
    },
  },
])('what came while $why is printed afterwards, once', async ({ leave }) => {
  await read(aTicket('A', aLine('a1', 2)))
  await leave()
  const now = [aTicket('A', aLine('a1', 2), aLine('a2', 1)), aTicket('B', aLine('b1', 1))]
  // The 2 of a1 were known before leaving; a2 and B came in between and are printed on return.
  expect(await read(...now)).toEqual(['A: 1 a2', 'B: 1 b1'])
  restart()
  expect(await read(...now)).toEqual([])
})

test('a round that waits for the name of its department does not bring back the next one', async () => {
  await read(aTicket('A', aLine('a1', 1)))
  // The promise sets tellName at once, so the test can decide when the first round goes on.
  let tellName = () => {}
  const name = new Promise<void>((resolve) => (tellName = resolve))
  const written: number[] = []
  const add = (quantity: number, isReady?: Promise<void>) =>
    printReceivedRounds(
      [aTicket('A', aLine('a1', quantity))],
      location,
      () => true,
      async (_, alsoWrite) => {
        await isReady
        await writeTransaction(alsoWrite)
        written.push(quantity)
        return true
      },
    )
  // This returns although its round still waits for the name, so the look for 3 can overtake it.
  await add(2, name)
  await add(3)
  // Whatever does not wait for it is written by then.
  await writeTransaction(async () => undefined)
  // The older round, with quantity 2, gets to write after the newer one with 3. If that put 2
  // back, the look after the restart would print 1 again.
  tellName()
  await until(async () => written.length === 2)
  restart()
  expect(await read(aTicket('A', aLine('a1', 3)))).toEqual([])
})

test('a ticket of now is no older than the first look, whichever of two clocks is hours off', async () => {
  const firstLooks: number[] = []
  const tickets: string[] = []
  // Catches the start time handed over with the new ticket. push returns the new length, which is
  // above 0, so the answer is true.
  const isWanted = (_: unknown, startedAt: number) => firstLooks.push(startedAt) > 0
  for (const hoursFast of [3, -3, 0]) {
    location = randomUUID()
    // Pretends the backend's clock is hoursFast hours behind the device's, so a device 3 hours
    // fast hears a time 3 hours earlier than its own.
    heedBackendTime(new Date(Date.now() - hoursFast * 3_600_000).toUTCString(), Date.now(), Date.now())
    tickets.push(buildTicketPayload({ id: location, userId: '', items: [], totalAmount: 0 }).created_at)
    await read()
    await printReceivedRounds([aTicket(location, aLine(location, 1))], location, isWanted, async () => true)
  }
  const [fast, slow, right] = firstLooks
  // Rounding to hours swallows the seconds in between. The "|| 0" turns a -0 from rounding into 0,
  // which toEqual tells apart.
  const between = (one: number, other: number) => Math.round((one - other) / 3_600_000) || 0
  // Start times follow the backend: 3 hours earlier than the last one for the fast device, 3 hours
  // later for the slow one.
  expect([between(fast!, right!), between(slow!, right!)]).toEqual([-3, 3])
  expect(tickets.map((time, index) => between(Date.parse(time), firstLooks[index]!))).toEqual([0, 0, 0])
})

test('what is changed and taken back is told each time, and by its name after a restart', async () => {
  const line = aLine('a1', 2)
  await read(aTicket('A', line))
  await read(aTicket('A', aLine('a1', 3)))
  await read(aTicket('A', line))
  expect(told).toEqual(['1 a1 less'])
  await read(aTicket('A', { ...line, note: 'NO PEANUTS' }))
  expect(told).toEqual(['2: NO PEANUTS'])
  await read(aTicket('A', line))
  expect(told).toEqual(['2: null'])

  const added = aLine('a2', 1, 'chips')
  useLocalTicketPrintGuardStore.getState().addLocalTicketId('A', { a2: 1 })
  // No look has seen a2 yet. Its name can reach the last report just through this write, because
  // the restart clears the memory.
  await writeTransaction(writeOwnUnits({ id: 'A', locationId: location, items: [line, added] }))
  restart()
  await read(aTicket('A'))
  expect(told).toEqual(['2 a1 less', '1 chips less'])
})

test('what is taken off is told as soon as it is known that it has not moved to a closed ticket', async () => {
  const other = aTicket('B', aLine('b1', 1))
  await read(aTicket('A', aLine('a1', 3), aLine('a2', 1)), other)
  // The other one cannot be read.
  for (const _ of [1, 2]) await read(aTicket('A', aLine('a1', 2)))
  // While B is missing from the list, the one a1 and the a2 may have moved there, so nothing is
  // reported yet.
  expect(told).toEqual([])
  restart()
  await read(aTicket('A', aLine('a1', 2)), other)
  // B is back without them, so they are really gone. The open question has outlasted the restart,
  // and the next look does not repeat the answer.
  expect(told).toEqual(['1 a1 less', '1 a2 less'])
  await read(aTicket('A', aLine('a1', 2)), other)
  expect(told).toEqual([])
})

test('what was ordered before its ticket moved here was cooked there; what is added here is new work', async () => {
  await read()
  const there = toTicketLine({ id: 'a1', item_id: 'a1', quantity: 2, location_id: randomUUID() })
  expect(await read(aTicket('A', there))).toEqual([])
  const here = toTicketLine({ id: 'a2', item_id: 'a2', quantity: 1, location_id: location })
  // The 2 ordered at the other location stay out; the one added on top and the line ordered here
  // are printed.
  expect(await read(aTicket('A', { ...there, quantity: 3 }, here))).toEqual(['A: 1 a1', 'A: 1 a2'])
})

test('one taken off and ordered again is new work', async () => {
  await read(aTicket('A', aLine('a1', 3)))
  await read(aTicket('A', aLine('a1', 2)))
  // The look at 2 has to lower the known quantity; measured against the earlier 3, the new one
  // would go unnoticed.
  expect(await read(aTicket('A', aLine('a1', 3)))).toEqual(['A: 1 a1'])
})

// The first case keeps the line id a1 on another ticket, the second links the part by origin_id so
// that 2 + 1 covers the known 3, and the third has neither link, so the same dish in the same
// quantity is new.
test.each([
  {
    why: 'a closed ticket that goes on as a new one',
    now: [aTicket('B', aLine('a1', 3), aLine('a2', 1))],
    printed: ['B: 1 a2'],
  },
  {
    why: 'a part that was split off',
    now: [aTicket('A', aLine('a1', 2)), aTicket('B', { ...aLine('b1', 1, 'a1'), origin_id: 'a1' })],
    printed: [],
  },
  {
    why: 'another table that orders the same as the one that pays',
    now: [aTicket('C', aLine('c1', 3, 'a1'))],
    printed: ['C: 3 a1'],
  },
])('food that has moved is not cooked again, new food is: $why', async ({ now, printed: expected }) => {
  await read(aTicket('A', aLine('a1', 3)))
  expect(await read(...now)).toEqual(expected)
})

test('what was added here is not printed as an arrival; what others added to the same ticket is', async () => {
  await read(aTicket('A', aLine('a1', 2)))
  useLocalTicketPrintGuardStore.getState().addLocalTicketId('A', { a1: 1 })
  expect(await read(aTicket('A', aLine('a1', 3)))).toEqual([])
  // The guard's one unit was used up by the look before, so the step from 3 to 4 belongs to
  // others.
  expect(await read(aTicket('A', aLine('a1', 4), aLine('a2', 1)))).toEqual(['A: 1 a1', 'A: 1 a2'])
})

test('what was printed here before the register was killed is not printed again, what others added is', async () => {
  await read(aTicket('A', aLine('a1', 2)))
  const save = { id: 'A', locationId: location, items: [aLine('a1', 3), aLine('a2', 1)] }
  useLocalTicketPrintGuardStore.getState().addLocalTicketId('A', { a1: 1, a2: 1 })
  await writeTransaction(writeOwnUnits(save))
  restart()
  // The written units make a1 known as 3 and a2 as 1, so of the 5 just 2 are new.
  expect(await read(aTicket('A', aLine('a1', 5), aLine('a2', 1)))).toEqual(['A: 2 a1'])
})

test('what others change of a dish that was just printed here is told, though no look saw it as it was', async () => {
  await read(aTicket('B', aLine('b1', 1)))
  const items = [aLine('a1', 2), aLine('a2', 3), aLine('a3', 2)]
  useLocalTicketPrintGuardStore.getState().addLocalTicketId('A', { a1: 2, a2: 3, a3: 2 })
  await writeTransaction(writeOwnUnits({ id: 'A', locationId: location, items }))
  // As read before it was saved
  await read(aTicket('B', aLine('b1', 1)))
  expect(told).toEqual([])
  const noted = { ...aLine('a1', 2), note: 'NO PEANUTS' }
  const splitOff = { ...aLine('c1', 1, 'a3'), origin_id: 'a3' }
  const changed = [
    aTicket('A', noted, aLine('a2', 2), aLine('a3', 1)),
    ...[aTicket('B', aLine('b1', 1)), aTicket('C', splitOff)],
  ]
  expect(await read(...changed)).toEqual([])
  // a1 got a note and a2 went from 3 to 2. a3 went from 2 to 1 as well, but the other one is c1,
  // which names it as origin.
  expect(told).toEqual(['2: NO PEANUTS', '1 a2 less'])
  await read(...changed)
  expect(told).toEqual([])
})

test('what was added here long ago and never came back hides nothing of others', async () => {
  await read(aTicket('A', aLine('a1', 2)))
  const { addLocalTicketId } = useLocalTicketPrintGuardStore.getState()
  const now = Date.now()
  // Puts the first note three minutes into the past; the second is made at the present time.
  const clock = jest.spyOn(Date, 'now').mockReturnValue(now - 180_000)
  addLocalTicketId('A', { a1: 1 })
  clock.mockRestore()
  addLocalTicketId('A', { a1: 1 })
  // Two units arrived, from 2 to 4. Just the fresh note covers one; if the old one still counted,
  // nothing would be printed.
  expect(await read(aTicket('A', aLine('a1', 4)))).toEqual(['A: 1 a1'])
})

test('what others add to a ticket that was split off here just now is printed', async () => {
  await read(aTicket('A', aLine('a1', 2)))
  // Without units the guard knows the ticket itself as made here. That must not hide b2, which
  // arrives on it later.
  useLocalTicketPrintGuardStore.getState().addLocalTicketId('B')
  const part = { ...aLine('b1', 1, 'a1'), origin_id: 'a1' }
  expect(await read(aTicket('A', aLine('a1', 1)), aTicket('B', part))).toEqual([])
  expect(await read(aTicket('A', aLine('a1', 1)), aTicket('B', part, aLine('b2', 1)))).toEqual(['B: 1 b2'])
})
