import { screen, waitFor } from '@testing-library/react-native'

import { press } from './render-screen'
import { signInToShop } from './shop'

/** A signed-in restaurant that serves pilau at 5,000. */
export async function openRestaurant() {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  const shop = await signInToShop()
  const here = { user_id: shop.userId, location_id: shop.locationId }
  const department_id = await shop.add('pos_departments', { ...here, name: 'Grill' })
  const item_id = await shop.add('pos_items', { ...here, name: 'Pilau', price: 5000, department_id })
  const variation_id = await shop.add('pos_variations', { ...here, item_id, name: 'Large', price: 5000 })

  const addLine = (saved_order_id: string, over: object = {}) =>
    shop.add('saved_order_items', {
      saved_order_id,
      item_id,
      variation_id,
      location_id: shop.locationId,
      quantity: 2,
      price_per_unit: 5000,
      total_price: 10_000,
      ...over,
    })

  /** An open ticket with two plates. Gives its id. */
  async function addTicket(ticket_name: string, over: object = {}, line: object = {}) {
    const id = await shop.add('saved_orders', { ...here, ticket_name, total_amount: 10_000, ...over })
    await addLine(id, line)
    return id
  }

  const ware = { itemId: item_id, variationId: variation_id }
  return { ...shop, here, ware, departmentId: department_id, addLine, addTicket }
}

export const openCard = (title: string) => press(new RegExp(`^${title}, `))

/** Waits until the board shows just these tickets. */
export const expectCards = (...titles: string[]) =>
  waitFor(() => {
    const heads = screen.queryAllByRole('button', { name: /, (LOC|ONL)\w{3}$/ })
    expect(heads.map(({ props }) => props.accessibilityLabel.split(', ')[0])).toEqual(titles)
  })

export const expectGone = (text: string | RegExp) =>
  waitFor(() => expect(screen.queryAllByText(text).length).toBe(0))

export async function enterPin(pin: string): Promise<void> {
  await screen.findByText('Override required')
  for (const digit of pin) await press(digit)
}
