import './node-variants'
import './database'
import '../test/register-settings'

import WebSocket from 'ws'

import { subscribeToCatalogChanges } from '@/services/app/feeds/catalog'
import { refreshData } from '@/services/app/recovery/refresh'
import { preloadStartupData } from '@/services/app/startup/preload'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { updateItem } from '@/services/domain/pos-service/update-item'
import { updateCurrentUserId } from '@/services/platform/database/engine'
import { inChunks } from '@/services/platform/database/rows'
import { clearAllOfflineDatabaseData } from '@/services/platform/database/wipe'
import { queryClient } from '@/services/platform/query-client'
import { pause } from '@/utils/time'

import { aBigSnapshot, anItemEdit } from '../test/catalog'
import { signInToShop } from '../test/shop'

// A program of its own, for the register's client must know its backend as it is loaded. Counts addresses, bodies and
// the feed's messages, both ways and uncompressed; headers are left out.

const traffic = { requests: 0, bytes: 0, running: 0 }

const send = globalThis.fetch
globalThis.fetch = async (address, options) => {
  traffic.requests++
  traffic.running++
  const answer = await send(address, options)
  const { byteLength } = await answer.clone().arrayBuffer()
  traffic.bytes += Buffer.byteLength(`${address}${options?.body ?? ''}`) + byteLength
  traffic.running--
  return answer
}

const { emit } = WebSocket.prototype
WebSocket.prototype.emit = function (event: string, ...values: unknown[]) {
  if (event === 'message') traffic.bytes += Buffer.byteLength(String(values[0]))
  return emit.call(this, event, ...values)
}

async function waitForSilence() {
  for (let before = -1; traffic.running > 0 || traffic.bytes !== before; await pause(2000))
    before = traffic.bytes
}

async function openShop(itemCount: number) {
  const shop = await signInToShop()
  const { categories, items } = aBigSnapshot(itemCount, Math.ceil(itemCount * 0.03))
  const { userId: user_id, locationId: location_id } = shop
  const insert = async (table: string, rows: (object & { variations?: unknown })[]) => {
    const owned = rows.map(({ variations: _, ...row }) => ({ ...row, user_id, location_id }))
    for (const some of inChunks(owned)) await shop.client.from(table).insert(some).throwOnError()
  }
  await insert('pos_categories', categories)
  await insert('pos_items', items)
  await insert(
    'pos_variations',
    items.flatMap((item) => item.variations ?? []),
  )
  return { ...shop, sold: items[0]!.variations![0]! }
}

async function measureShop(itemCount: number, tell: (line: string) => void) {
  const { client, sold, userId, locationId } = await openShop(itemCount)
  async function measure(name: string, aim: string, work: () => unknown) {
    await waitForSilence()
    Object.assign(traffic, { requests: 0, bytes: 0 })
    await work()
    await waitForSilence()
    const cost = `${traffic.requests} requests, ${(traffic.bytes / 1000).toFixed(1)} KB`
    tell(`${name}, ${itemCount.toLocaleString('en')} items: ${cost} (aim: ${aim})`)
  }

  let unsubscribe = () => {}
  async function start() {
    unsubscribe()
    queryClient.clear()
    await preloadStartupData({ userId, locationId, report: () => undefined })
    unsubscribe = subscribeToCatalogChanges({ userId, locationId })
    await refreshData('startup-swr', userId)
  }
  await clearAllOfflineDatabaseData()
  updateCurrentUserId(userId)
  await measure('The first start', 'the catalog once', start)
  await measure('A start without changes', 'under 20 KB', start)
  const cartItems = [{ item_id: sold.item_id, variation_id: sold.id, name: 'Soda', price: 1000, quantity: 1 }]
  await measure('One sale', 'at most 6 requests, under 20 KB', () =>
    storeCashPaymentInfo({ amount: 1000, reference: `CASH-${itemCount}`, cartItems }),
  )
  await measure('A price changed elsewhere', 'under 20 KB', () =>
    client.from('pos_variations').update({ price: 1100 }).eq('id', sold.id).throwOnError(),
  )
  await measure('A price changed here', 'under 20 KB', () =>
    updateItem(sold.item_id, anItemEdit({}, { edited: [{ id: sold.id, price: 1200 }] })),
  )
  unsubscribe()
}

async function main() {
  const { log } = console
  for (const method of ['log', 'warn'] as const) console[method] = () => undefined
  // The timers of the tests' helpers do not keep a program alive.
  setInterval(() => undefined, 1000)
  for (const itemCount of [100, 10_000]) await measureShop(itemCount, log)
  process.exit(0)
}

void main()
