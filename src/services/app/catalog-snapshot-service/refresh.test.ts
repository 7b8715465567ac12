import '@test/register-settings'

import { backend, operator, signUpOwner } from '@test/backend'
import { aBigSnapshot, aCategory, anItem, aVariation } from '@test/catalog'
import { commitCatalogSnapshot, getCatalogGeneration } from '@/services/platform/database/catalog-commit'
import { pauseTouching, setTouchedRecords } from '@/services/platform/database/catalog-touched'
import { executeSelectQuery, getDatabase } from '@/services/platform/database/engine'
import { enqueue } from '@/services/platform/database/outbox'
import { createTables } from '@/services/platform/database/schema'
import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import { clearPerformanceMetrics, getRecentPerformanceMetrics } from '@/services/platform/performance-spans'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import type { CatalogItem, ItemVariation } from '@/types/catalog'
import type { Location } from '@/types/location'
import { filterItemsBySearchQuery } from '@/utils/item-search'

import { subscribeToCatalogChanges } from '@/services/app/feeds/catalog'
import { readCachedCatalog } from '@/services/app/startup/cache'
import { publishCatalogSnapshot } from '@/services/app/catalog-publication'
import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
import {
  clearCatalogFetchCounters,
  fetchCatalogSnapshot,
  getCatalogFetchCounters,
  refreshCatalogSnapshot,
} from './index'

let owner: Awaited<ReturnType<typeof signUpOwner>>
let userId: string
let shop: string

const moveTo = (id: string) => useLocationStore.setState({ currentLocation: { id } as Location })

async function signIn({ email, password }: { email: string; password: string }) {
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  return data.user
}

beforeAll(async () => {
  owner = await signUpOwner()
  userId = owner.userId
  useAuthStore.getState().setUser(await signIn(owner))
})
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  shop = randomUUID()
  moveTo(shop)
  clearCatalogFetchCounters()
  clearPerformanceMetrics()
})
afterEach(() => {
  jest.restoreAllMocks()
  queryClient.clear()
  usePOSDataStore.getState().clearDataCache()
})
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

type Table = 'pos_items' | 'pos_variations' | 'pos_categories'

async function insert(table: Table, rows: object[]) {
  for (let start = 0; start < rows.length; start += 2500) {
    const { error } = await supabase.from(table).insert(rows.slice(start, start + 2500) as never)
    if (error) throw error
  }
}

const owned = () => ({ user_id: userId, location_id: shop })

/** On the backend only. */
async function stock(items: CatalogItem[]) {
  await insert(
    'pos_items',
    items.map(({ variations: _, ...item }) => ({ ...item, ...owned() })),
  )
  await insert(
    'pos_variations',
    items.flatMap(({ variations = [] }) => variations.map((variation) => ({ ...variation, ...owned() }))),
  )
}

/** Without stock the backend has no ledger rows to write. */
const emptied = (variation: ItemVariation) => ({ ...variation, stock_quantity: 0 })

const addFault = (fault: object) =>
  fetch(`${backend.url}/test/faults`, { method: 'POST', body: JSON.stringify(fault) })

const refresh = () => refreshAndPublishCatalogSnapshot(userId, shop)
const shownItems = () =>
  queryClient.getQueryData<CatalogItem[]>(queryKeys.items.list({ includeInactive: false, locationId: shop }))
const localRow = async (table: Table, id: string) =>
  (await executeSelectQuery(`SELECT * FROM ${table} WHERE id = ?`, [id]))[0]

test('a big catalog is read, committed and shown once, however many ask at once', async () => {
  const { categories, items } = aBigSnapshot()
  const [first] = items
  await insert(
    'pos_categories',
    categories.map((category) => ({ ...category, ...owned() })),
  )
  await stock(items.map((item) => ({ ...item, variations: item.variations!.map(emptied) })))

  const requests = jest.spyOn(globalThis, 'fetch')
  const [result, ...others] = await Promise.all([refresh(), refresh(), refresh()])
  expect(others).toEqual([result, result])
  const reads = requests.mock.calls.map(([address]) => String(address).match(/v1\/(\w+)/)?.[1])
  expect([...new Set(reads)].sort()).toEqual([
    'pos_categories',
    'pos_departments',
    'pos_discounts',
    'pos_items',
    'pos_units',
    'rpc',
  ])
  expect(getCatalogFetchCounters()).toMatchObject({ requested: 3, started: 1, deduplicated: 2, completed: 1 })
  const metrics = getRecentPerformanceMetrics().map(({ name }) => name)
  expect(metrics.filter((name) => name === 'catalog.commit')).toHaveLength(1)

  const counts = { itemCount: 10_000, variationCount: 15_000, categoryCount: 300 }
  expect(await getCatalogGeneration(userId, shop)).toMatchObject(counts)
  expect(usePOSDataStore.getState()).toMatchObject({ itemsCount: 10_000, isInitialDataLoaded: true })
  const shown = shownItems()!
  expect(shown).toHaveLength(10_000)

  await supabase.from('pos_items').update({ name: 'Aardvark' }).eq('id', first!.id)
  const { generation } = await refresh()
  expect(generation.checksum).not.toBe(result.generation.checksum)
  const before = new Set(shown)
  expect(shownItems()!.filter((item) => !before.has(item))).toMatchObject([{ name: 'Aardvark' }])
})

test('a catalog with one bad row, or half read, changes nothing', async () => {
  await stock([anItem({ name: 'Soda' })])
  await refresh()
  const readAll = async () => [
    await executeSelectQuery('SELECT * FROM pos_items'),
    await executeSelectQuery('SELECT * FROM pos_variations'),
    await getCatalogGeneration(userId, shop),
    usePOSDataStore.getState(),
    shownItems(),
  ]
  const before = await readAll()

  await stock([anItem({ name: 'Water' })])
  const withBadRow = async () => {
    const snapshot = await fetchCatalogSnapshot(userId, shop)
    snapshot.items.push(anItem({ variations: [aVariation({ stock_quantity: -1 })] }))
    return snapshot
  }
  const steps = { commit: commitCatalogSnapshot, publish: publishCatalogSnapshot }
  await expect(refreshCatalogSnapshot(userId, shop, { ...steps, fetch: withBadRow })).rejects.toMatchObject({
    code: 'SQLITE_CONSTRAINT_CHECK',
  })
  // The whole is read because the changes cannot be.
  await addFault({ path: `/rest/v1/rpc/catalog_changes`, status: 500, times: 1 })
  await addFault({ path: `/rest/v1/pos_discounts*${shop}`, status: 500, times: 1 })
  await expect(refresh()).rejects.toThrow('Failed to fetch pos_discounts: ')
  expect(getCatalogFetchCounters()).toMatchObject({ failed: 2 })
  expect(await readAll()).toEqual(before)

  await refresh()
  expect(shownItems()).toHaveLength(2)
})

const pagesOf = (table: string, requests: jest.SpyInstance) =>
  requests.mock.calls.filter(([address]) => String(address).includes(`/v1/${table}`)).length

test('a register that has lost a row reads the whole catalog', async () => {
  const [soda, water] = [anItem({ name: 'Soda' }), anItem({ name: 'Water' })]
  await stock([soda, water])
  await refresh()
  // Unnoticed: as if the backend had never told of it.
  await writeTransaction(async (tx) => {
    await pauseTouching(tx)
    await tx.run('UPDATE pos_items SET is_active = 0 WHERE id = ?', [soda.id])
    await setTouchedRecords(tx, [])
  })
  const requests = jest.spyOn(globalThis, 'fetch')
  await refresh()
  expect(await localRow('pos_items', soda.id)).toMatchObject({ is_active: 1 })
  await refresh()
  expect(pagesOf('pos_items', requests)).toBe(1)
})

test('the file of an earlier version is read whole once, and then finds codes without a network', async () => {
  const item = anItem({ name: 'Soda' })
  item.variations = [aVariation({ item_id: item.id, sku: 'SKU-77', gtin: '4006381333931' })]
  await stock([item])
  await refresh()
  const file = getDatabase()!
  const triggers = await executeSelectQuery<{ name: string }>(
    `SELECT name FROM sqlite_master WHERE type = 'trigger' AND tbl_name = 'pos_variations'`,
  )
  for (const { name } of triggers) await file.exec(`DROP TRIGGER ${name}`)
  await file.exec('ALTER TABLE pos_variations DROP COLUMN sku; ALTER TABLE pos_variations DROP COLUMN gtin')
  await createTables(file)

  const requests = jest.spyOn(globalThis, 'fetch')
  await refresh()
  await refresh()
  expect(pagesOf('pos_items', requests)).toBe(1)
  const { snapshot } = await readCachedCatalog(userId, shop)
  for (const code of ['sku-77', '4006381333931']) {
    expect(filterItemsBySearchQuery(snapshot.items, code)).toMatchObject([{ name: 'Soda' }])
  }
})

test('an edit that waits here stands against an older catalog and yields to a newer one', async () => {
  const item = anItem({ name: 'Chai' })
  await stock([item])
  const edit = { name: 'Masala chai', updated_at: '2026-01-02T08:00:00.000Z' }
  await writeTransaction((tx) =>
    enqueue(tx, [{ table_name: 'pos_items', record_id: item.id, operation: 'update', data: edit }]),
  )
  await refresh()
  expect(shownItems()).toMatchObject([{ name: 'Masala chai' }])
  expect(await localRow('pos_items', item.id)).toMatchObject({ name: 'Masala chai' })

  await supabase.from('pos_items').update({ name: 'Black chai' }).eq('id', item.id)
  await refresh()
  expect(shownItems()).toMatchObject([{ name: 'Black chai' }])
  expect(await localRow('pos_items', item.id)).toMatchObject({ name: 'Black chai' })
})

test('what cannot be sold or names a row that is gone is left out, and the rest is shown', async () => {
  const [drinks, teas] = [aCategory({ name: 'Drinks', is_active: false }), aCategory({ name: 'Teas' })]
  await insert(
    'pos_categories',
    [drinks, { ...teas, parent_id: drinks.id }].map((row) => ({ ...row, ...owned() })),
  )
  const chai = anItem({ name: 'Chai', category_id: drinks.id, unit_id: randomUUID() })
  chai.variations = [
    aVariation({ item_id: chai.id, name: 'Large', created_at: '2026-01-01T08:00:02Z' }),
    aVariation({ item_id: chai.id, name: 'Small', created_at: '2026-01-01T08:00:01Z' }),
    aVariation({ item_id: chai.id, name: 'Old', is_active: false }),
  ]
  const gone = anItem({ name: 'Gone' })
  gone.variations = [aVariation({ item_id: gone.id, is_active: false })]
  await stock([chai, gone])

  const { snapshot } = await refresh()
  expect(snapshot.items).toMatchObject([{ name: 'Chai', variations: [{ name: 'Small' }, { name: 'Large' }] }])
  expect(snapshot.items[0]).not.toHaveProperty('category_id')
  expect(snapshot.items[0]).not.toHaveProperty('unit_id')
  expect(snapshot.categories).toMatchObject([{ name: 'Teas', parent_id: null }])
})

test.each([
  { why: 'the register was moved', change: () => moveTo(randomUUID()) },
  { why: 'the account signed out', change: () => useAuthStore.getState().setUser(null) },
])('a refresh that ends after $why shows nothing', async ({ change }) => {
  const { user } = useAuthStore.getState()
  await stock([anItem()])
  const running = refresh()
  change()
  await running
  expect(queryClient.getQueryCache().getAll()).toEqual([])
  expect(usePOSDataStore.getState()).toMatchObject({ itemsCount: 0, isInitialDataLoaded: false })
  useAuthStore.getState().setUser(user)
})

test('without a session of its owner a catalog is an error, never empty', async () => {
  const item = anItem()
  await stock([item])
  await refresh()
  await supabase.auth.signOut({ scope: 'local' })
  await expect(refresh()).rejects.toThrow('Failed to fetch ')
  await signIn(await signUpOwner())
  await expect(refresh()).rejects.toThrow('session of its owner')
  await signIn(owner)
  expect(await localRow('pos_items', item.id)).toMatchObject({ is_active: 1 })
})

test('a change made elsewhere arrives as one more refresh, also one from before the feed was live', async () => {
  const item = anItem({ name: 'Chai' })
  await stock([item])
  await refresh()
  const rename = (name: string) => operator().from('pos_items').update({ name }).eq('id', item.id)
  let tell = () => {}
  const refreshed = () => new Promise<void>((resolve) => (tell = resolve))

  await rename('Masala chai')
  clearCatalogFetchCounters()
  const live = refreshed()
  const unsubscribe = subscribeToCatalogChanges({
    userId,
    locationId: shop,
    refresh: (...scope) => refreshAndPublishCatalogSnapshot(...scope).then(() => tell()),
  })
  await live
  expect(shownItems()).toMatchObject([{ name: 'Masala chai' }])

  await Promise.all([refreshed(), rename('Iced chai')])
  unsubscribe()
  expect(shownItems()).toMatchObject([{ name: 'Iced chai' }])
  expect(getCatalogFetchCounters()).toMatchObject({ requested: 2 })
  await supabase.realtime.disconnect()
})
