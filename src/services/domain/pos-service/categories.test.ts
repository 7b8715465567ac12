/*
 * Runs the category reads and changes with and without a connection, to see what the backend, the
 * copies on this device and the outbox each hold afterwards. One owner is signed in for the whole
 * file, while each test opens a shop of its own, so lists and counts start empty. Rows made with
 * `add` bypass the category functions, and this device learns of them only by reading.
 */
import { goOffline, goOnline, openShop, readOutbox, failNext, signInNewOwner } from '@test/owner-session'

import { randomUUID } from '@/services/platform/device/random'
import { setForcedOfflineMode } from '@/services/platform/network-mock'
import { supabase } from '@/services/platform/supabase'

import { getCategories, getCategoriesWithCounts, getCategoryById, getCategoryDetails } from './categories'
import { createCategory, deleteCategory, updateCategory } from './category-changes'
import { getItems } from './items'

let userId: string
let shop: string

beforeAll(async () => {
  userId = await signInNewOwner()
})
beforeEach(() => {
  shop = openShop()
  // Keeps expected messages out of the output: an edit that could not be sent, for one, is logged
  // as an error before it waits.
  for (const method of ['log', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
// Undoes both ways of being offline, as several tests end in one of them and the next may need the
// backend from its first line.
afterEach(async () => {
  setForcedOfflineMode(false)
  await goOnline()
})

/** On the backend only. */
async function add(table: 'pos_categories' | 'pos_items', fields: object): Promise<string> {
  // The given fields come last, so a row can have another name or belong to another shop.
  const row = { name: 'Chai', location_id: shop, ...fields }
  const { data } = await supabase
    .from(table)
    .insert(row as never)
    .select('id')
    .single()
    .throwOnError()
  return data.id
}

/**
 * Asks the backend, not this device. A missing row gives null instead of an error.
 */
const readCategory = async (id: string) =>
  (await supabase.from('pos_categories').select('*').eq('id', id).maybeSingle()).data

test('the tree and the counts that were read online are there offline', async () => {
  const drinks = await add('pos_categories', { name: 'Drinks' })
  const teas = await add('pos_categories', { name: 'Teas', parent_id: drinks })
  const old = await add('pos_categories', { name: 'Old', is_active: false })
  await add('pos_categories', { name: 'Elsewhere', location_id: randomUUID() })
  await add('pos_categories', { name: 'Iced', parent_id: old })
  // Of these three items, the first counts for Teas at once, the second only when inactive things
  // are asked for, and the third nowhere, as it has no category.
  await add('pos_items', { category_id: teas })
  await add('pos_items', { category_id: teas, is_active: false })
  await add('pos_items', {})

  // Run online and then offline, so the copies must give the same answers as the backend.
  const check = async () => {
    expect(await getCategories()).toMatchObject([
      { name: 'Drinks', is_active: true, subcategories: [{ name: 'Teas', subcategories: [] }] },
      // Its parent is not in the list.
      { name: 'Iced', subcategories: [] },
    ])
    // A flat list by name, in contrast to the tree above. Only direct items count: Drinks has 0
    // although its subcategory Teas has 1.
    expect(await getCategoriesWithCounts()).toMatchObject([
      { name: 'Drinks', itemCount: 0, subcategoryCount: 1, subcategories: [] },
      { name: 'Iced', itemCount: 0, subcategoryCount: 0 },
      { name: 'Teas', itemCount: 1, subcategoryCount: 0 },
    ])
    expect(await getCategoriesWithCounts(true)).toMatchObject([
      { name: 'Drinks' },
      { name: 'Iced' },
      { name: 'Old', is_active: false, subcategoryCount: 1 },
      { name: 'Teas', itemCount: 2 },
    ])
  }
  // Reads the items while there is a connection, so that this device has copies to count from
  // later.
  await getItems(null, true)
  await check()
  goOffline()
  await check()

  // Still offline: the copies of the former shop must not show up in the new one.
  openShop()
  expect(await getCategoriesWithCounts()).toEqual([])
})

test('an empty answer of the backend hides nothing that is on this device', async () => {
  const id = await add('pos_categories', { name: 'Drinks' })
  await getCategories()
  // Deleted behind the device's back, so its copy stays. An empty list from the backend is then
  // answered from the copies.
  await supabase.from('pos_categories').delete().eq('id', id)
  expect(await getCategories()).toMatchObject([{ id }])
  expect(await getCategoriesWithCounts()).toMatchObject([{ id }])
})

test('one category comes with what is in it', async () => {
  const drinks = await add('pos_categories', { name: 'Drinks' })
  const teas = await add('pos_categories', { name: 'Teas', parent_id: drinks })
  const item_id = await add('pos_items', { category_id: drinks })
  await add('pos_items', { category_id: teas })
  await supabase.from('pos_variations').insert([
    { item_id, name: 'Large' },
    { item_id, name: 'Old', is_active: false },
  ])
  // The item in Teas shows up only as a count there, not among the items of Drinks, and the
  // inactive variation is left out.
  expect(await getCategoryDetails(drinks)).toMatchObject({
    category: { name: 'Drinks' },
    subcategories: [{ name: 'Teas', itemCount: 1, subcategoryCount: 0 }],
    items: [{ name: 'Chai', variations: [{ name: 'Large' }] }],
  })
  expect(await getCategoryById(drinks)).toMatchObject({ name: 'Drinks' })

  await getCategories()
  await getItems()
  // Only the items cannot be read here, although there is a connection. They then come from the
  // copies made just before.
  await failNext(userId, 'GET', 'pos_items')
  expect((await getCategoryDetails(drinks)).items).toMatchObject([{ name: 'Chai' }])
  goOffline()
  expect(await getCategoryDetails(drinks)).toMatchObject({
    category: { name: 'Drinks' },
    subcategories: [{ name: 'Teas' }],
    items: [{ name: 'Chai', variations: [] }],
  })
  // An unknown category gives empty details offline, while `getCategoryById` rejects even for one
  // whose details were just found.
  expect(await getCategoryDetails(randomUUID())).toEqual({ category: null, subcategories: [], items: [] })
  await expect(getCategoryById(drinks)).rejects.toThrow('Failed to fetch category: ')
})

const rename = (id: string, name: string) => updateCategory(id, { loaded: {}, changed: { name } })

// Only the first case reaches the backend. The other three must look the same to the caller and
// leave their changes in the outbox.
describe.each([
  { why: 'online', isSent: true, arrange: async () => {} },
  { why: 'offline', isSent: false, arrange: async () => goOffline() },
  { why: 'forced offline', isSent: false, arrange: async () => setForcedOfflineMode(true) },
  {
    why: 'not let through',
    isSent: false,
    // Creating and editing take different requests, so each needs a failure of its own.
    arrange: async () => {
      await failNext(userId, 'POST', 'pos_categories')
      await failNext(userId, 'POST', 'rpc/change_record')
    },
  },
])('$why', ({ isSent, arrange }) => {
  test('a category is created and changed', async () => {
    // Made before the connection is disturbed, so in all four cases the backend has a record to
    // rename.
    const drinks = await createCategory({ name: 'Drinks', description: 'Hot and cold' })
    const id = randomUUID()
    await arrange()
    expect(await createCategory({ id, name: 'Teas' })).toMatchObject({ id, name: 'Teas', is_active: true })
    expect(await rename(drinks.id, 'Beverages')).toMatchObject({
      id: drinks.id,
      name: 'Beverages',
      description: 'Hot and cold',
      is_active: true,
    })
    // In the order of the calls. The insert carries the user and the shop, which the caller did
    // not give.
    const waiting = [
      {
        table_name: 'pos_categories',
        operation: 'insert',
        record_id: id,
        data: { id, name: 'Teas', user_id: userId, location_id: shop },
      },
      { operation: 'update', record_id: drinks.id, data: { name: 'Beverages' } },
    ]
    expect(await readOutbox()).toMatchObject(isSent ? [] : waiting)

    // The copies must show both changes whether or not they were sent.
    goOffline()
    expect(await getCategories()).toMatchObject([{ name: 'Beverages' }, { name: 'Teas' }])
    jest.restoreAllMocks()
    // Where the changes wait, the backend still has the old name and does not know the new
    // category.
    expect([(await readCategory(drinks.id))?.name, (await readCategory(id))?.name]).toEqual(
      isSent ? ['Beverages', 'Teas'] : ['Drinks', undefined],
    )
  })
})

test('offline, a category that this device does not have cannot be changed', async () => {
  goOffline()
  await expect(rename(randomUUID(), 'Teas')).rejects.toThrow('Failed to update category: database error')
  // The failed edit must not stay behind in the outbox.
  expect(await readOutbox()).toEqual([])
})

test('a category that still waits to be sent is changed behind its making', async () => {
  setForcedOfflineMode(true)
  const { id } = await createCategory({ name: 'Drinks' })
  setForcedOfflineMode(false)
  // There is a connection again, yet the edit is not sent: the backend does not have the record
  // while its insert waits, so the edit queues behind that.
  expect(await rename(id, 'Beverages')).toMatchObject({ id, name: 'Beverages', is_active: true })
  expect((await readOutbox()).map(({ operation, data }) => [operation, data?.name])).toEqual([
    ['insert', 'Drinks'],
    ['update', 'Beverages'],
  ])
})

test('an older edit that still waits does not undo a newer change', async () => {
  const { id } = await createCategory({ name: 'Drinks' })
  const gone = await createCategory({ name: 'Juices' })
  setForcedOfflineMode(true)
  await rename(id, 'Older')
  await rename(gone.id, 'Older')
  setForcedOfflineMode(false)
  // Goes to the outbox although the device is online. Sent straight away, it would be undone when
  // "Older" is sent later.
  await rename(id, 'Newer')
  await deleteCategory(gone.id)
  // The deletion is queued too, behind the edit that still waits for that category. Its data holds
  // the last name that this device knew.
  expect((await readOutbox()).map(({ operation, data }) => [operation, data?.name])).toEqual([
    ['update', 'Older'],
    ['update', 'Older'],
    ['update', 'Newer'],
    ['delete', 'Older'],
  ])
})

test('a category is deleted only when nothing is in it, not even inactive things', async () => {
  const drinks = await createCategory({ name: 'Drinks' })
  // Inactive, and so is the item in it. Both must still block the deletion of what they are in.
  const teas = await createCategory({ name: 'Teas', parent_id: drinks.id, is_active: false })
  const item = await add('pos_items', { category_id: teas.id, is_active: false })
  await expect(deleteCategory(drinks.id)).rejects.toThrow(
    'Cannot delete category with 1 subcategories. Please reassign or delete these subcategories first.',
  )
  await expect(deleteCategory(teas.id)).rejects.toThrow(
    'Cannot delete category with 1 items. Please reassign or delete these items first.',
  )
  await supabase.from('pos_items').delete().eq('id', item)
  await deleteCategory(teas.id)
  // A deletion that fails is reported to the caller, and the category stays in the list.
  await failNext(userId, 'DELETE', 'pos_categories')
  await expect(deleteCategory(drinks.id)).rejects.toThrow('Failed to delete category: ')
  expect(await getCategories()).toMatchObject([{ name: 'Drinks' }])
  await deleteCategory(drinks.id)
  // Also shows that the copy is gone, as an empty list from the backend would otherwise bring it
  // back.
  expect(await getCategories()).toEqual([])
})

test('a category whose items could not be counted does not look empty', async () => {
  const { id } = await createCategory({ name: 'Drinks' })
  await add('pos_items', { category_id: id })
  await getItems()
  // Kept from before the spy, as the mock passes the other requests on and would call itself
  // through `globalThis.fetch`.
  const send = globalThis.fetch
  jest
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async (url, request) =>
      String(url).includes('pos_items')
        ? Response.json({ code: '42501' }, { status: 403 })
        : send(url, request),
    )
  // The refused count is made up from the copies that `getItems` left on this device, so the
  // category shows 1 and not 0.
  expect(await getCategoriesWithCounts()).toMatchObject([{ name: 'Drinks', itemCount: 1 }])
})
