/*
 * Measures the traffic of three everyday events on a running register: a sale, a price changed
 * elsewhere and a price changed on this register. For each catalog size it stocks a shop, starts
 * the register's data and feed without a screen, and then runs the events in turn through one
 * measuring closure. Fetch and socket wrappers add to a shared counter, which is why nothing may
 * overlap and each event waits for silence before and after.
 */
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
import { clearAllOfflineDatabaseData } from '@/services/platform/database/wipe'
import { queryClient } from '@/services/platform/query-client'
import { pause } from '@/utils/time'

import { anItemEdit } from '../test/catalog'
import { signInToShop } from '../test/shop'
import { stockShop } from './stock-shop'

// Runs in its own process: the register's client reads the backend's address as soon as it is loaded. Counts addresses,
// bodies and the feed's messages, both ways and uncompressed, but no headers.

const traffic = { requests: 0, bytes: 0, running: 0 }

const send = globalThis.fetch
// A request counts as running until its bytes are added; the wait for silence relies on this
// order.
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
  // Just received messages are counted here. Other socket events, such as opening and closing,
  // pass through without adding bytes.
  if (event === 'message') traffic.bytes += Buffer.byteLength(String(values[0]))
  return emit.call(this, event, ...values)
}

async function waitForSilence() {
  // The first comparison with -1 always fails, so at least one two-second pause passes before the
  // byte count can be found unchanged.
  for (let before = -1; traffic.running > 0 || traffic.bytes !== before; await pause(2000))
    before = traffic.bytes
}

async function measureShop(itemCount: number, tell: (line: string) => void) {
  const { client, userId, locationId } = await signInToShop()
  const sold = await stockShop(client, { userId, locationId }, itemCount)
  async function measure(name: string, aim: string, work: () => unknown) {
    // The first wait keeps leftovers of the start or of the previous event out of this one; the
    // second takes in what the feed brings after the work itself is done.
    await waitForSilence()
    Object.assign(traffic, { requests: 0, bytes: 0 })
    await work()
    await waitForSilence()
    const cost = `${traffic.requests} requests, ${(traffic.bytes / 1000).toFixed(1)} KB`
    tell(`${name}, ${itemCount.toLocaleString('en')} items: ${cost} (aim: ${aim})`)
  }

  // Both sizes run in one process, so the local database and the query cache are emptied before
  // the next shop's data is loaded.
  await clearAllOfflineDatabaseData()
  updateCurrentUserId(userId)
  queryClient.clear()
  await preloadStartupData({ userId, locationId, report: () => undefined })
  const unsubscribe = subscribeToCatalogChanges({ userId, locationId })
  await refreshData('startup-swr', userId)
  const cartItems = [{ item_id: sold.item_id, variation_id: sold.id, name: 'Soda', price: 1000, quantity: 1 }]
  await measure('One sale', 'at most 6 requests, under 20 KB', () =>
    storeCashPaymentInfo({ amount: 1000, reference: `CASH-${itemCount}`, cartItems }),
  )
  // The query is sent when the measuring closure awaits it, hence after the reset. It goes through
  // the shop's client and bypasses the register's own update, which therefore has to learn of the
  // price from the feed.
  await measure('A price changed elsewhere', 'under 20 KB', () =>
    client.from('pos_variations').update({ price: 1100 }).eq('id', sold.id).throwOnError(),
  )
  // The price differs from the 1100 set just before, so this is a real change again.
  await measure('A price changed here', 'under 20 KB', () =>
    updateItem(sold.item_id, anItemEdit({}, { edited: [{ id: sold.id, price: 1200 }] })),
  )
  // Without this, the first shop's feed would stay open and could add to the second shop's
  // numbers.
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
