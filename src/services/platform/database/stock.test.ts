import { randomUUID } from 'node:crypto'

import { getPendingSyncItems } from './engine'
import { insertRows } from './rows'
import {
  decrementLocalVariationStock,
  decrementStock,
  getLocalVariationStock,
  validateLocalVariationStock,
} from './stock'
import { writeTransaction } from './transaction'

interface Stocked {
  stock: number
  track?: 0 | 1 | null
  itemTrack?: 0 | 1
}

/** A variation in stock. Its item is on the device only when `itemTrack` is set. */
async function stocked({ stock, track = 1, itemTrack }: Stocked): Promise<string> {
  const [id, item_id] = [randomUUID(), randomUUID()]
  const named = { name: 'Soda', price: 1000 }
  await writeTransaction(async (tx) => {
    const variation = { id, item_id, ...named, stock_quantity: stock, track_stock: track }
    await insertRows(tx, 'pos_variations', [variation])
    if (itemTrack == null) return
    await insertRows(tx, 'pos_items', [{ id: item_id, ...named, user_id: 'owner', track_stock: itemTrack }])
  })
  return id
}

const queuedStock = async (id: string) =>
  (await getPendingSyncItems())
    .filter((item) => item.record_id === id)
    .map((item) => (JSON.parse(item.data!) as { stock_quantity: number }).stock_quantity)

test.each([
  { why: 'enough', stock: 2, quantity: 2.5, check: { ok: true, requested: 2, available: 2 } },
  {
    why: 'too little',
    stock: 3,
    quantity: 5,
    check: { ok: false, reason: 'insufficient_stock', available: 3 },
  },
  { why: 'less than one', stock: 3, quantity: 0.4, check: { ok: false, reason: 'invalid_quantity' } },
  { why: 'an untracked item', stock: 0, itemTrack: 0, quantity: 5, check: { ok: true, trackStock: false } },
  { why: 'an unset flag', stock: 0, track: null, quantity: 1, check: { ok: false, trackStock: true } },
] as const)('stock check: $why', async ({ quantity, check, ...variation }) => {
  expect(await validateLocalVariationStock(await stocked(variation), quantity)).toMatchObject(check)
})

test('sales at the same moment lower the stock one after the other', async () => {
  const id = await stocked({ stock: 5 })
  const checks = await Promise.all([2, 2, 2].map((quantity) => decrementLocalVariationStock(id, quantity)))
  expect(checks.map(({ ok, available }) => [ok, available])).toEqual([
    [true, 3],
    [true, 1],
    [false, 1],
  ])
  expect(await getLocalVariationStock(id)).toMatchObject({ available: 1 })
  expect(await queuedStock(id)).toEqual([3, 1])
})

test('selling more than there is ends at 0, where it is allowed; a variation that is not here stays unsold', async () => {
  const id = await stocked({ stock: 3 })
  const allowed = { allowOutOfStockSale: true }
  expect(await decrementLocalVariationStock(id, 5, allowed)).toMatchObject({ ok: true, available: 0 })
  expect(await queuedStock(id)).toEqual([0])
  const unknown = randomUUID()
  const refused = { ok: false, reason: 'not_found' }
  expect(await decrementLocalVariationStock(unknown, 1, allowed)).toMatchObject(refused)
  expect(await queuedStock(unknown)).toEqual([])
})

test('a sale that is not finished returns all of its stock', async () => {
  const ids = [await stocked({ stock: 4 }), await stocked({ stock: 0 })]
  const sale = writeTransaction(async (tx) => {
    const demands = [...ids, ids[0]!].map((variationId) => ({ variationId, quantity: 1 }))
    const checks = await decrementStock(tx, demands)
    expect(checks.map(({ ok, available }) => [ok, available])).toEqual([
      [true, 3],
      [false, 0],
      [true, 2],
    ])
    throw new Error('Out of stock')
  })
  await expect(sale).rejects.toThrow('Out of stock')
  expect(await getLocalVariationStock(ids[0]!)).toMatchObject({ available: 4 })
  expect(await queuedStock(ids[0]!)).toEqual([])
})
