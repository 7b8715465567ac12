import { setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import { operator, signUpOwner } from '@test/backend'
import { stopAnswers } from '@test/late-answers'
import { payOnline, placeOnlineOrder, readOnlineSale, spoilNext } from '@test/online-orders'
import { readStock } from '@test/soda'
import { setClockAhead } from '@test/wrong-clock'

import { fetchTransactions } from '@/services/domain/transactions/backend-sales'
import { supabase } from '@/services/platform/supabase'
import type { OnlineOrder, OnlineOrderConversionOptions } from '@/types/online-order'

import { ONLINE_ORDER_ALREADY_CLAIMED, onlineOrderService as service } from '.'
import { claimNewOnlineOrder } from './claims'
import { fetchOnlineOrder } from './orders'
import { type PaidOrderRow, toOnlineOrder, toPaidOrder, unpaidNoteOf } from './records'

const { shop, addMember } = setUpTicketShop()

async function anOrder(over: Parameters<typeof placeOnlineOrder>[2] = {}) {
  const ware = { itemId: shop.soda.item.id }
  return toOnlineOrder(await placeOnlineOrder(shop.userId, ware, { location_id: shop.locationId, ...over }))
}

const convert = (order: OnlineOrder, options: Partial<OnlineOrderConversionOptions> = {}) =>
  service.convertOnlineOrderToTicket(order, { businessOwnerId: shop.userId, ...options })

/** A service with a memory of its own, on the same connection. */
function anotherRegister() {
  let elsewhere = service
  jest.doMock('@/services/platform/supabase', () => ({ supabase }))
  jest.isolateModules(() => void (elsewhere = jest.requireActual('.').onlineOrderService))
  return elsewhere
}

const referenceOf = ({ id }: OnlineOrder) => `ONL-${id.replace(/-/g, '').slice(0, 18).toUpperCase()}`

const NOTHING = { tickets: [], payments: [] }
const ONE_SALE = { status: 'FULFILLED', tickets: [{ items: [{}] }], payments: [{ items: [{}] }] }

const CLAIM = /PATCH .*"ACKNOWLEDGED"/
const SALE = /save_online_sale/
const FULFIL = /PATCH .*"FULFILLED"/

describe('the list', () => {
  test('has the orders of this location and of none, newest first, each with its latest payment', async () => {
    const here = await anOrder({ created_at: '2020-01-02T10:00:00Z' })
    const anywhere = await anOrder({ created_at: '2020-01-03T10:00:00Z', location_id: null })
    await anOrder({ created_at: '2020-01-03T10:00:00Z', location_id: randomUUID() })
    await anOrder({ created_at: '2020-01-01T10:00:00Z' })
    await anOrder()
    await payOnline(here.id, { status: 'paid', created_at: '2020-01-02T10:05:00Z' })
    await payOnline(here.id, { status: 'failed', created_at: '2020-01-02T10:01:00Z' })
    const range = { dateFrom: '2020-01-02T10:00:00Z', dateTo: '2020-01-03T10:00:00Z' }
    const list = () => service.getOnlineOrders(shop.userId, shop.locationId, range)

    expect(await list()).toMatchObject([
      { id: anywhere.id, payment: null },
      { id: here.id, payment: { status: 'paid', amount: 2000 } },
    ])
    spoilNext(/menu_order_inquiries/, 'refused')
    await expect(list()).rejects.toThrow('Refused')
  })

  test('travels once, and then only what has changed', async () => {
    const [old, moved] = [await anOrder(), await anOrder({ location_id: null })]
    const list = async () => {
      const orders = await service.getOnlineOrders(shop.userId, shop.locationId)
      return orders.flatMap(({ id, payment }) =>
        id === old.id || id === moved.id ? [[id, payment?.status]] : [],
      )
    }
    expect(await list()).toEqual([
      [moved.id, undefined],
      [old.id, undefined],
    ])
    const travelled: number[] = []
    const send = globalThis.fetch
    jest.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
      const answer = await send(...request)
      if (String(request[0]).endsWith('rpc/online_orders'))
        travelled.push((await answer.clone().json()).orders.length)
      return answer
    })
    expect(await list()).toHaveLength(2)
    await payOnline(old.id, { status: 'pending' })
    expect(await list()).toContainEqual([old.id, 'pending'])
    const backend = operator()
    await backend.from('menu_order_payments').update({ status: 'paid' }).eq('inquiry_id', old.id)
    await backend.from('menu_order_inquiries').update({ location_id: randomUUID() }).eq('id', moved.id)
    expect(await list()).toEqual([[old.id, 'paid']])
    expect(travelled).toEqual([0, 1, 2])
  })

  test('has what waits at a location that is deleted', async () => {
    const row = { user_id: shop.userId, name: 'Kiosk' }
    const kiosk = (await supabase.from('pos_locations').insert(row).select('id').single().throwOnError()).data
      .id
    const at = { location_id: kiosk, created_at: '2019-01-02T10:00:00Z' }
    for (const status of ['NEW', 'ACKNOWLEDGED', 'FULFILLED']) await anOrder({ ...at, status })
    await supabase.from('pos_locations').update({ is_active: false }).eq('id', kiosk).throwOnError()
    const list = await service.getOnlineOrders(shop.userId, shop.locationId, { dateTo: at.created_at })
    expect(list.map(({ status }) => status).sort()).toEqual(['ACKNOWLEDGED', 'NEW'])
  })

  test('makes sense of what the storefront left out or garbled', async () => {
    const line_items = [
      null,
      'x',
      { name: 'No id' },
      { itemId: 7, quantity: '3', unitPrice: 5 },
      { itemId: 'b', quantity: 'many' },
    ]
    expect(await anOrder({ customer_name: null, order_type: 'Delivery', line_items })).toMatchObject({
      customer_name: 'Customer',
      order_type: 'pickup',
      currency_code: 'USD',
      line_items: [
        { itemId: '7', name: 'Unknown Item', quantity: 3, totalPrice: 15 },
        { itemId: 'b', quantity: 0, totalPrice: 0 },
      ],
    })
    expect((await anOrder({ line_items: { itemId: 'a' } })).line_items).toEqual([])
  })

  test('a status that reaches no order is no success', async () => {
    await expect(service.updateOnlineOrderStatus(randomUUID(), 'CANCELLED')).rejects.toThrow()
  })
})

describe('a conversion', () => {
  test('leaves a completed ticket and its payment, and moves no stock', async () => {
    const ada = await addMember('Ada')
    const order = await anOrder({ customer_notes: 'No ice' })
    await payOnline(order.id, { payment_method: ' MOBILE_MONEY ', reference: ` R-${order.id} ` })
    const ticketCode = `ONL${order.id.replace(/-/g, '').toUpperCase()}`
    const line = {
      variation_id: shop.soda.variation.id,
      quantity: 2,
      price_per_unit: 1000,
      total_price: 2000,
    }

    const conversion = await convert(order, { createdBy: ada })

    expect(conversion).toEqual({
      order: expect.objectContaining({ id: order.id }),
      ticketId: order.id,
      ticketCode,
      printItems: [expect.anything()],
    })
    const sale = await readOnlineSale(order.id)
    expect(sale).toMatchObject({
      status: 'FULFILLED',
      payments: [
        {
          reference: `R-${order.id}`,
          provider_reference: ` R-${order.id} `,
          amount: 2000,
          payment_method: 'mobile',
          api_source: 'ONLINE_MENU_MOBILE',
          payment_status: 'completed',
          team_member_id: ada,
          location_id: shop.locationId,
          items: [line],
          provider_metadata: { online_order_id: order.id, menu_payment_status: 'paid' },
        },
      ],
      tickets: [
        {
          status: 'completed',
          ticket_source: 'online',
          ticket_name: 'Online Fatma',
          total_amount: 2000,
          ticket_code: ticketCode,
          assigned_to: ada,
          completed_by: ada,
          location_id: shop.locationId,
          notes: `No ice\nOnline order ${order.id}\nCompleted with payment ID: ${sale.payments[0]?.id}`,
          items: [{ ...line, status: 'completed', is_new: true }],
        },
      ],
    })
    expect(await readStock(shop.soda.variation.id)).toBe(10)
  })

  test('is in the books of its day, also by a tablet whose clock is days behind', async () => {
    const order = await anOrder()
    const before = Date.now()
    setClockAhead(-2 * 86_400_000)
    await supabase.from('pos_items').select('id').limit(1)
    await convert(order)
    const { payments, tickets } = await readOnlineSale(order.id)
    for (const { created_at } of [...payments, ...tickets, ...payments[0]!.items])
      expect(Date.parse(created_at)).toBeGreaterThan(before - 10_000)
  })

  test.each([
    { paid: null, booked: { payment_method: 'online', api_source: 'ONLINE_MENU', amount: 0 } },
    { paid: { payment_method: 'cash' }, booked: { api_source: 'ONLINE_MENU_CASH', amount: 2000 } },
    {
      paid: { payment_method: 'PayPal', reference: ' ' },
      booked: { payment_method: 'paypal', api_source: 'ONLINE_MENU' },
    },
  ])('of an order without total and lines, paid with $paid', async ({ paid, booked }) => {
    const order = await anOrder({ total_amount: 0, line_items: [] })
    if (paid) await payOnline(order.id, paid)
    await convert(order)
    expect(await readOnlineSale(order.id)).toMatchObject({
      tickets: [{ total_amount: 0, items: [] }],
      payments: [{ ...booked, reference: referenceOf(order), items: [] }],
    })
  })

  test('takes the named variation while it is active, else the default one, and finds the department', async () => {
    const [department_id, itemId, small, usual, gone] = Array.from({ length: 5 }, () => randomUUID())
    await supabase.from('pos_departments').insert({ id: department_id, name: 'Bar' }).throwOnError()
    await supabase.from('pos_items').insert({ id: itemId, name: 'Tea', department_id }).throwOnError()
    const variations = [small, usual, gone].map((id) => ({
      id,
      item_id: itemId!,
      name: id!,
      is_default: id === usual,
      is_active: id !== gone,
    }))
    await supabase.from('pos_variations').insert(variations).throwOnError()
    const order = await anOrder({ line_items: [small, gone].map((variationId) => ({ itemId, variationId })) })

    expect((await convert(order)).printItems).toMatchObject([
      { variation_id: small, department_id, department_name: 'Bar' },
      { variation_id: usual },
    ])
  })

  test('of an order with an unknown item leaves nothing, and the order new', async () => {
    const unknown = [
      { itemId: randomUUID(), name: 'Ghost' },
      { itemId: 'no-uuid', name: 'Spook' },
    ]
    const order = await anOrder({ line_items: [{ itemId: shop.soda.item.id }, ...unknown, ...unknown] })
    await expect(convert(order)).rejects.toThrow(
      /^Cannot convert online order. Missing POS variation for: Ghost, Spook$/,
    )
    expect(await readOnlineSale(order.id)).toEqual({
      ...NOTHING,
      status: 'NEW',
      acknowledged_at: expect.any(String),
    })
  })

  test.each([
    { shown: 'NEW', now: 'ACKNOWLEDGED', code: ONLINE_ORDER_ALREADY_CLAIMED },
    { shown: 'ACKNOWLEDGED', now: 'CANCELLED', code: 'ONLINE_ORDER_CANCELLED' },
  ] as const)('is refused for an order shown as $shown that is $now by now', async ({ shown, now, code }) => {
    const order = await anOrder({ status: shown })
    await service.updateOnlineOrderStatus(order.id, now)
    await expect(convert(order)).rejects.toMatchObject({ code })
    expect(await readOnlineSale(order.id)).toMatchObject({ ...NOTHING, status: now })
  })

  test("finds the earlier one, but does not take a customer's note for it", async () => {
    const order = await anOrder({ status: 'ACKNOWLEDGED' })
    await convert(await anOrder({ customer_notes: `Same as Online order ${order.id}` }))
    const first = await convert(order)
    expect(first.alreadyConverted).toBeUndefined()
    expect(await convert(order)).toMatchObject({ ticketCode: first.ticketCode, alreadyConverted: true })
    expect((await readOnlineSale(order.id)).payments).toHaveLength(1)
  })

  test('on two registers at once, without a claim, leaves one sale', async () => {
    const order = await anOrder({ status: 'ACKNOWLEDGED' })
    await Promise.all([
      convert(order),
      anotherRegister().convertOnlineOrderToTicket(order, { businessOwnerId: shop.userId }),
    ])
    expect(await readOnlineSale(order.id)).toMatchObject(ONE_SALE)
  })

  test('whose claim the browser sends again is made', async () => {
    const order = await anOrder()
    spoilNext(CLAIM, 'sent again')
    expect((await convert(order, { isAutomatic: true })).alreadyConverted).toBeUndefined()
    expect(await readOnlineSale(order.id)).toMatchObject(ONE_SALE)
  })

  test('is claimed by one of two registers, also in the same millisecond', async () => {
    const { id } = await anOrder()
    jest.spyOn(Date, 'now').mockReturnValue(Date.now())
    let drawn = 0
    jest.spyOn(Math, 'random').mockImplementation(() => (drawn += 0.01) % 1)
    const claims = await Promise.all([claimNewOnlineOrder(id), claimNewOnlineOrder(id)])
    expect(claims.sort()).toEqual([false, true])
  })

  test('waits for five answers on the way to the kitchen', async () => {
    const order = await anOrder()
    const { expectTrips } = stopAnswers()
    const converting = convert(order)
    await expectTrips([
      ['menu_order_inquiries'],
      ['menu_order_inquiries'],
      ['payments', 'pos_variations', 'saved_orders'],
      ['rpc/save_online_sale'],
      ['menu_order_inquiries', 'pos_items'],
    ])
    expect(await converting).toMatchObject({ ticketId: order.id })
  })

  test('books a payment for each of two orders that the storefront gave one reference', async () => {
    const [first, second] = [await anOrder(), await anOrder()]
    for (const { id } of [first, second]) await payOnline(id, { payment_method: 'cash', reference: 'CASH' })
    for (const [order, reference] of [[first, 'CASH'] as const, [second, referenceOf(second)] as const]) {
      await convert(order)
      expect(await readOnlineSale(order.id)).toMatchObject({
        payments: [{ reference, provider_reference: 'CASH', items: [{}] }],
      })
    }
  })

  test.each([
    { why: 'a discount', total_amount: 1800, discount_amount: 200, lines: [2000], names: ['Soda'] },
    {
      why: 'a delivery fee',
      total_amount: 2500.1,
      discount_amount: 0,
      lines: [2000, 500.1],
      names: ['Delivery fee', 'Soda'],
    },
    { why: 'neither', total_amount: 2000, discount_amount: 0, lines: [2000], names: ['Soda'] },
  ])('with $why counts as what was paid', async ({ total_amount, discount_amount, lines, names }) => {
    const order = await anOrder({ total_amount, order_type: 'delivery' })
    await convert(order)
    const sale = await readOnlineSale(order.id)
    for (const { items, ...record } of [...sale.payments, ...sale.tickets]) {
      expect(record).toMatchObject({ discount_amount })
      expect(items).toHaveLength(lines.length)
      expect(items).toEqual(
        expect.arrayContaining(lines.map((total_price) => expect.objectContaining({ total_price }))),
      )
    }
    const everybodys = { teamMemberId: null, locationId: null, searchQuery: '' }
    const [sold] = (await fetchTransactions(everybodys, 0)).payments
    expect(sold?.items.map(({ itemName }) => itemName).sort()).toEqual(names)
    const report = supabase.rpc('get_unified_sales_report', {
      p_user_id: shop.userId,
      p_start: '2020-01-01',
      p_end: '2100-01-01',
      p_location_ids: [shop.locationId],
    })
    expect((await report.throwOnError()).data).toMatchObject([
      { net_sales: total_amount, discounts: discount_amount },
    ])
  })

  test("names the owner's payment that has the order's reference, and books no second", async () => {
    const order = await anOrder()
    const reference = `R-${order.id}`
    await payOnline(order.id, { reference })
    const p_payment = { client_txn_id: randomUUID(), reference, amount: 1900, response_order_id: order.id }
    await supabase.rpc('sync_offline_payment', { p_payment }).throwOnError()
    await convert(order)
    const { tickets, payments } = await readOnlineSale(order.id)
    expect(payments).toMatchObject([{ amount: 1900 }])
    expect(tickets[0]?.notes).toContain(`payment ID: ${payments[0]?.id}`)
  })

  test('of an order whose payment has failed is left to the staff', async () => {
    const order = await anOrder()
    await payOnline(order.id, { status: 'FAILED' })
    await expect(convert(order, { isAutomatic: true })).rejects.toMatchObject({
      code: 'ONLINE_ORDER_PAYMENT_FAILED',
    })
    spoilNext(/menu_order_inquiries/, 'lost')
    await expect(convert(order, { isAutomatic: true })).rejects.toThrow('Network request failed')
    expect(await readOnlineSale(order.id)).toEqual({ ...NOTHING, status: 'NEW', acknowledged_at: null })
    await convert(order)
    expect(await readOnlineSale(order.id)).toMatchObject(ONE_SALE)
  })
})

test('a guest who takes the id of their order for a ticket of their own does not stand in its way', async () => {
  const order = await anOrder({ status: 'ACKNOWLEDGED' })
  const guest = await signUpOwner()
  await guest.client.from('saved_orders').insert({ id: order.id }).throwOnError()

  const { ticketId, ticketCode } = await convert(order)
  expect(ticketId).not.toBe(order.id)
  expect(ticketCode).toBe(`ONL${ticketId.replace(/-/g, '').toUpperCase()}`)
  await guest.client.from('saved_orders').delete().eq('id', order.id).throwOnError()
  expect(await convert(order)).toMatchObject({ ticketId, ticketCode, alreadyConverted: true })
  expect(await readOnlineSale(order.id)).toMatchObject({ ...ONE_SALE, tickets: [{ id: ticketId }] })
})

const spoilTicket = (body: string) => {
  const sale = JSON.parse(body)
  return JSON.stringify({ ...sale, p_ticket: { ...sale.p_ticket, created_at: 'never' } })
}

describe('a conversion that fails', () => {
  test('leaves the order new when its sale is refused', async () => {
    const order = await anOrder()
    spoilNext(SALE, 'refused')
    await expect(convert(order)).rejects.toThrow('Refused')
    expect(await readOnlineSale(order.id)).toMatchObject({ ...NOTHING, status: 'NEW' })
  })

  test('leaves no payment when the database refuses the ticket', async () => {
    const order = await anOrder()
    const send = globalThis.fetch
    jest.spyOn(globalThis, 'fetch').mockImplementation((url, request) => {
      const body = request?.body
      return send(url, SALE.test(String(url)) ? { ...request, body: spoilTicket(String(body)) } : request)
    })
    await expect(convert(order)).rejects.toThrow('timestamp')
    expect(await readOnlineSale(order.id)).toMatchObject({ ...NOTHING, status: 'NEW' })
  })

  test('takes nothing from the sale that another register has made meanwhile', async () => {
    const order = await anOrder()
    const options = { businessOwnerId: shop.userId }
    spoilNext(SALE, 'refused', () =>
      anotherRegister().convertOnlineOrderToTicket({ ...order, status: 'ACKNOWLEDGED' }, options),
    )
    await expect(convert(order)).rejects.toThrow('Refused')
    expect(await readOnlineSale(order.id)).toMatchObject(ONE_SALE)
  })

  test('books nothing for an order that is cancelled at the last moment, and does not bring it back', async () => {
    const order = await anOrder()
    const send = globalThis.fetch
    jest.spyOn(globalThis, 'fetch').mockImplementation(async (url, request) => {
      if (SALE.test(String(url))) await service.updateOnlineOrderStatus(order.id, 'CANCELLED')
      return send(url, request)
    })
    await expect(convert(order)).rejects.toThrow('Online order was cancelled.')
    expect(await readOnlineSale(order.id)).toMatchObject({ ...NOTHING, status: 'CANCELLED' })
  })

  test.each([
    [CLAIM, 'unanswered'],
    [SALE, 'lost'],
    [SALE, 'unanswered'],
    [FULFIL, 'refused'],
    [FULFIL, 'unanswered'],
  ] as const)('at %s, %s, is finished by a repeat and still to be printed', async (step, fate) => {
    const order = await anOrder()
    spoilNext(step, fate)
    await expect(convert(order, { isAutomatic: true })).rejects.toThrow()
    expect(service.hasUnfinishedConversion(await fetchOnlineOrder(order.id))).toBe(true)

    expect((await convert(order, { isAutomatic: true })).alreadyConverted).toBeUndefined()
    expect(await readOnlineSale(order.id)).toMatchObject(ONE_SALE)
    expect(service.hasUnfinishedConversion(await fetchOnlineOrder(order.id))).toBe(false)
  })

  test.each(['CANCELLED', 'FULFILLED'] as const)(
    'is released once an operator has set %s',
    async (status) => {
      const order = await anOrder()
      spoilNext(SALE, 'lost')
      await expect(convert(order, { isAutomatic: true })).rejects.toThrow()
      await service.updateOnlineOrderStatus(order.id, status)
      await expect(convert(order, { isAutomatic: true })).rejects.toThrow()
      expect(await readOnlineSale(order.id)).toMatchObject({ ...NOTHING, status })
    },
  )
})

test('nobody asks for money again because an older backend does not tell the kitchen what is paid', async () => {
  const { payment, ...noted } = await anOrder()
  expect(unpaidNoteOf({ payment })).toBe('Not paid online')
  expect(unpaidNoteOf(toPaidOrder(noted as unknown as PaidOrderRow))).toBeUndefined()
})
