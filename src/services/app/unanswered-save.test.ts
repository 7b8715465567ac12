import { goOffline } from '@test/owner-session'
import { type Shop, signInToShop } from '@test/shop'
import { changeElsewhere } from '@test/ticket-shop'
import { reconnect, silence, stock } from '@test/stocked-cart'

import { type CartStore, createCart } from '@/services/domain/cart/cart-store'
import { leaveCart, takeLeftCart } from '@/services/domain/cart/left-cart'
import { ticketService } from '@/services/domain/ticket-service'
import { alertQueue } from '@/services/platform/device/alert-queue'
import { endPage, whenPageEnds } from '@/services/platform/page-end'
import type { CatalogItem } from '@/types/catalog'

import { saveAsTicket, updateTicket } from './cart-tickets'

let shop: Shop
let cart: CartStore
let burger: CatalogItem
let milk: CatalogItem
const told = () => alertQueue.getState().alerts.map(({ title, message }) => `${title}: ${message}`)
const table = { name: 'Table 4' }

beforeEach(async () => {
  alertQueue.setState({ alerts: [] })
  silence()
  shop = await signInToShop()
  burger = await stock(shop, 'Burger')
  milk = await stock(shop, 'Milk')
  await shop.loadCatalog()
  cart = createCart()
  cart.getState().addItem(burger, null, 2)
})
afterEach(async () => {
  jest.restoreAllMocks()
  await reconnect()
})

/** The line dies with the save, before it has arrived or after. Another request may have had an answer in between. */
function dieWithSave(hasArrived: boolean, ask = async (): Promise<unknown> => undefined) {
  const send = globalThis.fetch
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    if (!String(request[0]).includes('save_ticket_with_items')) return send(...request)
    if (hasArrived) await send(...request)
    await ask()
    goOffline()
    throw new TypeError('Network request failed')
  })
}

const countOf = async ({ id }: CatalogItem) =>
  (await shop.read('saved_order_items'))
    .filter((line) => line.item_id === id)
    .reduce((sum, line) => sum + Number(line.quantity), 0)

const ends = [
  { end: 'stays open', close: async () => undefined, burgers: 2 },
  { end: 'is paid', close: (id: string) => changeElsewhere(id, { status: 'completed' }), burgers: 2 },
  { end: 'is voided', close: (id: string) => changeElsewhere(id, { status: 'voided' }), burgers: 2 },
  {
    end: 'is merged',
    async close(id: string) {
      const target = await shop.add('saved_orders', {
        user_id: shop.userId,
        location_id: shop.locationId,
        ticket_name: 'Terrace 6',
        status: 'active',
      })
      await shop.client.rpc('merge_tickets', { p_target_id: target, p_source_id: id }).throwOnError()
    },
    burgers: 2,
  },
]
const arrivals = [
  { arrival: 'arrived', hasArrived: true },
  { arrival: 'never arrived', hasArrived: false },
]

test.each(ends.flatMap((end) => arrivals.map((arrival) => ({ ...end, ...arrival }))))(
  'a round whose answer was lost is there once: it $arrival, and the ticket $end meanwhile',
  async ({ close, hasArrived, burgers }) => {
    const { id } = (await saveAsTicket(cart, table))!.ticket
    expect(await cart.getState().recallOrder(id)).toBe(true)
    cart.getState().addItem(milk)
    cart.getState().updateItemQuantity(cart.getState().items[0]!.id, 3)
    dieWithSave(hasArrived)
    expect(await updateTicket(cart, table)).not.toBeNull()
    expect(cart.getState().items).toEqual([])
    expect(told()).toEqual([])
    // The others' lines work.
    jest.restoreAllMocks()
    silence()
    await close(id)
    await reconnect()
    expect([await countOf(burger), await countOf(milk)]).toEqual([burgers + 1, 1])
  },
)

test.each(arrivals)(
  'a new order whose answer was lost is there once: it $arrival',
  async ({ hasArrived }) => {
    dieWithSave(hasArrived)
    expect(await saveAsTicket(cart, table)).not.toBeNull()
    expect(told()).toEqual([])
    await reconnect()
    expect(await shop.read('saved_orders')).toHaveLength(1)
    expect(await countOf(burger)).toBe(2)
  },
)

test('what the register has heard of its own round through the feed is not counted twice', async () => {
  const { id } = (await saveAsTicket(cart, table))!.ticket
  await cart.getState().recallOrder(id)
  cart.getState().updateItemQuantity(cart.getState().items[0]!.id, 3)
  dieWithSave(true, () => ticketService.fetchRemoteTicketsWithItems(shop.userId, { status: 'active' }))
  await updateTicket(cart, table)
  await cart.getState().recallOrder(id)
  expect(cart.getState()).toMatchObject({ total: 3000, items: [{ quantity: 3 }] })
})

test.each(arrivals)(
  "a browser's page that ends while a round is on its way leaves it on its table alone: it $arrival",
  async ({ hasArrived }) => {
    const { id } = (await saveAsTicket(cart, table))!.ticket
    await cart.getState().recallOrder(id)
    cart.getState().updateItemQuantity(cart.getState().items[0]!.id, 3)
    const stop = whenPageEnds(() => leaveCart(cart, shop.userId, shop.locationId))
    dieWithSave(hasArrived, async () => endPage())
    await updateTicket(cart, table)
    stop()
    cart = createCart()
    takeLeftCart(cart, shop.userId, shop.locationId)
    expect(cart.getState().items).toEqual([])
    await reconnect()
    expect(await countOf(burger)).toBe(3)
  },
)

test('a refused order stays in the cart, and nothing of it on the device', async () => {
  const send = globalThis.fetch
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    if (!String(request[0]).includes('save_ticket_with_items')) return send(...request)
    return Response.json({ code: 'P0001', message: 'This table is closed' }, { status: 400 })
  })
  expect(await saveAsTicket(cart, table)).toBeNull()
  expect(told()).toEqual(['Save Failed: This table is closed'])
  expect(cart.getState().items).toMatchObject([{ quantity: 2 }])
  expect(await ticketService.fetchTicketsByStatusCacheFirst(shop.userId, 'active')).toEqual([])
  await reconnect()
  expect(await shop.read('saved_orders')).toEqual([])
})
