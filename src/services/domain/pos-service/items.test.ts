import '@test/register-settings'

import { signUpOwner } from '@test/backend'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { updateRecord } from '@/services/platform/database/records'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { randomUUID } from '@/services/platform/device/random'
import { setForcedOfflineMode } from '@/services/platform/network-mock'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'
import type { Location } from '@/types/location'

import { findItemByBarcode, getItemById, getItems } from './items'

const online = { isConnected: true, isInternetReachable: true }
const offline = { isConnected: false, isInternetReachable: false }

let userId: string
let shop: string

beforeAll(async () => {
  const { email, password } = await signUpOwner()
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  userId = data.user.id
})
beforeEach(() => {
  for (const method of ['log', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  shop = randomUUID()
  useLocationStore.setState({ currentLocation: { id: shop } as Location })
})
afterEach(() => {
  jest.restoreAllMocks()
  reportNetworkState(online)
  setForcedOfflineMode(false)
})

async function insert(table: 'pos_items' | 'pos_variations' | 'pos_categories', row: object) {
  const { data, error } = await supabase
    .from(table)
    .insert(row as never)
    .select('id')
    .single()
  if (error) throw error
  return data.id
}

/** On the backend only. */
async function stock(item: object = {}, ...variations: object[]): Promise<string> {
  const id = await insert('pos_items', { name: 'Soda', price: 1000, location_id: shop, ...item })
  for (const variation of variations)
    await insert('pos_variations', { item_id: id, price: 1000, ...variation })
  return id
}

test('a list read online is there offline, with its variations', async () => {
  const id = await stock(
    { track_stock: false },
    { name: 'Small', stock_quantity: 3, is_default: true },
    { name: 'Old', is_active: false },
  )
  await stock({ name: 'Elsewhere', location_id: randomUUID() })
  const wanted = [
    {
      id,
      name: 'Soda',
      price: 1000,
      is_active: true,
      track_stock: false,
      recipe_auto_deplete: false,
      variations: [{ name: 'Small', stock_quantity: 3, is_default: true, is_active: true }],
    },
  ]
  expect(await getItems()).toMatchObject(wanted)
  expect(await getItems(null, true)).toMatchObject([{ variations: [{}, {}] }])

  reportNetworkState(offline)
  expect(await getItems()).toMatchObject(wanted)
  expect(await getItems(null, true)).toMatchObject([{ variations: [{}, {}] }])
  expect(await getItems(randomUUID())).toEqual([])
})

test.each([
  { why: 'no network', arrange: () => reportNetworkState(offline) },
  {
    why: 'not sure whether it is online',
    arrange: () => reportNetworkState({ ...online, isInternetReachable: null }),
  },
  { why: 'forced offline', arrange: () => setForcedOfflineMode(true) },
  {
    why: 'an empty answer of the backend',
    arrange: async () => void (await supabase.from('pos_items').delete().eq('location_id', shop)),
  },
])('the list comes from this device: $why', async ({ arrange }) => {
  await stock({}, {})
  await getItems()
  await supabase.from('pos_items').update({ name: 'Renamed' }).eq('location_id', shop)
  await arrange()
  expect(await getItems()).toMatchObject([{ name: 'Soda', variations: [{ name: 'Regular' }] }])
})

test('what was changed here and not yet sent is not overwritten by a read', async () => {
  const id = await stock({}, {})
  await getItems()
  await updateRecord('pos_items', id, { price: 1200 })
  await getItems()
  reportNetworkState(offline)
  expect(await getItemById(id)).toMatchObject({ price: 1200 })
})

test('one item comes with its category, online and offline', async () => {
  const category_id = await insert('pos_categories', { name: 'Drinks', icon_name: 'cafe' })
  const id = await stock({ category_id }, { name: 'Large' }, { name: 'Old', is_active: false })
  expect(await getItemById(id)).toMatchObject({
    category: { id: category_id, name: 'Drinks', icon_name: 'cafe' },
    variations: [{ name: 'Large', recipes: [] }],
  })
  await safeExecuteQuery('INSERT INTO pos_categories (id, name, user_id) VALUES (?, ?, ?)', [
    category_id,
    'Drinks',
    userId,
  ])

  reportNetworkState(offline)
  expect(await getItemById(id)).toMatchObject({
    is_active: true,
    category: { id: category_id, name: 'Drinks' },
    variations: [{ name: 'Large' }],
  })
  expect(await getItemById(randomUUID())).toBeNull()
})

describe('a barcode', () => {
  const findAll = async (code: string) => {
    const onBackend = await findItemByBarcode(code)
    await getItems()
    reportNetworkState(offline)
    const onDevice = await findItemByBarcode(code)
    return [onBackend, onDevice].map(({ item, matchedVariation }) => [item?.name, matchedVariation?.name])
  }

  test.each<{ why: string; arrange: (code: string) => Promise<unknown>; found: (string | undefined)[] }>([
    {
      why: "of a variation goes before an item's own",
      arrange: async (barcode) => {
        await stock({ name: 'Own', barcode }, {})
        await stock({ name: 'Cola' }, { name: 'Large', barcode }, { name: 'Small' })
      },
      found: ['Cola', 'Large'],
    },
    {
      why: 'of the item itself',
      arrange: (barcode) => stock({ name: 'Own', barcode }, {}),
      found: ['Own', undefined],
    },
    {
      why: 'of an item that was removed and made again',
      arrange: async (barcode) => {
        await stock({ name: 'Cola', is_active: false }, { barcode })
        await stock({ name: 'New Cola' }, { name: 'Can', barcode })
      },
      found: ['New Cola', 'Can'],
    },
    {
      why: 'that another location uses too',
      arrange: async (barcode) => {
        await stock({ name: 'Cola', location_id: randomUUID() }, { barcode })
        await stock({ name: 'Cola here' }, { name: 'Can', barcode })
      },
      found: ['Cola here', 'Can'],
    },
    {
      why: 'of two things is nobody knows which',
      arrange: async (barcode) => {
        await stock({}, { barcode })
        await stock({}, { barcode })
      },
      found: [undefined, undefined],
    },
  ])('$why', async ({ arrange, found }) => {
    const code = randomUUID()
    await arrange(code)
    expect(await findAll(code)).toEqual([found, found])
  })

  test.each([
    { of: 'a variation', item: {}, variation: { barcode: '400-6381-33393-1' }, matched: 'Can' },
    { of: 'an item', item: { barcode: '400-6381-33393-1' }, variation: {}, matched: undefined },
  ])('of $of that was stored with hyphens', async ({ item, variation, matched }) => {
    await stock({ name: 'Cola', ...item }, { name: 'Can', ...variation })
    const found = ['Cola', matched]
    expect(await findAll('4006381333931')).toEqual([found, found])
  })
})

test('a catalog of many items is read with few requests', async () => {
  const rows = Array.from({ length: 1500 }, (_, index) => ({
    id: randomUUID(),
    name: `Item ${index}`,
    price: 1,
  }))
  await supabase.from('pos_items').insert(rows.map((row) => ({ ...row, location_id: shop })))
  await supabase.from('pos_variations').insert(rows.map(({ id }) => ({ item_id: id })))
  const request = jest.spyOn(globalThis, 'fetch')
  const items = await getItems()
  expect(items).toHaveLength(1500)
  expect(request).toHaveBeenCalledTimes(3)
  const copies = await executeSelectQuery('SELECT id FROM pos_items WHERE location_id = ?', [shop])
  expect(copies).toHaveLength(1500)
})
