import { openShop, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { operator } from '@test/backend'
import { createDice } from '@test/dice'
import { publishCatalogSnapshot } from '@/services/app/catalog-publication'
import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
import { readCachedCatalog } from '@/services/app/startup/cache'
import { decrementCartVariationStock } from '@/services/domain/payments/stock'
import { getItems } from '@/services/domain/pos-service/items'
import { commitCatalogSnapshot, getCatalogGeneration } from '@/services/platform/database/catalog-commit'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { enqueue } from '@/services/platform/database/outbox'
import { updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import type { CatalogItem } from '@/types/catalog'

import { fetchCatalogSnapshot, refreshCatalogSnapshot } from '.'

// A register that reads only what has changed must end up with what one has that reads everything. More seeds:
// SEEDS=1-500 npm run test:unit -- catalog-snapshot-service/changes

const [firstSeed, lastSeed = firstSeed] = process.env.SEEDS?.split('-').map(Number) ?? []
const seeds = firstSeed
  ? Array.from({ length: lastSeed! - firstSeed + 1 }, (_, index) => firstSeed + index)
  : [2, 7, 87]
const rounds = 15

const tables = [
  ...(['pos_items', 'pos_variations', 'pos_categories'] as const),
  ...(['pos_departments', 'pos_units', 'pos_discounts'] as const),
]
type Table = (typeof tables)[number]
const lists = ['items', 'categories', 'departments', 'units', 'discounts'] as const

const ask = supabase.rpc.bind(supabase)

let userId: string
beforeAll(async () => {
  userId = await signInNewOwner()
  useAuthStore.getState().setUser((await supabase.auth.getUser()).data.user)
})
afterEach(() => {
  jest.restoreAllMocks()
  queryClient.clear()
})
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

/** A shop whose catalog many people change at once, this register among them. */
function openBusyShop(seed: number) {
  const roll = createDice(seed)
  const oneOf = <T>(list: readonly T[]): T => list[roll(list.length)]!
  const maybe = (ids: string[]) => (ids.length && roll(3) ? oneOf(ids) : null)
  const here = openShop()
  const [elsewhere, stranger] = [randomUUID(), randomUUID()]
  const place = () => (roll(4) ? here : elsewhere)
  const ids = Object.fromEntries(tables.map((table) => [table, [] as string[]])) as Record<Table, string[]>
  const names = ['chai', 'Chapati', 'beer', 'Éclair', 'ale', 'Zinger']
  const name = () => `${oneOf(names)} ${roll(50)}`

  // Made by others. What the backend refuses has not happened.

  async function add(table: Table, row: object) {
    const id = randomUUID()
    const { error } = await supabase.from(table).insert({ id, ...row } as never)
    if (!error) ids[table].push(id)
    return id
  }
  const addVariation = (item_id: string) =>
    add('pos_variations', {
      item_id,
      name: name(),
      price: roll(5000),
      stock_quantity: roll(50),
      sku: `S${roll(99)}`,
      unit_id: maybe(ids.pos_units),
      is_active: roll(5) > 0,
    })
  async function addItem() {
    const filed = { category_id: maybe(ids.pos_categories), department_id: maybe(ids.pos_departments) }
    const row = { name: name(), price: roll(5000), location_id: place(), unit_id: maybe(ids.pos_units) }
    const id = await add('pos_items', { ...row, ...filed })
    for (let count = roll(3); count >= 0; count--) await addVariation(id)
  }
  /** It may have been made long ago, on a device that was offline until now. */
  async function edit(table: Table, changes: object) {
    const updated_at = new Date(Date.now() - roll(9_000_000)).toISOString()
    const row = roll(2) ? changes : { ...changes, updated_at }
    if (ids[table].length > 0)
      await supabase
        .from(table)
        .update(row as never)
        .eq('id', oneOf(ids[table]))
  }
  const remove = async (table: Table) => {
    if (ids[table].length > 0) await supabase.from(table).delete().eq('id', oneOf(ids[table]))
  }
  const giveAway = async (table: Table) => {
    const user_id = roll(3) ? userId : stranger
    if (ids[table].length > 0) await operator().from(table).update({ user_id }).eq('id', oneOf(ids[table]))
  }
  const growth = [
    addItem,
    addItem,
    addItem,
    addItem,
    () => ids.pos_items.length && addVariation(oneOf(ids.pos_items)),
    () =>
      add('pos_categories', {
        name: name(),
        location_id: place(),
        parent_id: maybe(ids.pos_categories),
        department_id: maybe(ids.pos_departments),
      }),
    () => add('pos_departments', { name: name(), location_id: place() }),
    () => add('pos_units', { name: name(), abbreviation: 'u', category: oneOf(['Weight', 'count']) }),
    () => add('pos_discounts', { name: name(), type: 'percentage', amount: roll(50), location_id: place() }),
  ]
  const byOthers = [
    ...growth,
    () => edit('pos_items', { price: roll(5000) }),
    () => edit('pos_items', { name: name(), category_id: maybe(ids.pos_categories) }),
    () => edit('pos_variations', { stock_quantity: roll(50), gtin: `${roll(99)}` }),
    () => edit('pos_variations', { item_id: oneOf(ids.pos_items) }),
    () => edit('pos_categories', { name: name(), parent_id: maybe(ids.pos_categories) }),
    ...tables.flatMap((table) => [
      () => edit(table, { is_active: false }),
      () => edit(table, { is_active: true }),
      () => edit(table, { is_active: true }),
      () => table !== 'pos_variations' && edit(table, { location_id: place() }),
      () => remove(table),
      () => giveAway(table),
    ]),
  ]

  // Made here: it waits to be sent, or is dropped

  const listItems = async () => (await readCachedCatalog(userId, here)).snapshot.items
  async function editHere() {
    const items = await listItems()
    if (items.length === 0) return
    const { variations, ...base } = oneOf(items)
    const variation = roll(2) ? variations?.[0] : null
    const [table, row] = variation ? (['pos_variations', variation] as const) : (['pos_items', base] as const)
    const changes = { price: roll(5000), is_active: roll(6) > 0, updated_at: new Date().toISOString() }
    await writeTransaction(async (tx) => {
      await updateRow(tx, table, row.id, changes)
      await enqueue(tx, [
        { table_name: table, record_id: row.id, operation: 'update', data: changes, base: row },
      ])
    })
  }
  async function sellHere() {
    const sold = (await listItems())
      .flatMap(({ variations = [] }) => variations)
      .filter((variation) => variation.stock_quantity > 0)
    if (sold.length === 0) return
    const { id, item_id, price } = oneOf(sold)
    const line = { item_id, variation_id: id, name: 'Any', price, quantity: 1 }
    const sale = { tag: 'test', reference: randomUUID(), userId, locationId: here }
    await writeTransaction((tx) => decrementCartVariationStock(tx, [line], sale))
  }
  const giveUp = (table: string) => safeExecuteQuery(`DELETE FROM ${table} WHERE rowid % 3 = ?`, [roll(3)])
  const byThisRegister = [
    editHere,
    editHere,
    sellHere,
    sellHere,
    () => giveUp('sync_queue'),
    () => giveUp('inventory_movements'),
    () => getItems(null, true),
  ]

  /** As if all changes since the last read were still being written, while a later one is done. */
  async function endLate() {
    await supabase.from('profiles').update({ username: randomUUID() }).eq('id', userId)
    const { data } = await supabase.rpc('catalog_changes', { p_location_id: here })
    const lastRead = await getCatalogGeneration(userId, here)
    if (!lastRead?.readTo) return
    const [history, seen] = lastRead.readTo.split(' ')
    const [first, next] = seen!.split(':').map(Number)
    const last = Number((data as { next: string }).next.split(':')[1]) - 1
    const running = Array.from({ length: last - next! }, (_, index) => next! + index)
    const cursor = `${history} ${first}:${last + 1}:${running}`
    if (last > next!)
      await safeExecuteQuery('UPDATE catalog_generations SET read_to = ? WHERE location_id = ?', [
        cursor,
        here,
      ])
  }

  return { roll, oneOf, here, growth, byOthers, byThisRegister, endLate }
}

/** Copies of single rows have 0 for a cost that is missing. */
const comparable = (row: object): object =>
  JSON.parse(JSON.stringify(row), (key, value) =>
    key === 'sync_status' ? undefined : key === 'cost_price' ? (value ?? 0) : value,
  )

test.each(seeds)('changes alone come to the same as the whole catalog, seed %i', async (seed) => {
  const told = jest.spyOn(console, 'warn')
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  const { roll, oneOf, here, growth, byOthers, byThisRegister, endLate } = openBusyShop(seed)
  // A few items at a time, for long answers come in pages.
  jest
    .spyOn(supabase, 'rpc')
    .mockImplementation(((name: 'catalog_changes', values: { p_location_id: string }) =>
      ask(name, name === 'catalog_changes' ? { ...values, p_most: 5 } : values)) as never)
  const read = () => refreshAndPublishCatalogSnapshot(userId, here)
  const some = async (steps: (() => unknown)[], most: number) => {
    for (let count = roll(most); count > 0; count--) await oneOf(steps)()
  }
  const whole = queryKeys.items.list({ includeInactive: false, locationId: here })
  const tell = ({ id, name, price, variations = [] }: CatalogItem) =>
    [id, name, price, ...variations.map(({ stock_quantity }) => stock_quantity)].join()

  for (let count = 0; count < 40; count++) await oneOf(growth)()
  await read()
  for (let round = 0; round < rounds; round++) {
    await some(byOthers, 8)
    await some(byThisRegister, 4)
    if (roll(3) === 0) await endLate()
    // The next read finds what has happened during this one.
    if (roll(2)) await Promise.all([read(), some(byThisRegister, 4), some(byOthers, 3)])
    await read()
    if (roll(2)) continue
    const byChanges = (await readCachedCatalog(userId, here)).snapshot
    expect([round, queryClient.getQueryData<CatalogItem[]>(whole)?.map(tell)]).toEqual([
      round,
      byChanges.items.map(tell),
    ])
    await refreshCatalogSnapshot(userId, here, {
      fetch: fetchCatalogSnapshot,
      commit: commitCatalogSnapshot,
      publish: publishCatalogSnapshot,
    })
    const byWhole = (await readCachedCatalog(userId, here)).snapshot
    for (const list of lists) {
      expect([round, comparable(byChanges[list])]).toEqual([round, comparable(byWhole[list])])
    }
  }
  const wholeReads = told.mock.calls.filter(([text]) => String(text).includes('instead of its changes'))
  expect(wholeReads).toEqual([])
})
