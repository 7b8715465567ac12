import '@test/register-settings'

import { signUpOwner } from '@test/backend'
import { anItemEdit } from '@test/catalog'
import { aSaleMovement } from '@test/sales'
import { syncPendingInventoryMovements } from '@/services/domain/payments/inventory-sync'
import { fetchTicket } from '@/services/domain/ticket-service/backend-reads'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { updateRecord } from '@/services/platform/database/records'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'
import type { Location } from '@/types/location'

import { createItem } from './create-item'
import { deleteItem, softDeleteItem, softDeleteItemsBulk, updateItemCategoryBulk } from './item-changes'
import { getItemById, getItems } from './items'
import { updateItem } from './update-item'
import { updateItemVariation } from './variations'

const shop = randomUUID()
let userId: string

beforeAll(async () => {
  const { email, password } = await signUpOwner()
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  userId = data.user.id
  useLocationStore.setState({ currentLocation: { id: shop } as Location })
})
beforeEach(() => {
  for (const method of ['log', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
afterEach(async () => {
  jest.restoreAllMocks()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
  await safeExecuteQuery('DELETE FROM sync_queue')
})

function goOffline() {
  reportNetworkState({ isConnected: false, isInternetReachable: false })
  jest.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Network request failed'))
}

/** An item on the backend and on this device. */
async function makeItem(input: Parameters<typeof createItem>[0] = {}): Promise<string> {
  const { id } = await createItem({ name: 'Soda', price: 1000, user_id: userId, ...input })
  await getItemById(id)
  return id
}

const readItem = async (id: string) =>
  (await supabase.from('pos_items').select('*, variations:pos_variations(*)').eq('id', id).maybeSingle()).data

/** As the lists show them. */
const readSizes = async (item_id: string) => {
  const sizes = supabase.from('pos_variations').select('name').match({ item_id, is_active: true })
  return (await sizes.order('created_at').order('id').throwOnError()).data.map(({ name }) => name)
}

const readOutbox = async () =>
  (
    await executeSelectQuery<{ table_name: string; operation: string; record_id: string; data: string }>(
      'SELECT * FROM sync_queue ORDER BY rowid',
    )
  ).map(({ data, ...row }) => ({ ...row, data: JSON.parse(data) }))

const readLocal = async (id: string) =>
  (await executeSelectQuery('SELECT * FROM pos_items WHERE id = ?', [id]))[0]

test('sizes stay in the order in which they were entered, with the item and later', async () => {
  const SIZES = ['XS', 'S', 'M', 'L', 'XL', 'XXL']
  const named = (names: string[]) => names.map((name) => ({ name, id: randomUUID(), price: 9 }))
  const id = await makeItem({ variations: named(SIZES) })
  expect(await readSizes(id)).toEqual(SIZES)

  const LATER = ['3XL', '4XL', '5XL', '6XL', '7XL', '8XL']
  const loaded = (await readItem(id))!.variations
  const variations = { loaded, changed: [...loaded, ...named(LATER)] }
  await updateItem(id, { ...anItemEdit({}), variations })
  expect(await readSizes(id)).toEqual([...SIZES, ...LATER])
})

describe('createItem', () => {
  test('without variations it makes one, which takes the barcode and the unit', async () => {
    const unit_id = randomUUID()
    const id = await makeItem({ barcode: '123', unit_id, stock_quantity: 3.7 })
    expect(await readItem(id)).toMatchObject({
      barcode: null,
      unit_id: null,
      stock_quantity: 3,
      location_id: shop,
      user_id: userId,
      variations: [
        {
          name: 'Regular',
          is_default: true,
          price: 1000,
          stock_quantity: 3,
          track_stock: true,
          barcode: '123',
          unit_id,
          location_id: shop,
          user_id: userId,
        },
      ],
    })
  })

  test('variations take from the item what they lack', async () => {
    const id = await makeItem({
      price: 500,
      stock_quantity: 8,
      track_stock: false,
      variations: [
        { name: 'Small', price: 0, track_stock: true, cost: 'typed' },
        { id: randomUUID(), name: 'Large', price: 900, stock_quantity: -5, expiry_date: '2027-01' },
      ],
    })
    const variations = (await readItem(id))!.variations.sort((one, other) => one.price - other.price)
    expect(variations).toMatchObject([
      { name: 'Small', price: 500, stock_quantity: 8, track_stock: false, is_default: false },
      { name: 'Large', price: 900, stock_quantity: 0, track_stock: false, expiry_date: '2027-01' },
    ])
  })

  test('again with the same id, it replaces what the first try stored', async () => {
    const [id, small] = [randomUUID(), { id: randomUUID(), name: 'Small' }]
    await makeItem({ id, variations: [small, { id: randomUUID(), name: 'Large' }] })
    await makeItem({ id, price: 700, variations: [small] })
    expect(await readItem(id)).toMatchObject({ price: 700, variations: [{ ...small, price: 700 }] })
  })

  test.each([
    { why: 'the item is refused', input: { category_id: randomUUID() } },
    { why: 'a variation is refused', input: { variations: [{ id: shop }, { id: shop }] } },
    { why: 'a variation id is no id', input: { variations: [{ id: 'new' }] } },
  ])('leaves nothing behind when $why', async ({ input }) => {
    const name = randomUUID()
    await expect(makeItem({ name, ...input })).rejects.toMatchObject({ code: expect.any(String) })
    expect((await supabase.from('pos_items').select('id').eq('name', name)).data).toEqual([])
  })
})

describe('updateItem', () => {
  const edit = { name: 'Cola', price: 1200, tile_color: '#801cfc' }

  test('online it reaches the backend and this device once', async () => {
    const id = await makeItem()
    const [regular] = (await readItem(id))!.variations
    const updated = await updateItem(
      id,
      anItemEdit(edit, {
        edited: [{ id: regular!.id, price: 1200 }],
        added: [
          { name: 'Large', price: 1500, expiry_date: undefined },
          { name: 'Huge', price: 1800, barcode: '7', expiry_date: '2027-01-31' },
        ],
      }),
    )
    const wanted = {
      ...edit,
      variations: expect.arrayContaining([
        expect.objectContaining({ id: regular!.id, price: 1200 }),
        expect.objectContaining({ name: 'Large', price: 1500 }),
        expect.objectContaining({ name: 'Huge', price: 1800, barcode: '7' }),
      ]),
    }
    expect(updated).toMatchObject(wanted)
    const huge = updated!.variations!.find(({ name }) => name === 'Huge')
    expect(huge).toMatchObject({ expiry_date: '2027-01-31' })
    expect(await readOutbox()).toEqual([])
    goOffline()
    expect(await getItemById(id)).toMatchObject(wanted)
  })

  test('a new price leaves the stock alone; a new stock has left out what was sold before', async () => {
    const id = await makeItem({ stock_quantity: 10 })
    const [regular] = (await readItem(id))!.variations
    const change = (fields: object) =>
      updateItem(id, anItemEdit({}, { edited: [{ id: regular!.id, ...fields }] }))
    const readStock = async () => (await readItem(id))!.variations[0]!.stock_quantity
    await change({ price: 1200 })
    expect(await readStock()).toBe(10)

    // The device's clock was wrong when the sale was made.
    const sale = { variation_id: regular!.id, quantity_delta: -2, created_at: '2099-01-01T08:00:00.000Z' }
    await writeTransaction((tx) => insertRows(tx, 'inventory_movements', [aSaleMovement(sale)]))
    await change({ stock_quantity: 8 })
    await syncPendingInventoryMovements(userId)
    expect(await readStock()).toBe(8)

    // Counted offline and not sent yet, it would look outdated beside the row with the newer price.
    goOffline()
    await change({ stock_quantity: 5 })
    jest.mocked(globalThis.fetch).mockRestore()
    reportNetworkState({ isConnected: true, isInternetReachable: true })
    await change({ price: 1300 })
    expect(await readStock()).toBe(5)
  })

  test('offline it waits in the outbox', async () => {
    const id = await makeItem()
    const [regular] = (await readItem(id))!.variations
    goOffline()
    const changes = { edited: [{ id: regular!.id, price: 1200 }], added: [{ name: 'Large', price: 1500 }] }
    const updated = await updateItem(id, anItemEdit(edit, changes))
    expect(updated).toMatchObject({ ...edit, variations: [{ price: 1200 }, { name: 'Large' }] })
    const large = updated!.variations![1]!.id
    expect(await readOutbox()).toMatchObject([
      { table_name: 'pos_items', operation: 'update', record_id: id, data: edit },
      { table_name: 'pos_variations', operation: 'update', record_id: regular!.id, data: { price: 1200 } },
      {
        table_name: 'pos_variations',
        operation: 'insert',
        record_id: large,
        data: { item_id: id, user_id: userId },
      },
    ])
  })

  test('refused, nothing of it is stored, here or there', async () => {
    const id = await makeItem()
    const added = [{ name: 'Large', price: 1500, unit_id: 'no unit' }]
    await expect(updateItem(id, anItemEdit(edit, { added }))).rejects.toMatchObject({ code: '22P02' })
    expect(await readItem(id)).toMatchObject({ name: 'Soda', variations: [{ name: 'Regular' }] })
    expect(await readLocal(id)).toMatchObject({ name: 'Soda' })
    expect(await readOutbox()).toEqual([])
  })

  test('sent before an older change that still waits, it follows that one again', async () => {
    const id = await makeItem()
    await updateRecord('pos_items', id, { price: 900 })
    await updateItem(id, anItemEdit(edit))
    expect(await readOutbox()).toMatchObject([{ data: { price: 900 } }, { data: { price: 1200 } }])
  })

  test('what the change leaves out stays', async () => {
    const unchanged = { tile_color: '#801cfc', track_stock: false, description: 'Cold' }
    const id = await makeItem(unchanged)
    expect(await updateItem(id, anItemEdit({ name: 'Cola' }))).toMatchObject({ ...unchanged, name: 'Cola' })
  })

  test('fails when not even this device can keep it', async () => {
    const id = await makeItem()
    goOffline()
    const nameless = anItemEdit({}, { added: [{ price: 1 }] })
    await expect(updateItem(id, nameless)).rejects.toThrow('Failed to update item in local database: ')
    expect(await readOutbox()).toEqual([])
  })
})

describe('removing and moving items', () => {
  const removed = { is_active: false }

  test('online the backend and this device follow', async () => {
    const [one, two, three] = [await makeItem(), await makeItem(), await makeItem()]
    const { data } = await supabase.from('pos_categories').insert({ name: 'Drinks' }).select().single()
    await softDeleteItem(one)
    expect(await softDeleteItemsBulk([two])).toBe(true)
    expect(await updateItemCategoryBulk(data!.id, [three], [two])).toBe(true)

    expect(await readItem(one)).toMatchObject(removed)
    expect(await readItem(two)).toMatchObject(removed)
    expect(await readItem(three)).toMatchObject({ category_id: data!.id, is_active: true })
    expect(await readLocal(one)).toMatchObject({ is_active: 0 })
    expect(await readLocal(three)).toMatchObject({ category_id: data!.id })
    expect(await readOutbox()).toEqual([])
  })

  test('offline the changes wait in the outbox', async () => {
    const [one, two, category] = [await makeItem(), await makeItem(), randomUUID()]
    goOffline()
    await softDeleteItem(one)
    expect(await updateItemCategoryBulk(category, [one, two], [])).toBe(true)
    expect(await softDeleteItemsBulk([two])).toBe(true)

    expect((await getItems(category, true)).map((item) => item.is_active)).toEqual([false, false])
    expect(await readOutbox()).toMatchObject([
      { record_id: one, data: removed },
      { record_id: one, data: { category_id: category } },
      { record_id: two, data: { category_id: category } },
      { record_id: two, data: removed },
    ])
  })

  test('refused, nothing changes here', async () => {
    const id = await makeItem()
    await expect(softDeleteItem('no id')).rejects.toThrow('Failed to soft delete item: ')
    expect(await softDeleteItemsBulk([id, 'no id'])).toBe(false)
    expect(await updateItemCategoryBulk(randomUUID(), [id], [])).toBe(false)
    expect(await readLocal(id)).toMatchObject({ is_active: 1, category_id: null })
    expect(await readOutbox()).toEqual([])
  })

  test('a library of many items is removed in parts', async () => {
    const rows = Array.from({ length: 250 }, () => ({ id: randomUUID(), name: 'Old', location_id: shop }))
    await supabase.from('pos_items').insert(rows)
    expect(await softDeleteItemsBulk(rows.map(({ id }) => id))).toBe(true)
    const left = await supabase.from('pos_items').select('id').eq('name', 'Old').eq('is_active', true)
    expect(left.data).toEqual([])
  })
})

describe('deleteItem', () => {
  async function sell(id: string, line: object) {
    const payment = { reference: randomUUID(), amount: 1000, api_source: 'TERMINAL' }
    const { data } = await supabase.from('payments').insert(payment).select().single()
    const { error } = await supabase.from('payment_items').insert({ payment_id: data!.id, ...line })
    if (error) throw error
  }

  test('an item that was never sold goes for good', async () => {
    const id = await makeItem()
    await deleteItem(id)
    expect(await readItem(id)).toBeNull()
    expect(await readLocal(id)).toMatchObject({ is_active: 0 })
  })

  test.each([
    { why: 'it was sold', line: (id: string) => ({ item_id: id }) },
    {
      why: 'a sale names only its variation',
      line: (_: string, variation_id: string) => ({ variation_id }),
    },
  ])('it stays, inactive, when $why', async ({ line }) => {
    const id = await makeItem()
    await sell(id, line(id, (await readItem(id))!.variations[0]!.id))
    await deleteItem(id)
    expect(await readItem(id)).toMatchObject({ is_active: false })
  })

  test('a dish on an open ticket keeps its name there, though it was never sold', async () => {
    const item_id = await makeItem({ name: 'Pilau' })
    const { data: ticket } = await supabase.from('saved_orders').insert({}).select().single().throwOnError()
    await supabase.from('saved_order_items').insert({ saved_order_id: ticket.id, item_id }).throwOnError()
    await deleteItem(item_id)
    expect(await readItem(item_id)).toMatchObject({ is_active: false })
    expect(await fetchTicket(ticket.id)).toMatchObject({ items: [{ item_name: 'Pilau' }] })
  })

  test('a register that hears of it later has still sold and ordered something with a name', async () => {
    const [sold, ordered] = [await makeItem({ name: 'Chapati' }), await makeItem({ name: 'Pilau' })]
    await deleteItem(sold)
    await deleteItem(ordered)
    await sell(sold, { item_id: sold })
    expect(await readItem(sold)).toMatchObject({ name: 'Chapati', is_active: false })

    const { data: ticket } = await supabase.from('saved_orders').insert({}).select().single().throwOnError()
    const line = { saved_order_id: ticket.id, item_id: ordered }
    await supabase.from('saved_order_items').insert(line).throwOnError()
    expect(await fetchTicket(ticket.id)).toMatchObject({ items: [{ item_name: 'Pilau' }] })
  })
})

describe('updateItemVariation', () => {
  test('writes the fields that are passed and empties the rest', async () => {
    const id = await makeItem({ barcode: '123' })
    const [variation] = (await readItem(id))!.variations
    const changed = { id: variation!.id, name: 'Can', price: 700, stock_quantity: 2.5, sku: 'C-1' }
    expect(await updateItemVariation(id, changed)).toMatchObject({
      ...changed,
      stock_quantity: 2,
      barcode: null,
    })
  })

  test('an unknown one is refused', async () => {
    const id = await makeItem()
    await expect(updateItemVariation(id, { id: randomUUID() })).rejects.toThrow('Variation not found: ')
  })
})

test('offline, what only the backend can do fails', async () => {
  const id = await makeItem()
  goOffline()
  await expect(createItem({ name: 'Soda' })).rejects.toMatchObject({ message: expect.any(String) })
  await expect(deleteItem(id)).rejects.toThrow('Failed to check transaction usage: ')
  await expect(updateItemVariation(id, { id })).rejects.toThrow('Variation not found: ')
  expect(await readLocal(id)).toMatchObject({ is_active: 1 })
})
