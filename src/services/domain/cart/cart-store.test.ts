import '@test/register-settings'

import { alertQueue } from '@/services/platform/device/alert-queue'
import { appEvents } from '@/services/platform/events'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { listSplits, useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { CartCustomer, CartLineModifier } from '@/types/cart'
import type { CatalogItem, ItemVariation } from '@/types/catalog'
import type { Tax } from '@/types/tax'

import { anItem, aVariation } from '@test/catalog'
import { aMember, aRole, aSession } from '@test/team'
import { createCart } from './cart-store'
import { taxRulesOf } from './cart-totals'

const option = (option_id: string, price = 2): CartLineModifier => ({
  option_id,
  group_id: 'extras',
  group_name: 'Extras',
  type: 'addon',
  name: `Option ${option_id}`,
  price,
  quantity: 1,
})

const chapati = (
  { track_stock, ...over }: Partial<ItemVariation> = {},
  item: Partial<CatalogItem> = {},
): CatalogItem =>
  anItem({
    variations: [aVariation({ id: 'V', price: 10, stock_quantity: 50, track_stock, ...over })],
    ...item,
  })

/** What the cashier was told since the last call. */
function takeAlerts() {
  const { alerts } = alertQueue.getState()
  alertQueue.setState({ alerts: [] })
  return alerts.map(({ title, message }) => [title, message])
}

const goods = (cart: ReturnType<typeof createCart>) =>
  cart.getState().items.map(({ id, quantity, totalPrice }) => [id, quantity, totalPrice])

const initialSettings = useCheckoutSettingsStore.getInitialState()

beforeEach(() => {
  useCheckoutSettingsStore.setState(initialSettings)
  useTeamStore.getState().clearTeamData()
  takeAlerts()
})

test('an add joins the line of the same variation and options, in any order', () => {
  const cart = createCart()
  const { addItem } = cart.getState()
  const item = chapati()
  addItem(item, null, 1, [option('b'), option('a')])
  addItem(item, item.variations![0], 1, [option('a'), option('b')])
  addItem(item)
  addItem(item, null, 2, [])
  expect(goods(cart)).toEqual([
    ['V::a,b', 2, 28],
    ['V', 3, 30],
  ])
})

test('an option taken twice makes another line than the same option taken once', () => {
  const cart = createCart()
  for (const quantity of [1, 2, 2])
    cart.getState().addItem(chapati(), null, 1, [{ ...option('a'), quantity }])
  expect(goods(cart)).toEqual([
    ['V::a', 1, 12],
    ['V::a#2', 2, 28],
  ])
})

test('what follows an emptied cart is another sale: without the customer and the discount of the last', () => {
  const cart = createCart()
  const { addItem, applyPresetDiscount, setSelectedCustomer, updateItemQuantity } = cart.getState()
  addItem(chapati())
  setSelectedCustomer({ id: 'asha', first_name: 'Asha' } as CartCustomer)
  applyPresetDiscount({ id: 'staff', name: 'Staff', type: 'percentage', amount: 50 })
  updateItemQuantity('V', 0)
  addItem(chapati())
  expect(cart.getState()).toMatchObject({ selectedCustomer: null, discount: null, total: 10 })
})

test('after its options have changed, a line takes only what it now holds', () => {
  const cart = createCart()
  const { addItem, updateItemModifiers } = cart.getState()
  const item = chapati()
  addItem(item, null, 1, [option('a')])
  updateItemModifiers('V::a', [option('c', 5)])
  addItem(item, null, 1, [option('a')])
  addItem(item, null, 1, [option('c', 5)])
  updateItemModifiers('V::a', [])
  addItem(item)
  expect(goods(cart)).toEqual([
    ['V::a', 3, 30],
    ['V::a#2', 1, 12],
  ])
  expect(cart.getState().items[0]!.modifiers).toBeUndefined()
})

test('what is added after a change of price costs the new one, what was there the old one', () => {
  const cart = createCart()
  const { addItem, updateItemPrice } = cart.getState()
  addItem(chapati())
  addItem(chapati({ price: 12 }), null, 2)
  expect(goods(cart)).toEqual([
    ['V', 1, 10],
    ['V#2', 2, 24],
  ])
  updateItemPrice('V', 8)
  addItem(chapati({ price: 12 }))
  expect(goods(cart)[0]).toEqual(['V', 2, 16])

  for (const price of [2, 3]) addItem(chapati(), null, 1, [option('a', price)])
  expect(goods(cart).slice(2)).toEqual([
    ['V::a', 1, 12],
    ['V::a#2', 1, 13],
  ])
})

test('a line of a ticket keeps the total that it came with', () => {
  const cart = createCart()
  const item = chapati()
  cart.getState().addItem(item)
  const [line] = cart.getState().items
  cart.setState({ items: [{ ...line!, id: 'from-a-ticket', totalPrice: 7 }] })
  cart.getState().addItem(item)
  expect(goods(cart)).toEqual([
    ['from-a-ticket', 1, 7],
    ['V', 1, 10],
  ])
})

test('a line tells the catalog, the kitchen and the payment what it holds', () => {
  usePOSDataStore.setState({
    activeDepartments: [{ id: 'D', name: 'Bakery', user_id: 'U', is_active: true }],
  })
  const cart = createCart()
  const item = chapati({ name: 'Large', barcode: '12345670' }, { id: 'I', department_id: 'D', barcode: '1' })
  cart.getState().addItem(item, null, 2.9, [option('a')])
  expect(cart.getState().items[0]).toMatchObject({
    item_id: 'I',
    variation_id: 'V',
    variationName: 'Large',
    quantity: 2,
    price: 10,
    modifiersTotal: 2,
    department_id: 'D',
    department_name: 'Bakery',
    barcode: '12345670',
    variationInfo: { id: 'V', name: 'Large', price: 10, stock_quantity: 50 },
  })
})

test('taps that come before the screen is drawn again all count', () => {
  const cart = createCart()
  const shown = cart.getState()
  shown.addItem(chapati())
  shown.addItem(chapati())
  shown.addItem(chapati({ id: 'W' }))
  expect(goods(cart)).toEqual([
    ['V', 2, 20],
    ['W', 1, 10],
  ])
})

test('lines that a change leaves alone stay the same objects', () => {
  const cart = createCart()
  const { addItem, updateItemQuantity } = cart.getState()
  addItem(chapati())
  addItem(chapati({ id: 'W' }))
  const [first, second] = cart.getState().items
  updateItemQuantity('W', 3)
  expect(cart.getState().items[0]).toBe(first)
  expect(cart.getState().items[1]).not.toBe(second)
})

describe('stock', () => {
  test.each([
    { why: 'tracked, by default', tracked: undefined, itemTracked: undefined, refused: true },
    { why: 'the variation is not tracked', tracked: 0, itemTracked: true, refused: false },
    { why: 'the item is not tracked', tracked: true, itemTracked: false, refused: false },
  ])('$why', ({ tracked, itemTracked, refused }) => {
    const cart = createCart()
    const item = chapati(
      { stock_quantity: 0, track_stock: tracked as boolean },
      { track_stock: itemTracked as boolean },
    )
    expect(cart.getState().addItem(item)).toBe(!refused)
  })

  test.each([
    { stock: 2, message: 'Only 2 units are available for Chapati.' },
    { stock: 1, message: 'Only 1 unit is available for Chapati.' },
    { stock: 0, message: 'Chapati is out of stock.' },
  ])('$stock in stock sell $stock, and no more unless that is allowed', ({ stock, message }) => {
    const cart = createCart()
    const { addItem, updateItemQuantity } = cart.getState()
    const item = chapati({ stock_quantity: stock })
    expect(addItem(item, null, stock)).toBe(stock > 0)
    expect(addItem(item)).toBe(false)
    expect(takeAlerts()).toEqual([['Insufficient stock', message]])
    expect(cart.getState().total).toBe(stock * 10)

    useCheckoutSettingsStore.getState().setAllowOutOfStockSales(true)
    expect(addItem(item)).toBe(true)
    expect(updateItemQuantity('V', 9)).toBe(true)
    expect(takeAlerts()).toEqual([])
  })

  test('a changed quantity is compared with the stock by its whole part', () => {
    const cart = createCart()
    const { addItem, updateItemQuantity } = cart.getState()
    addItem(chapati({ stock_quantity: 2 }))
    expect(updateItemQuantity('V', 3)).toBe(false)
    expect(takeAlerts()).toHaveLength(1)
    expect(updateItemQuantity('V', 2.5)).toBe(true)
    expect(goods(cart)).toEqual([['V', 2.5, 25]])
  })
})

test('an item that cannot be sold is refused with a word', () => {
  jest.spyOn(console, 'error').mockImplementation()
  const { addItem } = createCart().getState()
  expect(addItem(chapati({}, { variations: [] }))).toBe(false)
  expect(takeAlerts()).toEqual([['Error', 'Could not add Chapati. Variation details missing.']])
  expect(addItem(chapati(), null, 0.9)).toBe(false)
  expect(takeAlerts()).toEqual([])
})

describe('discounts and prices of a line', () => {
  const percent = { id: 'D', name: 'Tenth', type: 'percentage', amount: 10 } as const
  const money = { id: 'M', name: 'Five off', type: 'amount', amount: 5 } as const

  test('a discount follows the quantity and the price', () => {
    const cart = createCart()
    const { addItem, applyItemDiscount, updateItemQuantity, updateItemPrice } = cart.getState()
    const item = chapati()
    addItem(item, null, 3, [option('a')])
    applyItemDiscount('V::a', percent)
    expect(cart.getState().total).toBeCloseTo(32.4)
    updateItemQuantity('V::a', 4)
    expect(cart.getState().items[0]!.itemDiscount!.discountAmount).toBeCloseTo(4.8)
    expect(cart.getState().total).toBeCloseTo(43.2)

    addItem(item)
    updateItemPrice('V', 8)
    applyItemDiscount('V', money)
    expect(goods(cart)[1]).toEqual(['V', 1, 3])
    addItem(item)
    expect(goods(cart)[1]).toEqual(['V', 2, 11])
  })

  test('no discount takes more than the line, and a line has one', () => {
    const cart = createCart()
    const { addItem, applyItemManualDiscount, applyItemDiscount, ...change } = cart.getState()
    addItem(chapati(), null, 3)
    applyItemManualDiscount('V', 45)
    expect(cart.getState().items[0]).toMatchObject({ manualDiscountAmount: 30, totalPrice: 0 })
    change.updateItemQuantity('V', 2)
    expect(cart.getState().items[0]).toMatchObject({ manualDiscountAmount: 20, totalPrice: 0 })
    applyItemDiscount('V', money)
    expect(cart.getState().items[0]).toMatchObject({ manualDiscountAmount: undefined, totalPrice: 15 })
    applyItemManualDiscount('V', -4)
    expect(cart.getState().items[0]).toMatchObject({ itemDiscount: undefined, totalPrice: 20 })
    applyItemManualDiscount('V', 4)
    change.removeItemDiscount('V')
    expect(cart.getState().items[0]).toMatchObject({ manualDiscountAmount: undefined, totalPrice: 20 })
  })

  test.each(['updateItemQuantity', 'updateItemPrice'] as const)(
    'a manual discount is whole again after %s with the first digit of a larger number',
    (update) => {
      const cart = createCart()
      cart.getState().addItem(chapati(), null, 10)
      cart.getState().applyItemManualDiscount('V', 45)
      for (const typed of [1, 10]) cart.getState()[update]('V', typed)
      expect(cart.getState()).toMatchObject({ total: 55, items: [{ manualDiscountAmount: 45 }] })
    },
  )

  test('the cart discount is at most what the lines come to, also when they shrink, and is whole again when they grow', () => {
    const cart = createCart()
    const { addItem, applyDiscount, updateItemQuantity } = cart.getState()
    addItem(chapati(), null, 3)
    applyDiscount(100)
    expect(cart.getState()).toMatchObject({ discountAmount: 30, total: 0 })
    applyDiscount(15)
    updateItemQuantity('V', 1)
    expect(cart.getState()).toMatchObject({ discountAmount: 10, total: 0 })
    updateItemQuantity('V', 4)
    expect(cart.getState()).toMatchObject({ discountAmount: 15, total: 25 })
  })

  test.each(['percentage', 'variable_percentage'] as const)('a %s on the cart follows its lines', (type) => {
    const cart = createCart()
    const { addItem, applyPresetDiscount, clearCart, updateItemQuantity } = cart.getState()
    addItem(chapati({ price: 5000 }))
    applyPresetDiscount({ id: 'staff', name: 'Staff', type, amount: 10 })
    updateItemQuantity('V', 4)
    expect(cart.getState()).toMatchObject({ discountAmount: 2000, total: 18_000 })
    clearCart()
    addItem(chapati())
    expect(cart.getState()).toMatchObject({ discount: null, discountAmount: 0, total: 10 })
  })
})

test('a line of an open ticket goes only with the permission for it', () => {
  const cart = createCart()
  const { addItem, updateItemQuantity } = cart.getState()
  const clockIn = (mayDelete: boolean) => {
    const role = aRole({ permissions: { pos: { delete: mayDelete } } })
    const session = aSession()
    useTeamStore.setState({ jobRoles: [role], teamPinValidated: true, sessionReadiness: 'ready' })
    useTeamStore.getState().setActiveTeamContext(session, aMember({ job_role_id: role.id }))
  }
  clockIn(false)
  addItem(chapati())
  addItem(chapati({ id: 'W' }))
  expect(updateItemQuantity('W', 0)).toBe(true)

  cart.setState({ currentTicketId: 'T' })
  expect(updateItemQuantity('V', 0)).toBe(false)
  const message = 'Your assigned role does not allow removing items from an existing ticket.'
  expect(takeAlerts()).toEqual([['Permission required', message]])
  clockIn(true)
  expect(updateItemQuantity('V', 0)).toBe(true)
  expect(updateItemQuantity('V', 0)).toBe(false)
  expect(goods(cart)).toEqual([])
})

test('clearing forgets the sale, its customer and its ticket; its split waits', () => {
  const cart = createCart()
  const cleared = jest.fn()
  const stop = appEvents.on('CART_CLEARED', cleared)
  const { addItem, clearCart } = cart.getState()
  const split = useSplitPaymentStore.getState()
  addItem(chapati(), null, 5)
  cart.setState({ currentTicketId: 'T', customerNote: 'No salt', discountAmount: 5 })
  split.startEqual(50, 2, { cartItems: cart.getState().items })
  clearCart()
  stop()
  expect(cleared).toHaveBeenCalledTimes(1)
  expect(cart.getState()).toMatchObject({
    items: [],
    total: 0,
    discountAmount: 0,
    customerNote: '',
    currentTicketId: null,
  })
  expect(useSplitPaymentStore.getState().isActive).toBe(false)

  split.startEqual(50, 2, {})
  split.commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash Payment' })
  clearCart()
  expect(listSplits()).toMatchObject([{ totalAmount: 50 }, { results: [{ amount: 25 }] }])
  split.reset()
})

test('taxes that are read again leave the sale that is being paid as it is, unless they have changed', () => {
  const levyOf = (rate: number) =>
    taxRulesOf(
      [{ id: 'levy', name: 'Levy', rate, apply_to_all: true, collection_method: 'additive' } as Tax],
      [],
    )
  const cart = createCart()
  const { addItem, setTaxRules } = cart.getState()
  setTaxRules(levyOf(10))
  addItem(chapati())
  const { items } = cart.getState()
  setTaxRules(levyOf(10))
  expect(cart.getState().items).toBe(items)
  setTaxRules(levyOf(20))
  expect(cart.getState().total).toBe(12)
})
