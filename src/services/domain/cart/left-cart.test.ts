import '@test/register-settings'

import { anItem, aVariation } from '@test/catalog'
import { createCart } from './cart-store'
import { leaveCart, takeLeftCart } from './left-cart'

const MINUTE = 60_000
const place = ['asha', 'harbour'] as const

function openPage() {
  const cart = createCart()
  takeLeftCart(cart, ...place)
  return { cart, leave: () => leaveCart(cart, ...place) }
}

beforeEach(() => jest.useFakeTimers())

test('the next page goes on with the sale, and only with one that is still under way', () => {
  const first = openPage()
  const { addItem, applyPresetDiscount, getNewTicketId } = first.cart.getState()
  addItem(anItem({ name: 'Tea', variations: [aVariation({ price: 100 })] }))
  applyPresetDiscount({ id: 'regulars', name: 'Regulars', type: 'percentage', amount: 10 })
  const ticketId = getNewTicketId()
  first.leave()

  jest.advanceTimersByTime(MINUTE)
  const second = openPage()
  const { items, updateItemQuantity } = second.cart.getState()
  updateItemQuantity(items[0]!.id, 2)
  expect(second.cart.getState()).toMatchObject({ total: 180, discount: { id: 'regulars' } })
  expect(second.cart.getState().getNewTicketId()).toBe(ticketId)

  second.cart.getState().clearCart()
  second.leave()
  expect(openPage().cart.getState().items).toEqual([])
})

test('the next day begins with an empty cart', () => {
  const { cart, leave } = openPage()
  cart.getState().addItem(anItem())
  leave()
  jest.advanceTimersByTime(6 * MINUTE)
  expect(openPage().cart.getState().items).toEqual([])
})
