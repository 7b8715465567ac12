import { attachRadio } from '@test/bluetooth'
import { failNext, signInNewOwner } from '@test/owner-session'
import { startPrinter, type TestPrinter } from '@test/printer'
import { printedAt } from '@test/receipts'
import { until } from '@test/until'

import { ticketLineIdOf } from '@/services/domain/cart/ticket-lines'
import * as backendClock from '@/services/platform/backend-clock'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import { usePrintJobsStore } from '@/store/usePrintJobsStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'
import type { CartLine, CartLineModifier } from '@/types/cart'
import type { Department } from '@/types/catalog'

import { ThermalPrinterService } from '..'
import { dropPrintJobs } from '../waiting-jobs'
import { KitchenAutoPrinter, type KitchenPrintItem, type KitchenTicketMeta } from '.'

const { printForNewTicket, printForTicketUpdate } = KitchenAutoPrinter
const profiles = usePrinterProfilesStore.getState
const KITCHEN = 'profile-kitchen-default'

const aLine = (name: string, over: Partial<CartLine> = {}): CartLine => ({
  id: randomUUID(),
  item_id: name,
  variation_id: `${name}-1`,
  name,
  price: 5,
  quantity: 1,
  totalPrice: 5,
  track_stock: false,
  department_id: 'grill',
  ...over,
})
const cheese: CartLineModifier = {
  option_id: 'cheese',
  group_id: 'extras',
  group_name: 'Extras',
  type: 'addon',
  name: 'Cheese',
  price: 1,
  quantity: 1,
}
const burgers = (quantity: number, ...modifiers: CartLineModifier[]) =>
  aLine('Burger', { quantity, modifiers })
const soda = aLine('Soda', { department_id: 'bar' })

/** What each job has in double size, but for the ticket's number. */
const largeTexts = ({ jobs }: TestPrinter) =>
  jobs.map((job) => [...job.matchAll(/\x1d!\x11 *([^#\n]+)\n/g)].map(([, text]) => text))

let kitchen: TestPrinter
let bar: TestPrinter
let meta: KitchenTicketMeta

const giveBarItsPrinter = () =>
  profiles().addProfile({
    id: 'bar',
    name: 'Drinks',
    function: 'kitchen_ticket',
    enabled: true,
    assignedPrinterId: bar.record.id,
    options: { departmentIds: ['bar'] },
    capabilities: {},
  })

beforeEach(async () => {
  jest.restoreAllMocks()
  for (const method of ['warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  kitchen = await startPrinter('Kitchen')
  bar = await startPrinter('Bar')
  for (const { record } of [kitchen, bar]) await ThermalPrinterService.savePrinterConnection(record)
  await ThermalPrinterService.getSavedPrinters()
  profiles().deleteProfile('bar')
  profiles().updateProfile(KITCHEN, { enabled: true, assignedPrinterId: kitchen.record.id })
  useTicketDisplaySettingsStore.getState().reset()
  const activeDepartments = [
    { id: 'grill', name: 'Grill' },
    { id: 'bar', name: 'bar' },
  ] as Department[]
  usePOSDataStore.setState({ activeDepartments })
  meta = { ticketId: randomUUID(), ticketCode: 'ABC123', ticketName: 'Table 4', date: printedAt }
})

afterEach(() => Promise.all([kitchen.switchOff(), bar.switchOff()]))

test('each department gets a slip of its own', async () => {
  const lines = [
    aLine('Burger', {
      quantity: 2,
      variationName: 'Large',
      modifiers: [{ ...cheese, quantity: 2 }],
      note: 'rare, no salt',
    }),
    { ...soda, quantity: 0.5, variationName: 'STANDARD', note: '\x1bp[C]ě' },
  ]
  const result = await printForNewTicket(lines, { ...meta, teamMemberName: 'Zoë' })

  const time = printedAt.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' }).replace(/\s/g, ' ')
  const dots = '.'.repeat(42)
  const slip = (department: string, items: string) =>
    [
      `\x1b@\x1ba\x01\x1bE\x01\x1d!\x11${department}\n\x1b@\n`,
      '\x1ba\x01\x1bE\x01\x1d!\x11#ABC123\n\x1b@',
      '\x1ba\x01\x1bE\x01\x1d!\x10Table 4\n\x1b@\n',
      `05/03/2026 ${time}\nZoe\n`,
      `\x1ba\x01\n${dots}\n\n\x1b@`,
      items,
      `\x1ba\x01${dots}\n\n\n\n\n`,
      '\n\n\x1dV\x01',
    ].join('')
  expect(kitchen.jobs).toEqual([
    slip(
      'Grill',
      '\x1bE\x01\x1d!\x112 x Burger (Large)\n\x1b@\n\x1br\x01\x1bE\x01\x1d!\x11    2x Cheese\n\x1b@    rare\n    no salt\n\n',
    ),
    slip('bar', '\x1bE\x01\x1d!\x110.5 x Soda\n\x1b@    p(C)e\n\n'),
  ])
  expect(result).toEqual({ status: 'printed' })
})

test('slips and bills tell the time of the shop, not that of a tablet whose clock is wrong', async () => {
  jest.spyOn(backendClock, 'backendNow').mockReturnValue(printedAt)
  await printForNewTicket([burgers(1)], { ...meta, date: undefined })
  expect(kitchen.jobs).toEqual([expect.stringContaining('05/03/2026')])
  const shop = { businessName: 'Shop', businessAddress: '', ownerName: 'Amina' }
  const bill = { ...shop, receiptNumber: '1', amount: 5, paymentMethod: 'UNPAID BILL', paymentType: '' }
  expect(ThermalPrinterService.createReceiptDataFromPayment(bill).timestamp).toEqual(printedAt)
})

test.each([
  { why: 'one more', saved: [burgers(2)], now: [burgers(3)], printed: ['Grill', '1 x Burger'] },
  {
    why: 'a soda beside plain and cheese burgers',
    saved: [burgers(3), burgers(1, cheese)],
    now: [burgers(3), burgers(1, cheese), soda],
    printed: ['bar', '1 x Soda'],
  },
  {
    why: 'the same item with an option',
    saved: [burgers(1)],
    now: [burgers(1), burgers(1, cheese)],
    printed: ['Grill', '1 x Burger', 'Cheese'],
  },
  {
    why: 'a second, equal line',
    saved: [burgers(1)],
    now: [burgers(1), burgers(1)],
    printed: ['Grill', '1 x Burger'],
  },
  { why: 'a fraction', saved: [burgers(0.1)], now: [burgers(0.3)], printed: ['Grill', '0.2 x Burger'] },
])('an update prints what was added: $why', async ({ saved, now, printed }) => {
  await printForTicketUpdate(now, saved, meta)
  expect(largeTexts(kitchen)).toEqual([['*** REPRINT ***', ...printed]])
})

test('an update that adds nothing prints nothing', async () => {
  const result = await printForTicketUpdate([{ ...burgers(2), note: 'rare' }], [burgers(3)], meta)
  expect(result).toEqual({ status: 'skipped', reason: 'nothing-to-print' })
  expect(kitchen.jobs).toEqual([])
})

test('the same request is a duplicate for 8 seconds', async () => {
  const start = Date.now()
  const clock = jest.spyOn(Date, 'now').mockReturnValue(start)
  const print = async () => (await printForNewTicket([burgers(1)], meta)).status
  expect(await Promise.all([print(), print()])).toEqual(['printed', 'skipped'])
  clock.mockReturnValue(start + 7999)
  expect(await print()).toBe('skipped')
  clock.mockReturnValue(start + 8000)
  expect(await print()).toBe('printed')
  expect(kitchen.jobs).toHaveLength(2)
})

test('what is added is no duplicate of the same that was added before it, here or at another register', async () => {
  const { printRound } = KitchenAutoPrinter
  const update = (changeId: string) => printForTicketUpdate([burgers(2)], [burgers(1)], meta, changeId)
  const arrival = { changeId: 'theirs', orderedAt: new Date().toISOString(), whole: [burgers(2)] }
  const round = () => printRound([burgers(1)], { ...meta, isUpdate: true }, arrival)
  expect(await update('one')).toEqual({ status: 'printed' })
  expect(await update('one')).toEqual({ status: 'skipped', reason: 'duplicate' })
  expect(await update('two')).toEqual({ status: 'printed' })
  expect(await round()).toEqual({ status: 'printed' })
  expect(await round()).toMatchObject({ reason: 'duplicate' })
  expect(kitchen.jobs).toHaveLength(3)
})

test('a dead printer is named and stops no other; what it missed comes by itself when it is back', async () => {
  giveBarItsPrinter()
  await bar.switchOff()
  const waiting = { status: 'waiting', message: 'Bar cannot be reached' }
  expect(await printForNewTicket([soda, burgers(1)], meta)).toEqual({ ...waiting, departments: ['bar'] })
  expect(largeTexts(kitchen)).toEqual([['Grill', '1 x Burger']])
  expect(await printForNewTicket([soda, burgers(1)], meta)).toMatchObject(waiting)

  await bar.switchOn()
  await until(async () => bar.jobs.length > 0)
  expect(largeTexts(bar)).toEqual([['bar', '1 x Soda']])
  expect(kitchen.jobs).toHaveLength(1)
})

test('a silent printer keeps no other waiting, with this ticket or the next', async () => {
  const radio = attachRadio([{ address: 'AA:01' }])
  let wake = () => {}
  const awake = new Promise<undefined>((resolve) => (wake = () => resolve(undefined)))
  radio.write.mockReturnValue(awake)
  await ThermalPrinterService.savePrinterConnection({
    connectionType: 'Bluetooth',
    bluetoothAddress: 'AA:01',
  })
  giveBarItsPrinter()
  profiles().assignPrinter('bar', 'bt:AA:01')

  const first = printForNewTicket([soda, burgers(1)], meta)
  await until(async () => radio.write.mock.calls.length > 0 && kitchen.jobs.length > 0)
  await printForNewTicket([burgers(2)], { ...meta, ticketId: randomUUID() })
  expect(largeTexts(kitchen)).toEqual([
    ['Grill', '1 x Burger'],
    ['Grill', '2 x Burger'],
  ])

  wake()
  expect(await first).toEqual({ status: 'printed' })
})

test.each([
  {
    fault: { enabled: false },
    message: 'No enabled default Kitchen printer profile is available for department "Grill".',
  },
  { fault: { assignedPrinterId: null }, message: 'Profile "Kitchen" has no assigned printer.' },
])('a department without a route stops no other: $message', async ({ fault, message }) => {
  giveBarItsPrinter()
  profiles().updateProfile(KITCHEN, fault)
  expect(await printForNewTicket([burgers(1), soda], meta)).toEqual({
    status: 'failed',
    departments: ['Grill'],
    message,
  })
  expect(largeTexts(bar)).toEqual([['bar', '1 x Soda']])
})

test.each([
  { filter: ['bar'], printed: [['bar', '1 x Soda']] },
  { filter: ['uncategorized'], printed: [['Kitchen', '1 x Bread']] },
  { filter: ['bakery'], printed: [] },
])('a register that works with $filter prints only that', async ({ filter, printed }) => {
  useTicketDisplaySettingsStore.getState().setDepartmentFilterIds(filter)
  await printForNewTicket([burgers(1), soda, aLine('Bread', { department_id: undefined })], meta)
  expect(largeTexts(kitchen)).toEqual(printed)
})

test('an unknown department is named by the backend, which is not waited for long', async () => {
  const user_id = await signInNewOwner()
  const { data } = await supabase
    .from('pos_departments')
    .insert({ name: 'Pastry', user_id })
    .select('id')
    .single()
    .throwOnError()
  const lines = [aLine('Tart', { department_id: data.id })]
  await printForNewTicket(lines, meta)
  await failNext(user_id, 'GET', 'pos_departments', 'hang')
  await printForNewTicket(lines, { ...meta, ticketId: randomUUID() })
  expect(largeTexts(kitchen)).toEqual([
    ['Pastry', '1 x Tart'],
    ['Kitchen', '1 x Tart'],
  ])
})

test('a dish whose name is too long for the paper is broken between its words', async () => {
  const narrow = { ...kitchen.record, name: 'Kitchen 58' }
  await ThermalPrinterService.savePrinterConnection(narrow)
  const options = [{ ...cheese, name: 'Extra mature cheddar' }]
  await printForNewTicket([aLine('Grilled chicken with coconut rice', { modifiers: options })], meta)
  expect(largeTexts(kitchen)[0]).toEqual(['Grill', '1 x Grilled', 'Extra mature'])
  expect(kitchen.jobs[0]).toContain('1 x Grilled\nchicken with\ncoconut rice\n')
  expect(kitchen.jobs[0]).toContain('    Extra mature\n    cheddar\n')
})

describe('a ticket that is printed as a whole', () => {
  const MARK = 'may be a second copy'
  const now = Date.now()
  let clock: jest.SpyInstance
  let later: number
  beforeEach(() => {
    later = 0
    clock = jest.spyOn(Date, 'now').mockReturnValue(now)
  })
  /** Past the time in which it would only be a double tap. */
  const printWholeOrder = async (lines: KitchenPrintItem[]) => {
    clock.mockReturnValue(now + (later += 10_000))
    return KitchenAutoPrinter.printWholeOrder(lines, meta)
  }
  const slips = () =>
    kitchen.jobs.map(
      (job, index) =>
        `${job.includes(MARK) ? 'copy: ' : ''}${largeTexts(kitchen)[index]!.slice(1).join(', ')}`,
    )
  const printed = () => until(async () => usePrintJobsStore.getState().jobs.length === 0)
  /** As it is in the cart once its ticket is loaded. */
  const loaded = ({ id, ...line }: CartLine): CartLine => ({
    ...line,
    id: randomUUID(),
    ticketLine: { ...line, id: ticketLineIdOf(meta.ticketId, { id }), price_per_unit: 5, total_price: 5 },
  })

  test('is new where this register has not printed it, and a copy where it has', async () => {
    const [first, second] = [burgers(2), burgers(1)]
    await printWholeOrder([first])
    await printWholeOrder([first, second, soda])
    await printWholeOrder([{ ...first, quantity: 3 }, second, soda])
    expect(slips()).toEqual([
      '2 x Burger',
      '1 x Burger',
      'copy: 2 x Burger',
      '1 x Soda',
      '1 x Burger',
      'copy: 2 x Burger, 1 x Burger',
      'copy: 1 x Soda',
    ])
  })

  test('is a copy of what was printed when it was saved, also of a second equal dish and on another ticket', async () => {
    const first = burgers(2)
    await printForNewTicket([first], meta, 'one')
    const [old, second] = [loaded(first), burgers(1)]
    await printForTicketUpdate([old, second], [old], meta, 'two')
    await printWholeOrder([old, second])
    const part = { ...old, quantity: 1 }
    meta = { ...meta, ticketId: randomUUID() }
    await printWholeOrder([part, soda])
    expect(slips()).toEqual([
      '2 x Burger',
      'Grill, 1 x Burger',
      'copy: 2 x Burger, 1 x Burger',
      'copy: 1 x Burger',
      '1 x Soda',
    ])
  })

  test('tells what is new of a dish that was ordered again on the same line', async () => {
    const first = burgers(2)
    await printForNewTicket([first], meta, 'one')
    const line = loaded(first)
    await printForTicketUpdate([{ ...line, quantity: 3 }], [line], meta, 'two')
    await printWholeOrder([{ ...line, quantity: 4 }])
    expect(slips()).toEqual(['2 x Burger', 'Grill, 1 x Burger', '1 x Burger', 'copy: 3 x Burger'])
  })

  test('brings nothing of what waits for its printer, which comes by itself', async () => {
    kitchen.load(0)
    const line = burgers(2)
    expect(await printForNewTicket([line], meta)).toMatchObject({ status: 'waiting' })
    expect(await printWholeOrder([line])).toMatchObject({
      status: 'waiting',
      message: 'Kitchen is out of paper',
    })
    expect(await printWholeOrder([line, soda])).toMatchObject({ status: 'waiting' })
    kitchen.load()
    await printed()
    expect(slips()).toEqual(['2 x Burger', '1 x Soda'])
  })

  test('is new again when the slip that waited was dropped', async () => {
    await kitchen.switchOff()
    await printForNewTicket([soda], meta)
    await dropPrintJobs(usePrintJobsStore.getState().jobs.map(({ id }) => id))
    await kitchen.switchOn()
    await printWholeOrder([soda])
    expect(slips()).toEqual(['1 x Soda'])
  })

  test('says once which dish has another note than on paper', async () => {
    const line = burgers(1)
    await printForNewTicket([line, soda], meta)
    const noted = [{ ...line, note: 'NO PEANUTS' }, soda]
    await printWholeOrder(noted)
    await printWholeOrder(noted)
    expect(kitchen.jobs.map((job) => /note has changed:\n(.*)\n/.exec(job)?.[1])).toEqual([
      undefined,
      undefined,
      '1 x Burger: NO PEANUTS',
      undefined,
      undefined,
      undefined,
    ])
  })
})
