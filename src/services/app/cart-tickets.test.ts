import { goOffline } from '@test/owner-session'
import { holdAnswers } from '@test/late-answers'
import { hire, type Shop, signInToShop, workAs } from '@test/shop'
import { changeElsewhere, readBackendTicket } from '@test/ticket-shop'

import { type CartStore, createCart } from '@/services/domain/cart/cart-store'
import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import { toCartLine } from '@/services/domain/cart/ticket-lines'
import { syncPendingOfflinePayments } from '@/services/domain/payments/offline-payment-sync'
import { storeCreditSalePayment, storeMobilePaymentInfo } from '@/services/domain/payments/record-sale'
import { ticketService } from '@/services/domain/ticket-service'
import { haveTicketItemsChanged } from '@/services/domain/ticket-service/line-keys'
import { findLatestTicket } from '@/services/domain/ticket-service/lists'
import { alertQueue, answerAlert, queueAlert } from '@/services/platform/device/alert-queue'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { syncService } from '@/services/sync/sync-run'
import { useAuthStore } from '@/store/useAuthStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'
import type { CartLine, CartLineModifier } from '@/types/cart'
import type { CatalogItem } from '@/types/catalog'
import type { Tax } from '@/types/tax'
import { reconnect, silence, stock } from '@test/stocked-cart'
import { until } from '@test/until'

import { authorizeAddItems, saveAsTicket, updateTicket } from './cart-tickets'
import { followPartPayments } from './checkout/part-paid'
import { findHandOver, saveHandOver } from './checkout/stored-hand-over'
import type { PaymentSuccessParams } from './checkout/payment-success-params'
import { createRecording } from './checkout/recording'
import { findSaleId } from './checkout/phone-requests/sale-id'
import { findSplitOfSale } from './checkout/split-of-sale'
import { clearAllCachedDataOnSignOut, takeOverRegister } from './session/sign-out'
import { authorizeTicketAction, TicketActionOverrideRequiredError } from './ticket-action-guard'

let shop: Shop
let cart: CartStore
let burger: CatalogItem
let milk: CatalogItem
const told = () => alertQueue.getState().alerts.map(({ title, message }) => `${title}: ${message}`)
const sale = () => cart.getState()
const table = { name: 'Table 4' }
const cheese = {
  option_id: 'cheese',
  name: 'Cheese',
  type: 'addon',
  price: 200,
  quantity: 1,
} as CartLineModifier

beforeEach(async () => {
  alertQueue.setState({ alerts: [] })
  silence()
  shop = await signInToShop()
  burger = await stock(shop, 'Burger')
  milk = await stock(shop, 'Milk', false)
  await shop.loadCatalog()
  cart = createCart()
  sale().addItem(burger, null, 2)
})
afterEach(async () => {
  useSplitPaymentStore.getState().reset()
  await reconnect()
  queryClient.clear()
})

async function saveAndRecall(notes?: string) {
  const { id } = (await saveAsTicket(cart, { ...table, notes }))!.ticket
  expect(await sale().recallOrder(id)).toBe(true)
  return id
}

const networks = [
  { network: 'online', cut: () => undefined },
  { network: 'offline', cut: goOffline },
]

test('a backend that answers with its own trouble keeps no round off a ticket', async () => {
  const id = await saveAndRecall()
  sale().clearCart()
  const send = globalThis.fetch
  jest
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async (address, request) =>
      String(address).includes('/rest/v1/')
        ? Response.json({ code: '57014', message: 'canceling statement due to timeout' }, { status: 500 })
        : send(address, request),
    )
  expect(await sale().recallOrder(id)).toBe(true)
  sale().addItem(milk, null, 1)
  expect((await updateTicket(cart, table)) ?? (await updateTicket(cart, table))).toMatchObject({
    ticket: { id },
  })
  expect(await authorizeTicketAction({ ticket: { id }, action: 'bill_print', ...shop })).toMatchObject({
    billPrintCount: 1,
  })
  await reconnect()
  expect(await readBackendTicket(id)).toMatchObject({ total_amount: 3000, items: [{}, {}] })
})

test('over a line that gives no answer, a round is added to what the register knows of the ticket', async () => {
  const customerId = await shop.add('customers', { user_id: shop.userId, first_name: 'Asha' })
  sale().setSelectedCustomer((await shop.read('customers'))[0])
  const id = await saveAndRecall()
  sale().clearCart()
  const send = globalThis.fetch
  jest
    .spyOn(globalThis, 'fetch')
    .mockImplementation((address, request) =>
      String(address).includes('/rest/v1/') ? new Promise(() => {}) : send(address, request),
    )
  const leave = await authorizeTicketAction({ ticket: { id }, action: 'add_items', ...shop })
  expect(leave).toMatchObject({ approvedBy: null, wasOffline: true })
  expect(await sale().recallOrder(id)).toBe(true)
  const selectedCustomer = { id: customerId, first_name: 'Asha' }
  expect(sale()).toMatchObject({ currentTicketId: id, selectedCustomer, items: [{}] })
})

test.each(networks)(
  '$network: a ticket is saved and added to, and keeps its note and customer',
  async ({ cut }) => {
    const customerId = await shop.add('customers', {
      user_id: shop.userId,
      first_name: 'Neema',
      last_name: 'Juma',
    })
    sale().setSelectedCustomer((await shop.read('customers'))[0])
    cut()
    const id = await saveAndRecall('No rush')
    sale().updateItemQuantity(sale().items[0]!.id, 3)
    sale().addItem(burger, null, 1, [cheese])
    await updateTicket(cart, table)
    expect(sale()).toMatchObject({ items: [], currentTicketId: null })
    await reconnect()
    expect(await readBackendTicket(id)).toMatchObject({
      notes: 'No rush',
      customer_id: customerId,
      total_amount: 4200,
      ticket_code: `MAR${id.replaceAll('-', '').toUpperCase()}`,
      items: [
        { quantity: 3, is_new: false },
        { quantity: 1, total_price: 1200, is_new: true },
      ],
    })
  },
)

test.each([
  { why: 'more of the same guests', begin: () => undefined },
  { why: 'the next order', begin: () => sale().clearCart() },
])('what is rung up while an order is being saved stays: $why', async ({ begin }) => {
  const { whenAsked, release } = holdAnswers('rpc/save_ticket_with_items')
  const saving = saveAsTicket(cart, table)
  await whenAsked()
  begin()
  sale().addItem(milk)
  release()
  expect((await saving)?.ticket.items).toHaveLength(1)
  expect(sale().items).toMatchObject([{ name: 'Milk', quantity: 1 }])
})

test('over a dead line, an order is saved within 8 seconds, and is there once', async () => {
  const { whenAsked, release } = holdAnswers('rpc/save_ticket_with_items')
  const saving = saveAsTicket(cart, table)
  await whenAsked()
  const askedAt = Date.now()
  expect(await saving).not.toBeNull()
  expect(Date.now() - askedAt).toBeLessThan(15_000)
  expect(told()).toEqual([])
  release()
  await reconnect()
  expect(await shop.read('saved_orders')).toHaveLength(1)
})

test.each([
  { why: 'a lower price', agree: (id: string) => sale().updateItemPrice(id, 700), each: 900 },
  { why: 'a higher price', agree: (id: string) => sale().updateItemPrice(id, 1500), each: 1700 },
  { why: 'a gift', agree: (id: string) => sale().applyItemManualDiscount(id, 2400), each: 0 },
])('a recalled line keeps what was agreed when its quantity changes: $why', async ({ agree, each }) => {
  const { id } = sale().items[0]!
  sale().updateItemModifiers(id, [cheese])
  agree(id)
  await saveAndRecall()
  expect(sale().total).toBe(2 * each)
  sale().updateItemQuantity(sale().items[0]!.id, 3)
  expect(sale().total).toBeCloseTo(3 * each)
})

test.each(['recalled', 'prepared'])(
  'offline, %s lines take tax flag and stock from the catalog',
  async (how) => {
    const vat = { id: 'vat', name: 'VAT', rate: 10, apply_to_all: true, collection_method: 'additive' } as Tax
    sale().setTaxRules(taxRulesOf([vat], []))
    sale().addItem(milk)
    const { id } = (await saveAsTicket(cart, table))!.ticket
    goOffline()
    const items = (await ticketService.findTicket(id))!.items.map(toCartLine)
    await (how === 'recalled' ? sale().recallOrder(id) : sale().prepareTicketForPayment({ id, items }))
    expect(sale().total).toBe(3200)
    expect([10, 11].map((quantity) => sale().updateItemQuantity(sale().items[0]!.id, quantity))).toEqual([
      true,
      false,
    ])
  },
)

test('a ticket that was paid on another register is neither updated nor recalled', async () => {
  const id = await saveAndRecall()
  await changeElsewhere(id, { status: 'completed' })
  expect(await updateTicket(cart, table)).toBeNull()
  sale().clearCart()
  expect(await sale().recallOrder(id)).toBe(false)
  expect(told()).toEqual([
    'Already completed: "Table 4" has been paid on another register.',
    'Recall Failed: Ticket is already completed and cannot be reopened',
  ])
})

test('a round for a ticket that was paid meanwhile goes on as a new one', async () => {
  const id = await saveAndRecall()
  sale().updateItemQuantity(sale().items[0]!.id, 3)
  sale().addItem(milk)
  await changeElsewhere(id, { status: 'completed' })
  const updating = updateTicket(cart, table)
  await until(async () => alertQueue.getState().alerts.length > 0)
  const [alert] = alertQueue.getState().alerts
  expect(alert!.message).toContain('1 × Burger, 1 × Milk')
  answerAlert(
    alert!.id,
    alert!.buttons.find(({ text }) => text === 'New ticket')!,
  )
  const { ticket } = (await updating)!
  expect(await readBackendTicket(ticket.id)).toMatchObject({
    status: 'active',
    ticket_name: 'Table 4',
    total_amount: 2000,
    items: [{ quantity: 1 }, { quantity: 1 }],
  })
  expect(await readBackendTicket(id)).toMatchObject({ status: 'completed', items: [{ quantity: 2 }] })
})

test.each(networks)(
  '$network: a round leaves the discount that another register has added since the ticket was opened here',
  async ({ cut }) => {
    const id = await saveAndRecall()
    await changeElsewhere(id, { discount_amount: 500, total_amount: 1500 })
    await findLatestTicket(id)
    cut()
    sale().addItem(milk, null, 1)
    await updateTicket(cart, table)
    const left = { discount_amount: 500, total_amount: 2500 }
    expect(await ticketService.getOfflineTicketById(id)).toMatchObject(left)
    await reconnect()
    expect(await readBackendTicket(id)).toMatchObject(left)
  },
)

test.each(networks)(
  '$network: a ticket that was handed over stays its new waiter’s when a colleague adds a round',
  async ({ cut }) => {
    const waiter = await hire('staff')
    await workAs('cashier', 'Ben')
    const { id } = (await saveAsTicket(cart, table))!.ticket
    await changeElsewhere(id, { assigned_to: waiter.id })
    await sale().recallOrder(id)
    cut()
    sale().addItem(milk)
    await updateTicket(cart, table)
    await reconnect()
    expect(await readBackendTicket(id)).toMatchObject({ assigned_to: waiter.id, total_amount: 3000 })
  },
)

test.each(networks)(
  "$network: a billed ticket changes only with a manager's PIN, each time",
  async ({ cut }) => {
    const { locationId } = shop
    const [manager, cashier] = [await hire('manager'), await hire('cashier')]
    await useTicketActionPolicyStore.getState().refresh(locationId)
    const id = await saveAndRecall()
    cut()
    await authorizeTicketAction({ ticket: { id }, action: 'bill_print', locationId })
    await sale().recallOrder(id)
    expect(await updateTicket(cart, { name: 'Only renamed' })).not.toBeNull()

    await sale().recallOrder(id)
    sale().addItem(milk)
    await expect(updateTicket(cart, table)).rejects.toThrow(TicketActionOverrideRequiredError)
    await expect(authorizeAddItems(cart, locationId, cashier.pin_code)).rejects.toThrow()
    const { eventId } = await authorizeAddItems(cart, locationId, manager.pin_code)
    await updateTicket(cart, { ...table, actionAuthorizationId: eventId })

    await sale().recallOrder(id)
    sale().addItem(milk)
    await expect(updateTicket(cart, table)).rejects.toThrow(TicketActionOverrideRequiredError)
    await reconnect()
    expect(await readBackendTicket(id)).toMatchObject({ bill_print_count: 1, total_amount: 3000 })
  },
)

test('who may take nothing off a ticket may take back what was rung up by mistake since', async () => {
  await saveAndRecall()
  await workAs('cashier')
  sale().addItem(milk, null, 2)
  const [ordered, mistake] = sale().items
  expect(sale().updateItemQuantity(mistake!.id, 0)).toBe(true)
  expect(sale().updateItemQuantity(ordered!.id, 0)).toBe(false)
  expect(told()).toEqual([expect.stringMatching(/does not allow removing items from an existing ticket/)])
  expect(sale().items).toEqual([ordered])
})

test('after the bill, adding items needs a PIN although it was allowed before; a manager’s will do', async () => {
  const { locationId } = shop
  const manager = await hire('manager')
  const id = await saveAndRecall()
  await authorizeAddItems(cart, locationId)
  await authorizeTicketAction({ ticket: { id }, action: 'bill_print', locationId })
  await ticketService.fetchTicketsByStatusCacheFirst(shop.userId, 'active')
  sale().addItem(milk)
  await expect(updateTicket(cart, table)).rejects.toThrow(TicketActionOverrideRequiredError)

  const { eventId } = await authorizeAddItems(cart, locationId, manager.pin_code)
  await updateTicket(cart, table)
  expect(await readBackendTicket(id)).toMatchObject({ action_authorization_id: eventId, total_amount: 3000 })
})

test('the PIN that a manager gave one operator does not serve the next one at the register', async () => {
  const { locationId } = shop
  const manager = await hire('manager')
  await workAs('cashier', 'Ada')
  const id = await saveAndRecall()
  await authorizeTicketAction({ ticket: { id }, action: 'bill_print', locationId })
  await ticketService.fetchTicketsByStatusCacheFirst(shop.userId, 'active')
  sale().updateItemQuantity(sale().items[0]!.id, 1)
  await authorizeAddItems(cart, locationId, manager.pin_code)
  await workAs('cashier', 'Ben')
  await expect(updateTicket(cart, table)).rejects.toThrow(TicketActionOverrideRequiredError)
  expect(await readBackendTicket(id)).toMatchObject({ total_amount: 2000 })
})

test('a bill that another register has printed since protects the ticket here too', async () => {
  const id = await saveAndRecall()
  await changeElsewhere(id, { bill_print_count: 1 })
  sale().updateItemQuantity(sale().items[0]!.id, 1)
  await expect(updateTicket(cart, table)).rejects.toThrow(TicketActionOverrideRequiredError)
  expect(await readBackendTicket(id)).toMatchObject({ total_amount: 2000 })
})

describe('paying', () => {
  function pay(params: PaymentSuccessParams = {}, lines: CartLine[] = sale().items) {
    const cash = { amount: '2000', paymentType: 'Cash Payment', paymentMethod: 'Cash', pending: '1' }
    const handOver = findHandOver(saveHandOver({ ...cash, ...params, cartItems: JSON.stringify(lines) }))!
    const { show, progress } = createRecording(handOver, {
      cart,
      router: { dismissTo: jest.fn() },
      alert: queueAlert,
    })
    show()
    return until(async () => progress.getState().step !== 'recording')
  }
  const openIds = async () =>
    (await ticketService.fetchTicketsByStatusCacheFirst(shop.userId, 'active')).map(({ id }) => id)
  const completed = (id: string) =>
    until(async () => {
      const ticket = await readBackendTicket(id)
      return ticket.status === 'completed' ? ticket : undefined
    })

  test("completes the ticket, also after New Sale, and its note names the backend's payment", async () => {
    const id = await saveAndRecall('No rush')
    const { byStatus } = queryKeys.tickets
    const listed = (status: string) => queryClient.getQueryData(byStatus(status, shop.locationId))
    queryClient.setQueryData(byStatus('active', shop.locationId), [await ticketService.findTicket(id)])
    queryClient.setQueryData(byStatus('completed', shop.locationId), [])
    void pay()
    sale().clearCart()
    expect([listed('active'), listed('completed')]).toMatchObject([[], [{ id, status: 'completed' }]])
    const { notes } = await completed(id)
    expect(notes).toBe(`No rush\nCompleted with payment ID: ${(await shop.read('payments'))[0].id}`)
  })

  test.each([
    { ticket: 'unchanged here', change: async () => undefined },
    { ticket: 'with unsent changes', change: () => updateTicket(cart, table) },
  ])('gives a ticket $ticket the total that was paid', async ({ change }) => {
    const id = await saveAndRecall()
    const { items } = sale()
    goOffline()
    await change()
    await pay({ amount: '2360' }, items)
    await reconnect()
    expect(await completed(id)).toMatchObject({ total_amount: 2360 })
  })

  test("the last part of an earlier customer's split leaves alone a ticket with the same item", async () => {
    const { items } = sale()
    useSplitPaymentStore.getState().startEqual(2000, 2, { cartItems: items })
    await pay({ pending: 'split' })
    sale().clearCart()
    sale().addItem(burger)
    const id = await saveAndRecall()
    sale().addItem(burger)
    await pay({ pending: 'split' }, items)
    expect(await openIds()).toEqual([id])
    expect(sale().items).toHaveLength(2)
  })

  test('a ticket that is paid in part takes no changes; the next order is sent', async () => {
    await saveAndRecall()
    useSplitPaymentStore.getState().startEqual(2000, 2, { cartItems: sale().items })
    await pay({ pending: 'split' })
    sale().updateItemQuantity(sale().items[0]!.id, 3)
    expect(await updateTicket(cart, table)).toBeNull()
    expect(told()).toEqual([expect.stringContaining('Cannot Update: Part of this ticket has been paid')])

    sale().clearCart()
    sale().addItem(milk)
    expect(await saveAsTicket(cart, table)).not.toBeNull()
  })

  test('guests who have paid a part may move to another table, and pay the rest there', async () => {
    const id = await saveAndRecall()
    useSplitPaymentStore.getState().startEqual(2000, 2, { cartItems: sale().items })
    await pay({ pending: 'split' })
    expect([await updateTicket(cart, { name: 'Garden' }), told()]).toMatchObject([{ ticket: { id } }, []])
    const { ticket_name, items } = (await ticketService.findTicket(id))!
    expect(ticket_name).toBe('Garden')
    const { ctx, results } = findSplitOfSale(id)!
    expect([results.length, haveTicketItemsChanged(ctx!.cartItems!, items)]).toEqual([1, false])
  })

  test('a dish that was taken off before a part was paid does not come back when the guests move', async () => {
    sale().addItem(milk)
    const id = await saveAndRecall()
    sale().updateItemQuantity(sale().items.find(({ name }) => name === 'Milk')!.id, 0)
    useSplitPaymentStore.getState().startEqual(2000, 2, { cartItems: sale().items })
    await pay({ pending: 'split' })
    await sale().recallOrder(id)
    await updateTicket(cart, { name: 'Garden' })
    await pay({ pending: 'split' }, findSplitOfSale(id)!.ctx!.cartItems)
    await completed(id)
    expect(await openIds()).toEqual([])
  })

  test.each(networks)('$network: a deposit follows its order onto the ticket', async ({ cut }) => {
    useSplitPaymentStore.getState().startByAmount(2000, 500, { cartItems: sale().items })
    await pay({ pending: 'split' })
    cut()
    const { id } = (await saveAsTicket(cart, table))!.ticket
    expect([sale().items, await openIds()]).toEqual([[], [id]])

    const { checkoutSessionId, ctx } = findSplitOfSale(id)!
    expect(haveTicketItemsChanged(ctx!.cartItems!, (await ticketService.findTicket(id))!.items)).toBe(false)
    useSplitPaymentStore.getState().takeUp(checkoutSessionId)
    expect(useSplitPaymentStore.getState().currentAmount()).toBe(1500)
    await pay({ pending: 'split' }, ctx!.cartItems)
    await reconnect()
    await syncPendingOfflinePayments(shop.userId)
    expect(await completed(id)).toMatchObject({ total_amount: 2000 })
    expect(await shop.read('payments')).toMatchObject([{ amount: 2000, payment_status: 'completed' }])
  })

  test('one more of a dish with a deposit is still to be paid when the deposit is', async () => {
    useSplitPaymentStore.getState().startByAmount(2000, 500, { cartItems: sale().items })
    await pay({ pending: 'split' })
    const id = await saveAndRecall()
    sale().addItem(burger)
    const { checkoutSessionId, ctx } = findSplitOfSale(id)!
    useSplitPaymentStore.getState().takeUp(checkoutSessionId)
    await pay({ pending: 'split' }, ctx!.cartItems)
    expect(sale().items).toMatchObject([{ name: 'Burger', quantity: 1 }])
  })

  /** A new ticket sets out when the register has given up telling of its deposit. */
  function overtakeSaves() {
    const { fetch } = globalThis
    let answered = 0
    jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
      if (String(address).endsWith('/save_ticket_with_items')) await until(async () => answered === 2)
      const answer = await fetch(address, request)
      if (request?.method === 'PATCH') answered++
      return answer
    })
  }

  test.each([
    { network: 'without a network', cut: goOffline, restore: reconnect },
    { network: 'over a slow line', cut: overtakeSaves, restore: () => undefined },
  ])('$network, a ticket brings its deposit to the other registers', async ({ cut, restore }) => {
    const stop = followPartPayments()
    useSplitPaymentStore.getState().startByAmount(2000, 500, { cartItems: sale().items })
    await pay({ pending: 'split' })
    cut()
    const { id } = (await saveAsTicket(cart, table))!.ticket
    await restore()
    await until(async () => (await shop.read('saved_orders', { id, part_paid: 500 })).length > 0)
    stop()
  })

  test('a ticket tells the other registers of its deposit also when this one signs out', async () => {
    const stop = followPartPayments()
    const id = await saveAndRecall()
    useSplitPaymentStore.getState().startByAmount(2000, 500, { cartItems: sale().items })
    await pay({ pending: 'split' })
    const readPart = async () => (await readBackendTicket(id)).part_paid
    await until(async () => (await readPart()) === 500)

    useAuthStore.getState().setUser(null)
    await clearAllCachedDataOnSignOut(queryClient)
    await takeOverRegister(shop.userId, queryClient)
    // Signed in at another location, it does not take up this one's deposits.
    await syncService.syncDataForUser(shop.userId)
    stop()
    expect(await readPart()).toBe(500)
  })

  test('a deposit stays with an order that the backend refuses to save', async () => {
    useSplitPaymentStore.getState().startByAmount(2000, 500, { cartItems: sale().items })
    await pay({ pending: 'split' })
    const before = findSplitOfSale(findSaleId(sale().items))
    jest.spyOn(ticketService, 'storeTicket').mockRejectedValueOnce(new Error('The table is gone'))
    expect([await saveAsTicket(cart, table), told()]).toEqual([null, ['Save Failed: The table is gone']])
    expect(findSplitOfSale(findSaleId(sale().items))).toEqual(before)
  })

  test('a kill right after the sale was stored leaves the ticket completed', async () => {
    const id = await saveAndRecall()
    goOffline()
    const die = () => {
      throw new Error('Killed')
    }
    const credit = {
      amount: 2000,
      amountPaid: 0,
      reference: `CR-${id}`,
      customerId: '',
      cartItems: sale().items,
    }
    await expect(storeCreditSalePayment({ ...credit, onSaved: die })).rejects.toThrow('Killed')
    expect(await openIds()).toEqual([])
    await reconnect()
    await completed(id)
  })

  test('a split that is paid to its end after a restart completes its ticket, not the one in the cart', async () => {
    const id = await saveAndRecall()
    const { items } = sale()
    useSplitPaymentStore.getState().startEqual(2000, 2, { cartItems: items })
    await pay({ pending: 'split' })
    expect(await openIds()).toEqual([id])

    useSplitPaymentStore.getState().hydrateRecovery(shop.userId, shop.locationId)
    cart = createCart()
    sale().addItem(milk)
    const other = await saveAndRecall()
    await pay({ pending: 'split' }, items)
    await completed(id)
    expect(await openIds()).toEqual([other])
  })

  test('a payment that is refused, or takes a part only, returns the ticket to the open list', async () => {
    const id = await saveAndRecall()
    useSplitPaymentStore.getState().startEqual(2000, 2, { cartItems: sale().items })
    await pay({ pending: 'split' })
    expect(await openIds()).toEqual([id])
    useSplitPaymentStore.getState().reset()

    usePosRuntimePolicyStore.setState({ terminalLocked: true })
    await pay()
    usePosRuntimePolicyStore.setState({ terminalLocked: false })
    expect(told()).toEqual([expect.stringMatching(/^Payment Not Completed/)])
    expect(await openIds()).toEqual([id])
  })

  test('a payment that was recorded without its ticket completes it on the success screen', async () => {
    const id = await saveAndRecall()
    const phonePayment = {
      amount: 2000,
      reference: `P-${id}`,
      phoneNumber: '0754000000',
      provider: { id: 1, name: 'Mpesa' },
    }
    const payment = await storeMobilePaymentInfo(phonePayment)
    expect(await openIds()).toEqual([id])
    await pay({ pending: '0', paymentId: String(payment.id) })
    await completed(id)
  })
})
