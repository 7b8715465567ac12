import { setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import { assignPrinter } from '@test/assign-printer'
import { payOnline, placeOnlineOrder, readOnlineSale, spoilNext } from '@test/online-orders'
import { startPrinter, type TestPrinter } from '@test/printer'
import { until } from '@test/until'

import { onlineOrderService } from '@/services/domain/online-order-service'
import { notificationState } from '@/services/platform/device/notifications.node'
import { supabase } from '@/services/platform/supabase'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import type { OnlineOrder } from '@/types/online-order'

import { createOnlineOrderIntake, printConversion } from './online-order-intake'

const { shop } = setUpTicketShop()
let printer: TestPrinter

beforeEach(async () => {
  printer = await startPrinter()
  await assignPrinter(printer.record)
})
afterEach(() => printer.switchOff())

const place = (over: Parameters<typeof placeOnlineOrder>[2] = {}) =>
  placeOnlineOrder(shop.userId, { itemId: shop.soda.item.id }, { location_id: shop.locationId, ...over })

function startIntake() {
  const listeners = {
    onConverted: jest.fn(),
    onPrintFailed: jest.fn(),
    onPaymentFailed: jest.fn(),
    onItemsMissing: jest.fn(),
    onSoldElsewhere: jest.fn(),
  }
  const intake = createOnlineOrderIntake(listeners)
  const timers = jest.spyOn(globalThis, 'setTimeout')
  return {
    ...listeners,
    poll: async (listed?: OnlineOrder[]) =>
      intake.take(listed ?? (await onlineOrderService.getOnlineOrders(shop.userId, shop.locationId)), {
        businessOwnerId: shop.userId,
      }),
    pass(seconds: number) {
      const due = timers.mock.calls.filter(([, ms]) => ms === seconds * 1000)
      timers.mockClear()
      for (const [ring] of due) ring()
    },
  }
}

test('the printout has what the kitchen and the driver need, on the receipt printer if the kitchen has none', async () => {
  await assignPrinter(printer.record, 'receipts')
  const line = { itemId: shop.soda.item.id, name: 'Soda', quantity: 1, unitPrice: 1000 }
  const { id } = await place({
    order_type: 'delivery',
    delivery_address: '4 Mango Road',
    customer_notes: 'No ice',
    total_amount: 2360,
    line_items: ['Large', ' regular '].map((variationName) => ({ ...line, variationName })),
  })
  await place({ status: 'ACKNOWLEDGED' })

  await startIntake().poll()

  expect(printer.jobs).toHaveLength(1)
  const code = `ONL${id.slice(0, 3).toUpperCase()}`
  for (const text of [code, 'Online Menu', 'Delivery', '4 Mango Road', 'No ice', 'Large', '2,000', '2,360']) {
    expect(printer.jobs[0]).toContain(text)
  }
  expect(printer.jobs[0]).not.toMatch(/regular/i)
})

test.each([
  { why: 'nothing', payments: [], isOwed: true },
  { why: 'cash at the counter', payments: [{ payment_method: ' Cash ', status: 'pending' }], isOwed: true },
  { why: 'a card', payments: [{}], isOwed: false },
  // The register tries again with the list that it had.
  { why: 'a card that was refused at first', payments: [{ status: 'failed' }, {}], isOwed: false },
])('whoever hands over the bag sees from the slip what to collect: paid by $why', async (guest) => {
  const { id } = await place()
  const intake = startIntake()
  for (const payment of guest.payments) {
    await payOnline(id, payment)
    await intake.poll()
    intake.pass(30)
  }
  await intake.poll()
  await until(async () => printer.jobs.length === 1)
  expect(printer.jobs[0]!.includes('Not paid online')).toBe(guest.isOwed)
})

test('a register without a printer leaves an order to those that have one, while any of them runs', async () => {
  const { profiles, assignPrinter: assign } = usePrinterProfilesStore.getState()
  for (const { id } of profiles) assign(id, null)
  const counter = { device_uid: randomUUID(), location_id: shop.locationId }
  const seeCounter = (last_seen_at: Date, printsReceivedTickets = false) =>
    supabase
      .from('pos_devices')
      .upsert(
        {
          ...counter,
          last_seen_at: last_seen_at.toISOString(),
          metadata: { printsTickets: false, printsReceivedTickets, printsWebOrders: true },
        },
        { onConflict: 'user_id,device_uid' },
      )
      .throwOnError()
  await seeCounter(new Date())
  const phone = startIntake()
  const { id } = await place()
  await phone.poll()
  expect(await readOnlineSale(id)).toMatchObject({ status: 'NEW' })

  await seeCounter(new Date(Date.now() - 600_000))
  phone.pass(30)
  await until(async () => phone.onPrintFailed.mock.calls.length > 0)
  expect(phone.onPrintFailed.mock.calls).toEqual([[expect.objectContaining({ id })]])

  // Taken by hand on the phone, it comes out of the register that prints for the others.
  await seeCounter(new Date(), true)
  const order = (await place()) as unknown as OnlineOrder
  const conversion = await onlineOrderService.convertOnlineOrderToTicket(order, {
    businessOwnerId: shop.userId,
    locationId: shop.locationId,
  })
  expect(await printConversion(conversion)).toBe(true)
  const { data } = await supabase.from('ticket_rounds').select('ticket').eq('ticket_id', order.id)
  expect(data).toEqual([
    { ticket: expect.objectContaining({ web_order: expect.objectContaining({ id: order.id }) }) },
  ])
})

test('an order that waited for its location to open is announced with its time', async () => {
  notificationState.shown = []
  await place({ created_at: new Date(Date.now() - 14 * 3_600_000).toISOString() })
  await startIntake().poll()
  await until(async () => notificationState.shown.length > 0)
  expect(notificationState.shown[0]!.body).toMatch(/^Placed \w{3} \d+, \d\d:\d\d.* · Fatma: 2x Soda$/)
})

test('an order that cannot be converted is told of, and tried once in half a minute, however often the list changes', async () => {
  const itemId = randomUUID()
  const { id } = await place({ line_items: [{ itemId }] })
  const intake = startIntake()
  await intake.poll()
  const tried = await readOnlineSale(id)
  expect(tried).toEqual({ status: 'NEW', acknowledged_at: expect.any(String), tickets: [], payments: [] })
  await intake.poll()
  expect(await readOnlineSale(id)).toEqual(tried)

  intake.pass(30)
  await until(async () => {
    const { status, acknowledged_at } = await readOnlineSale(id)
    return status === 'NEW' && acknowledged_at !== tried.acknowledged_at
  })
  expect(intake.onItemsMissing.mock.calls).toEqual([[expect.objectContaining({ id })]])
  expect(printer.jobs).toEqual([])
})

test('an order whose claim got no answer is tried again within seconds', async () => {
  await place()
  spoilNext(/PATCH .*"ACKNOWLEDGED"/, 'unanswered')
  const intake = startIntake()
  await intake.poll()
  expect(setTimeout).not.toHaveBeenCalledWith(expect.anything(), 30_000)
  intake.pass(2)
  await until(async () => printer.jobs.length === 1)
})

test('a conversion that was cut off is finished and printed after a restart', async () => {
  const { id } = await place()
  spoilNext(/PATCH .*"FULFILLED"/, 'lost')
  await startIntake().poll()
  expect(await readOnlineSale(id)).toMatchObject({ status: 'ACKNOWLEDGED' })

  await startIntake().poll()
  await startIntake().poll()
  expect(await readOnlineSale(id)).toMatchObject({ status: 'FULFILLED', tickets: [{}], payments: [{}] })
  expect(printer.jobs).toHaveLength(1)
})

test('an order whose payment has failed is told of, and waits until a payment succeeds', async () => {
  const { id } = await place()
  await payOnline(id, { status: 'failed' })
  const intake = startIntake()
  await intake.poll()
  expect(intake.onPaymentFailed).toHaveBeenCalledTimes(1)
  expect(await readOnlineSale(id)).toMatchObject({ status: 'NEW', payments: [] })

  await payOnline(id, { status: 'paid' })
  intake.pass(30)
  await until(async () => printer.jobs.length === 1)
  expect(await readOnlineSale(id)).toMatchObject({ status: 'FULFILLED', payments: [{}] })
})

test('an order that the staff are converting is theirs to print, also when the register has just refused it', async () => {
  const convert = (order: OnlineOrder, isAutomatic?: boolean) =>
    onlineOrderService.convertOnlineOrderToTicket(order, { businessOwnerId: shop.userId, isAutomatic })
  const intake = startIntake()
  await payOnline((await place()).id, { status: 'failed' })
  const listed = await onlineOrderService.getOnlineOrders(shop.userId, shop.locationId)
  const [order] = listed

  const refused = expect(convert(order!, true)).rejects.toThrow()
  const byHand = convert(order!)
  await refused
  await intake.poll(listed)
  expect((await byHand).alreadyConverted).toBeUndefined()
  expect(printer.jobs).toEqual([])
})
