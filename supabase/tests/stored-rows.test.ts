import { randomUUID } from 'node:crypto'

import { signUpOwner, type Account } from '@test/backend'

let account: Account
let client: Account['client']

beforeAll(async () => {
  account = await signUpOwner()
  client = account.client
})

async function insert(table: string, row: Record<string, unknown> = {}) {
  const { data } = await client.from(table).insert(row).select().single().throwOnError()
  return data!
}

async function read(table: string, id: string | number) {
  const { data } = await client.from(table).select().eq('id', id).single().throwOnError()
  return data!
}

describe('updated_at tells which edit is newer', () => {
  const stored = '2026-01-02T10:00:00+00:00'
  const offline = '2026-01-01T08:00:00+00:00'

  test.each([
    { why: 'a time that was sent stays, even an older one', change: { name: 'B', updated_at: offline } },
    { why: 'writing the same values is no edit', change: { name: 'A' }, updated_at: stored },
    { why: 'an edit without a time happens now', change: { name: 'B' }, updated_at: 'now' },
  ])('$why', async ({ change, updated_at = offline }) => {
    const before = Date.now()
    const { id } = await insert('pos_categories', { name: 'A', updated_at: stored })
    await client.from('pos_categories').update(change).eq('id', id).throwOnError()
    const row = await read('pos_categories', id)
    if (updated_at === 'now') expect(Date.parse(row.updated_at)).toBeGreaterThanOrEqual(before)
    else expect(row.updated_at).toBe(updated_at)
  })
})

describe('explicit nulls from a device', () => {
  const unset = { price: null, is_active: null, created_at: null }
  const stored = { price: 7, is_active: false, created_at: '2026-01-01T08:00:00+00:00' }

  test('stand for the defaults in a new row', async () => {
    const row = await insert('pos_items', { name: 'Tea', ...unset })
    expect(row).toMatchObject({ price: 0, is_active: true, created_at: expect.any(String) })
  })

  test.each([
    [
      'update',
      (id: string) =>
        client
          .from('pos_items')
          .update({ name: 'Chai', ...unset })
          .eq('id', id),
    ],
    ['upsert', (id: string) => client.from('pos_items').upsert({ id, name: 'Chai', ...unset })],
  ])('leave the stored values alone in an %s', async (_what, write) => {
    const { id } = await insert('pos_items', { name: 'Tea', ...stored })
    await write(id).throwOnError()
    expect(await read('pos_items', id)).toMatchObject({ name: 'Chai', ...stored })
  })

  test('are taken by every table that devices send to', async () => {
    const item = await insert('pos_items', { name: 'Tea' })
    const variation = await insert('pos_variations', { item_id: item.id })
    const recipe = await insert('pos_recipes', { name: 'Syrup' })
    const payment = await insert('payments', { reference: randomUUID(), api_source: 'OFFLINE', amount: 1 })
    const ticket = await insert('saved_orders')
    const pushed = {
      pos_variations: { item_id: item.id, name: null },
      pos_categories: { name: 'Drinks' },
      pos_departments: { name: 'Bar', is_default: null },
      pos_units: { name: 'Piece', abbreviation: 'pc', track_stock: null },
      pos_discounts: { name: 'Regulars', type: 'percentage', requires_passcode: null },
      pos_variation_recipes: { variation_id: variation.id, recipe_id: recipe.id, quantity_used: null },
      customers: { first_name: 'Cy', total_spent: null },
      payment_items: { payment_id: payment.id, modifiers: null, quantity: null },
      saved_order_items: { saved_order_id: ticket.id, modifiers: null, status: null },
    }
    for (const [table, row] of Object.entries(pushed)) {
      const result = await client.from(table).insert({ ...row, id: randomUUID(), created_at: null })
      expect({ table, error: result.error }).toEqual({ table, error: null })
    }
  })
})

describe('a sale, ticket or clock-out that names what is not there', () => {
  const time = '2026-01-01T08:00:00Z'
  const sale = () => ({ reference: randomUUID(), api_source: 'OFFLINE', amount: 1 })

  test.each([
    { table: 'payments', row: sale, refs: ['customer_id'] },
    { table: 'saved_orders', refs: ['customer_id', 'table_id', 'assigned_to', 'created_by', 'completed_by'] },
    { table: 'clock_sessions', row: () => ({ clock_in_time: time }), refs: ['team_member_id'] },
    { table: 'shift_logs', row: () => ({ clock_in_time: time }), refs: ['team_member_id', 'shift_id'] },
  ])('$table: is stored without it', async ({ table, row, refs }) => {
    const missing = Object.fromEntries(refs.map((ref) => [ref, randomUUID()]))
    const stored = await insert(table, { ...row?.(), ...missing })
    expect(stored).toMatchObject(Object.fromEntries(refs.map((ref) => [ref, null])))
  })

  test('lines keep the item that is there and drop the variation that is not', async () => {
    const item = await insert('pos_items', { name: 'Tea' })
    const refs = { item_id: item.id, variation_id: randomUUID() }
    const payment = await insert('payments', sale())
    const ticket = await insert('saved_orders')
    const storedRefs = { item_id: item.id, variation_id: null }
    expect(await insert('payment_items', { payment_id: payment.id, ...refs })).toMatchObject(storedRefs)
    expect(await insert('saved_order_items', { saved_order_id: ticket.id, ...refs })).toMatchObject(
      storedRefs,
    )
  })

  test("another account's customer counts as missing", async () => {
    const stranger = await signUpOwner()
    const row = { id: randomUUID(), first_name: 'Di' }
    await stranger.client.from('customers').insert(row).throwOnError()
    expect(await insert('payments', { ...sale(), customer_id: row.id })).toMatchObject({ customer_id: null })
  })
})

test('catalog rows in use stay', async () => {
  const parent = await insert('pos_categories', { name: 'Drinks' })
  const child = await insert('pos_categories', { name: 'Hot', parent_id: parent.id, is_active: false })
  const item = await insert('pos_items', { name: 'Tea', category_id: child.id })
  const payment = await insert('payments', { reference: randomUUID(), api_source: 'OFFLINE', amount: 1 })
  await insert('payment_items', { payment_id: payment.id, item_id: item.id })
  for (const [table, { id }] of [
    ['pos_categories', parent],
    ['pos_categories', child],
    ['pos_items', item],
  ] as const) {
    expect((await client.from(table).delete().eq('id', id)).error?.code).toBe('23503')
  }
})

test('a policy gets a new version by a change, not by being written again', async () => {
  const location = await insert('pos_locations', { name: 'Main' })
  const write = async (policy: Record<string, unknown>) => {
    const row = { location_id: location.id, ...policy }
    const { data } = await client.from('location_pos_policies').upsert(row).select().single().throwOnError()
    return data!.version
  }
  expect(await write({ enabled: true })).toBe(1)
  expect(await write({ enabled: true })).toBe(1)
  expect(await write({ enabled: false, version: 1 })).toBe(2)
  expect(await write({ idle_lock_seconds: 90, version: 1 })).toBe(3)
})

test('a unit with an owner is never a system unit', async () => {
  const unit = { name: 'Plate', abbreviation: 'pl', is_system: true }
  expect(await insert('pos_units', unit)).toMatchObject({ user_id: account.userId, is_system: false })
})
