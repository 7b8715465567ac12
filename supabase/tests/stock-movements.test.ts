import { randomUUID } from 'node:crypto'

import { operator, signUpOwner, type Account } from '@test/backend'

let account: Account

beforeAll(async () => {
  account = await signUpOwner()
})

/** A variation with ten pieces in stock. */
async function stockTen(item: object = {}, variation: object = {}, { client } = account) {
  const [item_id, id] = [randomUUID(), randomUUID()]
  await client
    .from('pos_items')
    .insert({ id: item_id, name: 'Soda', ...item })
    .throwOnError()
  await client
    .from('pos_variations')
    .insert({ id, item_id, stock_quantity: 10, ...variation })
    .throwOnError()
  return id
}

const move = async (variation: string, delta: number, more: object = {}) => {
  const sale = { p_variation_id: variation, p_movement_type: 'sale_deduction', p_quantity_delta: delta }
  const { data } = await account.client
    .rpc('record_inventory_movement', { ...sale, p_client_movement_id: randomUUID(), ...more })
    .throwOnError()
  return data
}

const readLedger = async (variation: string) =>
  (
    await account.client
      .from('inventory_movements')
      .select('movement_type, quantity_delta, notes')
      .eq('variation_id', variation)
      .order('created_at')
  ).data!

test('a movement counts once, however often it is sent', async () => {
  const variation = await stockTen()
  const once = { p_client_movement_id: randomUUID() }
  expect(await move(variation, -3, once)).toEqual({ applied: true, duplicate: false, stock_quantity: 7 })
  const repeats = await Promise.all([1, 2, 3].map(() => move(variation, -3, once)))
  expect(repeats).toEqual(Array(3).fill({ applied: false, duplicate: true, stock_quantity: 7 }))
  expect(await readLedger(variation)).toMatchObject([{ quantity_delta: 10 }, { quantity_delta: -3 }])
})

test.each([
  { why: 'too little stock is no error', delta: -12, stock: 0 },
  { why: 'part of a piece takes the whole piece', delta: -0.5, stock: 9 },
  { why: 'stock comes back', delta: 2, stock: 12 },
  { why: 'a variation that does not track stock', delta: -3, variation: { track_stock: false }, stock: 10 },
  { why: 'an item that does not track stock', delta: -3, item: { track_stock: false }, stock: 10 },
])('$why', async ({ delta, stock, item, variation }) => {
  const id = await stockTen(item, variation)
  expect(await move(id, delta)).toEqual({
    applied: !item && !variation,
    duplicate: false,
    stock_quantity: stock,
  })
  expect(await readLedger(id)).toMatchObject([{}, { movement_type: 'sale_deduction', quantity_delta: delta }])
})

test("unknown variations, and another account's, are only noted", async () => {
  const stranger = await signUpOwner()
  const foreign = await stockTen({}, {}, stranger)
  for (const id of [randomUUID(), foreign]) {
    expect(await move(id, -3)).toEqual({ applied: false, duplicate: false, stock_quantity: null })
    expect(await readLedger(id)).toMatchObject([{ quantity_delta: -3 }])
  }
  const { data } = await stranger.client.from('pos_variations').select('stock_quantity').eq('id', foreign)
  expect(data).toEqual([{ stock_quantity: 10 }])
})

describe('a sale leaves later edits newer than itself', () => {
  const [before, sold, after] = ['08:00:00', '09:00:00', '10:00:00'].map(
    (time) => `2026-01-05T${time}.000+00:00`,
  )

  test.each([
    { why: 'just after the sale', edited: before, updated: Date.parse(sold!) + 1 },
    { why: 'not back behind an edit that is there already', edited: after, updated: Date.parse(after!) },
  ])('$why', async ({ edited, updated }) => {
    const id = await stockTen({}, { updated_at: edited })
    await move(id, -1, { p_occurred_at: sold })
    const { data } = await account.client.from('pos_variations').select('updated_at').eq('id', id).single()
    expect(Date.parse(data!.updated_at)).toBe(updated)
  })

  test('never later than now', async () => {
    const id = await stockTen({}, { updated_at: before })
    await move(id, -1, { p_occurred_at: '2199-01-01T00:00:00Z' })
    const { data } = await account.client.from('pos_variations').select('updated_at').eq('id', id).single()
    expect(Date.parse(data!.updated_at)).toBeLessThanOrEqual(Date.now())
  })
})

describe('a count holds for its moment, in whatever order the registers are heard', () => {
  const steps = [
    { by: -3, hour: '09' },
    { counted: 6, hour: '10' },
    { by: -2, hour: '11' },
    { counted: 5, hour: '12' },
    { by: 4, hour: '13' },
  ]
  const ordersOf = <Step>(left: readonly Step[]): Step[][] =>
    left.length === 0
      ? [[]]
      : left.flatMap((step) => ordersOf(left.filter((one) => one !== step)).map((rest) => [step, ...rest]))

  test('every order of three sales and two counts', async () => {
    const ids: string[] = []
    for (const order of ordersOf(steps)) {
      const id = await stockTen()
      ids.push(id)
      for (const { by = 0, counted, hour } of order)
        await move(id, by, { p_happened_at: `2026-01-05T${hour}:00:00Z`, p_counted: counted })
    }
    const ofThese = (table: string, key: string) => account.client.from(table).select().in(key, ids)
    const { data: ends } = await ofThese('pos_variations', 'id')
    expect(new Set(ends!.map(({ stock_quantity }) => stock_quantity))).toEqual(new Set([9]))
    expect((await ofThese('inventory_balance_drift', 'variation_id')).data).toEqual([])
  })

  test('a count that is sent again counts once', async () => {
    const id = await stockTen()
    const count = { p_client_movement_id: randomUUID(), p_counted: 6, p_happened_at: '2026-01-05T10:00:00Z' }
    await move(id, 0, count)
    await move(id, -1)
    expect(await move(id, 0, count)).toMatchObject({ duplicate: true, stock_quantity: 5 })
  })
})

test('what is sold beyond the stock is no drift, also after a delivery or a count', async () => {
  const id = await stockTen()
  /** A movement that the stock has not followed. */
  const lose = (quantity_delta: number) =>
    operator()
      .from('inventory_movements')
      .insert({ variation_id: id, quantity_delta, movement_type: 'damage', user_id: account.userId })
      .throwOnError()
  const steps = [
    () => move(id, -15, { p_allow_negative: true }),
    () => move(id, 12),
    () => lose(-1),
    () => move(id, 0, { p_counted: 20 }),
    () => lose(-2),
  ]
  const drifts = []
  for (const step of steps) {
    await step()
    const { data } = await account.client
      .from('inventory_balance_drift')
      .select('drift')
      .eq('variation_id', id)
    drifts.push(data?.map(({ drift }) => drift))
  }
  expect(drifts).toEqual([[], [], [6], [], [2]])
})

test('a recount sets the stock, and the ledger adds up to it', async () => {
  const { client, userId } = account
  const id = await stockTen()
  await move(id, -12)
  const recount = {
    p_variation_id: id,
    p_user_id: userId,
    p_new_stock_quantity: 4.7,
    p_notes: 'Found more',
    p_adjustment_type: 'found',
    p_adjustment_amount: 4,
    p_previous_stock: 0,
  }
  await client.rpc('adjust_variation_stock_and_log', recount).throwOnError()
  expect((await readLedger(id)).at(-1)).toEqual({
    movement_type: 'found',
    quantity_delta: 6,
    notes: 'Found more',
  })
  const stock = await client.from('pos_variations').select('stock_quantity').eq('id', id).single()
  expect(stock.data).toEqual({ stock_quantity: 4 })
  expect((await client.from('inventory_balance_drift').select().eq('variation_id', id)).data).toEqual([])

  const refusals = [{ p_user_id: randomUUID() }, { p_variation_id: randomUUID() }]
  const codes = refusals.map(
    async (change) =>
      (await client.rpc('adjust_variation_stock_and_log', { ...recount, ...change })).error?.code,
  )
  expect(await Promise.all(codes)).toEqual(['42501', 'P0002'])
})
