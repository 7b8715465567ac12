import { randomUUID } from 'node:crypto'

import type { CatalogSnapshot } from '@/types/catalog-snapshot'

import { aBigSnapshot, aCategory, anItem, aSnapshot, aVariation, longAgo } from '@test/catalog'
import { commitCatalogSnapshot, getCatalogGeneration } from './catalog-commit'
import { isPendingCatalogMutationSuperseded } from './catalog-mutations'
import { executeSelectQuery, safeExecuteQuery } from './engine'
import { enqueue, type LocalChange } from './outbox'
import { writeTransaction } from './transaction'

const later = '2026-01-01T09:00:00.000Z'

const queue = (change: LocalChange) => writeTransaction((tx) => enqueue(tx, [change]))
const read = (table: string, id: string) =>
  executeSelectQuery(`SELECT * FROM ${table} WHERE id = ?`, [id]).then(([row]) => row)
const isWaiting = async (recordId: string) =>
  (await executeSelectQuery('SELECT 1 FROM sync_queue WHERE record_id = ?', [recordId])).length > 0

test('a big catalog is replaced whole, or with one bad row not at all', async () => {
  const first = aBigSnapshot()
  const { generation } = await commitCatalogSnapshot(first)
  expect(generation).toMatchObject({ itemCount: 10_000, variationCount: 15_000, categoryCount: 300 })

  const readAll = () =>
    Promise.all(
      ['pos_items', 'pos_variations', 'pos_categories', 'sync_queue', 'catalog_generations'].map((table) =>
        executeSelectQuery(`SELECT * FROM ${table} ORDER BY rowid`),
      ),
    )
  const [edited, ...others] = first.items
  await queue({
    table_name: 'pos_items',
    record_id: edited!.id,
    operation: 'update',
    data: { name: 'Overtaken', updated_at: longAgo },
  })
  const before = await readAll()

  const next: CatalogSnapshot = {
    ...first,
    generation: 'next',
    categories: [],
    items: [
      { ...edited!, name: 'Renamed', updated_at: later },
      ...others.slice(0, -2),
      { ...others.at(-1)!, variations: [aVariation({ stock_quantity: -1 })] },
    ],
  }
  await expect(commitCatalogSnapshot(next)).rejects.toMatchObject({ code: 'SQLITE_CONSTRAINT_CHECK' })
  expect(await readAll()).toEqual(before)
  expect(await getCatalogGeneration(first.userId, first.locationId)).toEqual(generation)

  next.items.pop()
  await commitCatalogSnapshot(next)
  expect(await read('pos_items', edited!.id)).toMatchObject({ name: 'Renamed', is_active: 1 })
  expect(await isWaiting(edited!.id)).toBe(false)
  const active = await executeSelectQuery('SELECT count(*) AS count FROM pos_items WHERE is_active = 1')
  expect(active).toEqual([{ count: 9_998 }])
  expect(await getCatalogGeneration(first.userId, first.locationId)).toMatchObject({ generation: 'next' })
  expect(await getCatalogGeneration(randomUUID(), first.locationId)).toBeNull()
})

test.each([
  {
    why: 'an older edit is overtaken',
    edit: { name: 'Mine', updated_at: longAgo },
    name: 'Theirs',
    stays: false,
  },
  {
    why: 'an edit of the same time stands',
    edit: { name: 'Mine', updated_at: later },
    name: 'Mine',
    stays: true,
  },
  { why: 'an edit without a time stands', edit: { name: 'Mine' }, name: 'Mine', stays: true },
  { why: 'an empty edit changes nothing', edit: null, name: 'Theirs', stays: true },
])('a waiting edit of a category: $why', async ({ edit, name, stays }) => {
  const category = aCategory({ name: 'Theirs', updated_at: later })
  await queue({ table_name: 'pos_categories', record_id: category.id, operation: 'update', data: edit })

  const { snapshot } = await commitCatalogSnapshot(aSnapshot({ categories: [category] }))

  expect(snapshot.categories).toEqual([expect.objectContaining({ id: category.id, name })])
  expect(await read('pos_categories', category.id)).toMatchObject({ name, sync_status: 'synced' })
  expect(await isWaiting(category.id)).toBe(stays)
})

test('a price changed here outlives the sale that lowered the stock after it', async () => {
  const item = anItem()
  const [variation] = item.variations!
  for (const data of [{ price: 99, track_stock: 1 }, { stock_quantity: 3 }]) {
    await queue({ table_name: 'pos_variations', record_id: variation!.id, operation: 'update', data })
  }
  const { snapshot } = await commitCatalogSnapshot(aSnapshot({ items: [item] }))
  const merged = { price: 99, stock_quantity: 3 }
  expect(snapshot.items[0]?.variations).toEqual([{ ...variation, ...merged, track_stock: true }])
  expect(await read('pos_variations', variation!.id)).toMatchObject(merged)
})

test.each([
  { why: 'its price stands', edit: { price: 99, stock_quantity: 3 }, price: 99, stays: true },
  { why: 'nothing else was edited', edit: { stock_quantity: 3 }, price: 1000, stays: false },
])('a sale elsewhere overtakes a stock count made here: $why', async ({ edit, price, stays }) => {
  const item = anItem()
  const variation = { ...item.variations![0]!, price: 1000, stock_quantity: 8, updated_at: later }
  const data = { ...edit, updated_at: longAgo }
  await queue({ table_name: 'pos_variations', record_id: variation.id, operation: 'update', data })
  await commitCatalogSnapshot(aSnapshot({ items: [{ ...item, variations: [variation] }] }))
  expect(await read('pos_variations', variation.id)).toMatchObject({ price, stock_quantity: 8 })
  expect(await isWaiting(variation.id)).toBe(stays)
})

test('an item deleted here stays out with its variations', async () => {
  const item = anItem()
  const other = anItem()
  await queue({ table_name: 'pos_items', record_id: item.id, operation: 'delete' })
  const { snapshot, generation } = await commitCatalogSnapshot(aSnapshot({ items: [item, other] }))
  expect(snapshot.items).toEqual([other])
  expect(generation).toMatchObject({ itemCount: 1, variationCount: 1 })
  expect(await read('pos_items', item.id)).toBeUndefined()
  expect(await read('pos_variations', item.variations![0]!.id)).toBeUndefined()
})

test('what a snapshot no longer holds becomes inactive, unless it was edited here or is not its own', async () => {
  const [userId, locationId] = [randomUUID(), randomUUID()]
  const owned = { user_id: userId }
  const [gone, edited, refused, elsewhere] = [anItem(owned), anItem(owned), anItem(owned), anItem(owned)]
  await commitCatalogSnapshot(aSnapshot({ userId, locationId: randomUUID(), items: [elsewhere] }))
  const unit = { name: 'Kilogram', abbreviation: 'kg', is_active: true, user_id: userId }
  const [own, system] = [
    { ...unit, id: randomUUID(), is_system: false },
    { ...unit, id: randomUUID(), is_system: true },
  ]
  await commitCatalogSnapshot(
    aSnapshot({ userId, locationId, items: [gone, edited, refused], units: [own, system] }),
  )
  for (const item of [edited, refused]) {
    await queue({ table_name: 'pos_items', record_id: item.id, operation: 'update', data: { name: 'Mine' } })
  }
  await safeExecuteQuery(`UPDATE sync_queue SET status = 'failed' WHERE record_id = ?`, [refused.id])

  await commitCatalogSnapshot(aSnapshot({ userId, locationId }))

  const isActive = async (table: string, ids: string[]) =>
    Promise.all(ids.map(async (id) => (await read(table, id))?.is_active))
  const items = [gone, edited, refused, elsewhere]
  expect(await isActive('pos_items', items.map((item) => item.id))).toEqual([0, 1, 0, 1]) // prettier-ignore
  const variations = items.map((item) => item.variations![0]!.id)
  expect(await isActive('pos_variations', variations)).toEqual([0, 0, 0, 1])
  expect(await isActive('pos_units', [own.id, system.id])).toEqual([0, 1])
})

test.each([
  { operation: 'DELETE', edited: longAgo, superseded: false },
  { operation: 'UPDATE', edited: longAgo, superseded: true },
  { operation: 'update', edited: 'yesterday', superseded: false },
])('$operation of $edited is overtaken: $superseded', ({ operation, edited, superseded }) => {
  const mutation = { operation, data: { updated_at: edited } }
  expect(isPendingCatalogMutationSuperseded('2026-01-01T09:00:00.123456+00:00', mutation)).toBe(superseded)
  expect(isPendingCatalogMutationSuperseded(null, mutation)).toBe(false)
})
