import { failNext, goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { operator } from '@test/backend'
import { anItemEdit } from '@test/catalog'
import { aSoda, type Soda, sodas } from '@test/soda'
import { until } from '@test/until'
import { catchUpCatalog, holdCatalogRefreshes } from '@/services/app/catalog-catch-up'
import { followLocalStock } from '@/services/app/catalog-publication'
import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
import {
  clearCatalogFetchCounters,
  getCatalogFetchCounters,
  whenCatalogReadEnded,
} from '@/services/app/catalog-snapshot-service'
import { syncAndCatchUp } from '@/services/app/sync-and-catch-up'
import { syncPendingInventoryMovements } from '@/services/domain/payments/inventory-sync'
import { decrementCartVariationStock } from '@/services/domain/payments/stock'
import { updateItem } from '@/services/domain/pos-service/update-item'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { writeTransaction } from '@/services/platform/database/transaction'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import type { CatalogItem } from '@/types/catalog'

import { subscribeToCatalogChanges } from './catalog'

let userId: string
let locationId: string
let soda: Soda
let unsubscribe = () => {}

async function stockSoda(location_id: string): Promise<Soda> {
  const made = aSoda(userId)
  await supabase
    .from('pos_items')
    .insert({ ...made.item, location_id })
    .throwOnError()
  await supabase
    .from('pos_variations')
    .insert({ ...made.variation, location_id })
    .throwOnError()
  return made
}

beforeAll(async () => {
  followLocalStock()
  userId = await signInNewOwner()
  useAuthStore.getState().setUser((await supabase.auth.getUser()).data.user)
})
beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  locationId = openShop()
  soda = await stockSoda(locationId)
  clearCatalogFetchCounters()
})
afterEach(async () => {
  unsubscribe()
  await whenCatalogReadEnded(userId, locationId)
  await goOnline()
  await safeExecuteQuery('DELETE FROM inventory_movements')
  queryClient.clear()
})
afterAll(async () => {
  await supabase.realtime.disconnect()
  await supabase.auth.signOut({ scope: 'local' })
})

const subscribe = () => void (unsubscribe = subscribeToCatalogChanges({ userId, locationId }))
const reads = () => getCatalogFetchCounters().started

async function goLive() {
  subscribe()
  await catchUpCatalog(userId, locationId)
  clearCatalogFetchCounters()
}

const shownItems = () =>
  queryClient.getQueryData<CatalogItem[]>(queryKeys.items.list({ includeInactive: false, locationId })) ?? []
const shown = () => shownItems().find(({ id }) => id === soda.item.id)?.variations?.[0]
const untilShown = (fields: object) =>
  until(async () => expect.objectContaining({ ...fields }).asymmetricMatch(shown() ?? {}))
const readDevice = () => executeSelectQuery('SELECT * FROM pos_variations WHERE id = ?', [soda.variation.id])

const sellElsewhere = (quantity: number, { variation } = soda, id: string = randomUUID()) =>
  supabase
    .rpc('record_inventory_movement', {
      p_variation_id: variation.id,
      p_movement_type: 'sale_deduction',
      p_quantity_delta: -quantity,
      p_client_movement_id: id,
    })
    .throwOnError()

const sellHere = (quantity: number) =>
  writeTransaction((tx) =>
    decrementCartVariationStock(tx, [sodas(soda, quantity)], {
      tag: 'test',
      reference: null,
      userId,
      locationId,
    }),
  )

const changeElsewhere = (fields: object) =>
  operator().from('pos_variations').update(fields).eq('id', soda.variation.id).throwOnError()

/** When a sale made now is shown, the feed has heard of all that came before it. */
async function expectReads(count: number) {
  const stock_quantity = shown()!.stock_quantity - 1
  await sellElsewhere(1)
  await untilShown({ stock_quantity })
  await whenCatalogReadEnded(userId, locationId)
  expect(reads()).toBe(count)
}

test('sales cost no read of the catalog, and leave what a read would', async () => {
  const [other, ofOtherShop] = [await stockSoda(locationId), await stockSoda(randomUUID())]
  await goLive()
  const findOther = () => shownItems().find(({ id }) => id === other.item.id)
  const untouched = findOther()
  await sellHere(2)
  await sellElsewhere(1, ofOtherShop)
  await sellElsewhere(3)
  await untilShown({ stock_quantity: 5 })
  expect(reads()).toBe(0)
  expect(findOther()).toBe(untouched)

  const stocks = () => shownItems().map(({ id, variations }) => [id, variations?.[0]?.stock_quantity])
  const byFeed = [stocks(), await readDevice()]
  await refreshAndPublishCatalogSnapshot(userId, locationId)
  expect([stocks(), await readDevice()]).toEqual(byFeed)
})

test('what is sold elsewhere is gone here while the catalog is still being read, and after it', async () => {
  const other = await stockSoda(locationId)
  await goLive()
  const send = globalThis.fetch
  const line = { isAnswered: false, setFree: () => {} }
  const isFree = new Promise<void>((resolve) => (line.setFree = resolve))
  const slow = jest.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    const answer = await send(...request)
    if (!String(request[0]).includes('catalog_changes')) return answer
    line.isAnswered = true
    await isFree
    return answer
  })
  await supabase.from('pos_items').update({ name: 'Cola' }).eq('id', other.item.id).throwOnError()
  await until(async () => line.isAnswered)
  await sellElsewhere(3)
  await untilShown({ stock_quantity: 7 })
  line.setFree()
  await until(async () => shownItems().some(({ name }) => name === 'Cola'))
  await untilShown({ stock_quantity: 7 })
  slow.mockRestore()
})

test.each([
  { why: 'a price', fields: { price: 1200, stock_quantity: 4 } },
  { why: 'a code that only a search looks at', fields: { sku: 'S-1' } },
])('any other change is one refresh: $why', async ({ fields }) => {
  await goLive()
  await changeElsewhere(fields)
  await untilShown(fields)
  await expectReads(1)
})

test('an edit that this register has sent is shown, though the device has it already', async () => {
  await goLive()
  await updateItem(soda.item.id, anItemEdit({}, { edited: [{ id: soda.variation.id, price: 1300 }] }))
  await untilShown({ price: 1300 })
})

test('a refresh that failed is made up for at the next change', async () => {
  await goLive()
  await failNext(userId, 'POST', 'rpc/catalog_changes', 'drop')
  await changeElsewhere({ price: 1200 })
  await until(async () => jest.mocked(console.warn).mock.calls.length > 0)
  expect(console.warn).toHaveBeenCalledWith('[CatalogRealtime] Catalog refresh failed:', expect.any(Error))
  await sellElsewhere(1)
  await untilShown({ price: 1200, stock_quantity: 9 })
})

test('a movement whose answer was lost is taken off once in the end', async () => {
  await goLive()
  await sellHere(2)
  const [movement] = await executeSelectQuery<{ id: string }>('SELECT id FROM inventory_movements')
  await sellElsewhere(2, soda, movement!.id)
  await untilShown({ stock_quantity: 6 })
  await syncPendingInventoryMovements(userId)
  expect([shown(), ...(await readDevice())]).toMatchObject([{ stock_quantity: 8 }, { stock_quantity: 8 }])
})

test('a reconnect with an edit to send reads the catalog once, whoever asks, before or after the feed is live', async () => {
  await refreshAndPublishCatalogSnapshot(userId, locationId)
  goOffline()
  await updateItem(soda.item.id, anItemEdit({}, { edited: [{ id: soda.variation.id, price: 1300 }] }))
  jest.mocked(globalThis.fetch).mockRestore()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
  clearCatalogFetchCounters()

  const run = syncAndCatchUp(userId)
  subscribe()
  expect(await run).toBe(true)
  await catchUpCatalog(userId, locationId)
  expect(shown()).toMatchObject({ price: 1300 })
  await expectReads(1)
})

test('work under a hold costs one refresh, after it; stock follows meanwhile', async () => {
  await goLive()
  await holdCatalogRefreshes(async () => {
    for (let round = 0; round < 3; round++) {
      await stockSoda(locationId)
      const stock_quantity = shown()!.stock_quantity - 1
      await sellElsewhere(1)
      await untilShown({ stock_quantity })
    }
    expect(reads()).toBe(0)
  })
  await until(async () => shownItems().length === 4)
  await expectReads(1)
})
