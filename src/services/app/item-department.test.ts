import { setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import { placeOnlineOrder } from '@test/online-orders'
import { goOffline } from '@test/owner-session'

import { createCart } from '@/services/domain/cart/cart-store'
import { toCartLine, withCatalogFacts } from '@/services/domain/cart/ticket-lines'
import { onlineOrderService } from '@/services/domain/online-order-service'
import { toOnlineOrder } from '@/services/domain/online-order-service/records'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { KitchenAutoPrinter, type KitchenPrintItem } from '@/services/domain/printing/kitchen-auto-printer'
import { printReceivedRounds, type RoundsPrinter } from '@/services/domain/printing/received-rounds'
import { ticketService } from '@/services/domain/ticket-service'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'

import { refreshAndPublishCatalogSnapshot } from './catalog-snapshot-runtime'
import { resolvePrintableCartItems } from './checkout/print-sale'

const { shop, anInput, openTicket, list } = setUpTicketShop()

async function add(
  table: 'pos_departments' | 'pos_categories' | 'pos_items' | 'pos_variations',
  row: object,
) {
  const id = randomUUID()
  const made = { id, location_id: shop.locationId, ...row }
  await supabase
    .from(table)
    .insert(made as never)
    .throwOnError()
  return id
}

/** Coffee, soda, tea and water, as the register has them. */
async function openBar() {
  const [bar, grill, closed] = [
    await add('pos_departments', { name: 'Bar' }),
    await add('pos_departments', { name: 'Grill' }),
    await add('pos_departments', { name: 'Closed', is_active: false }),
  ]
  const category_id = await add('pos_categories', { name: 'Drinks', department_id: bar })
  const menu = {
    Coffee: { category_id, department_id: grill },
    Soda: { category_id },
    Tea: { category_id, department_id: closed },
    Water: { department_id: closed },
  }
  for (const [name, fields] of Object.entries(menu))
    await add('pos_variations', {
      name: 'Regular',
      item_id: await add('pos_items', { name, track_stock: false, ...fields }),
    })
  useAuthStore.getState().setUser((await supabase.auth.getUser()).data.user)
  return (await refreshAndPublishCatalogSnapshot(shop.userId, shop.locationId)).snapshot.items
}

const departmentsOf = (lines: readonly KitchenPrintItem[]) =>
  KitchenAutoPrinter.mapCartItems(lines).map(({ departmentName }) => departmentName)

test('a dish goes to the same department by every way in which the kitchen hears of it', async () => {
  const items = await openBar()
  const cart = createCart()
  for (const item of items) cart.getState().addItem(item)
  const cartItems = cart.getState().items

  const round: KitchenPrintItem[] = []
  const printer: RoundsPrinter = {
    isWanted: () => true,
    print: async ({ lines }) => void round.push(...lines),
    tell: () => undefined,
  }
  await printReceivedRounds(shop.locationId, printer)
  const ordered = items.map(({ id, variations }) => ({
    id: randomUUID(),
    item_id: id,
    variation_id: variations![0]!.id,
    quantity: 1,
  }))
  await openTicket({ items: ordered })
  await printReceivedRounds(shop.locationId, printer)
  const [ticket] = await list()

  const line_items = items.map(({ id, name }) => ({ itemId: id, name, quantity: 1, unitPrice: 0 }))
  const order = await placeOnlineOrder(shop.userId, { itemId: '' }, { line_items })
  const options = { businessOwnerId: shop.userId, locationId: shop.locationId }
  const web = await onlineOrderService.convertOnlineOrderToTicket(toOnlineOrder(order), options)

  const sale = { amount: 0, reference: 'CASH-1', clientTxnId: randomUUID(), isMoneyTaken: true }
  const payment = await storeCashPaymentInfo({ ...sale, cartItems })
  const stored = { payment, reference: sale.reference, amount: 0, paymentMethod: 'cash' }

  goOffline()
  const waitingId = await ticketService.saveTicketLocalFirst(anInput({ items: ordered }))

  const ways = {
    cart: cartItems,
    ticket: ticket!.items,
    'ticket in the cart': await withCatalogFacts(ticket!.items.map(toCartLine)),
    'ticket that waits to be sent': (await ticketService.findTicket(waitingId))!.items,
    'round of another register': round,
    'web order': web.printItems,
    'stored sale': await resolvePrintableCartItems({ cartItems: [] }, stored),
  }
  const made = ['Grill', 'Bar', 'Bar', '']
  expect(Object.entries(ways).map(([way, lines]) => [way, departmentsOf(lines)])).toEqual(
    Object.keys(ways).map((way) => [way, made]),
  )
})
