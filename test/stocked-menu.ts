import type { Account } from './backend'

/** What random evenings and days sell: `STOCK` of each dish, in one size. */
interface StockedDish {
  id: string
  variationId: string
  name: string
  price: number
}

const STOCK = 1000

export async function addMenu({ client }: Account, location_id: string, menu: readonly StockedDish[]) {
  const stocked = { location_id, track_stock: true, stock_quantity: STOCK }
  const items = menu.map(({ id, name, price }) => ({ ...stocked, id, name, price }))
  const variations = menu.map(({ id, variationId, price }) => ({
    ...stocked,
    id: variationId,
    item_id: id,
    name: 'Regular',
    is_default: true,
    price,
  }))
  await client.from('pos_items').insert(items).throwOnError()
  await client.from('pos_variations').insert(variations).throwOnError()
}

/** By dish, from what is left of each variation. */
export const goneUnits = (
  menu: readonly StockedDish[],
  stocks: readonly { id: string; stock: number }[],
): Record<string, number> =>
  Object.fromEntries(
    menu.map(({ name, variationId }) => [
      name,
      STOCK - (stocks.find(({ id }) => id === variationId)?.stock ?? 0),
    ]),
  )
