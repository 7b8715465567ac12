/*
 * Measures the traffic that one cash sale causes while the register listens to the catalog feed,
 * for a shop of 100 items and one of 10,000. Wrappers around fetch and the sockets' emit add to
 * one shared counter. For each size, a shop is stocked and the stores are set up, the feed is
 * opened, and the sale is made between two waits for silence. The sizes run one after the other,
 * since they share the counter and the app's stores.
 */
import './node-variants'
import './database'
import '../test/register-settings'

import WebSocket from 'ws'

import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
import { subscribeToCatalogChanges } from '@/services/app/feeds/catalog'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { updateCurrentUserId } from '@/services/platform/database/engine'
import { inChunks } from '@/services/platform/database/rows'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import type { Location } from '@/types/location'
import { pause } from '@/utils/time'

import { signUpOwner } from '../test/backend'
import { aBigSnapshot } from '../test/catalog'

// A program of its own, for the register's client must know its backend as it is loaded. Counts addresses, bodies and
// the feed's messages, both ways and uncompressed; headers are left out.

const traffic = { requests: 0, bytes: 0, running: 0 }

const send = globalThis.fetch
// The running count rises before the request leaves and falls once its bytes are added, so the
// wait for silence cannot end with an answer half counted.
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
// Incoming messages surface as an event, so they are counted here and then passed on unchanged to
// the listeners.
WebSocket.prototype.emit = function (event: string, ...values: unknown[]) {
  if (event === 'message') traffic.bytes += Buffer.byteLength(String(values[0]))
  return emit.call(this, event, ...values)
}

async function waitForSilence() {
  // Starting at -1 forces at least one pause. The loop ends when no request is running and the
  // byte count has stood still for two seconds.
  for (let before = -1; traffic.running > 0 || traffic.bytes !== before; await pause(2000))
    before = traffic.bytes
}

async function openShop(itemCount: number) {
  const { data, error } = await supabase.auth.signInWithPassword(await signUpOwner())
  if (error) throw error
  // The second number grows with the first: 3 for 100 items, 300 for 10,000.
  const { locationId, categories, items } = aBigSnapshot(itemCount, Math.ceil(itemCount * 0.03))
  const insert = async (table: 'pos_categories' | 'pos_items' | 'pos_variations', rows: object[]) => {
    // An undefined value vanishes in the JSON round trip below, so the nested variations never
    // reach the table as a column; they are inserted on their own afterwards.
    const owned = rows.map((row) => ({
      ...row,
      variations: undefined,
      user_id: data.user.id,
      location_id: locationId,
    }))
    for (const some of inChunks(owned))
      await supabase
        .from(table)
        .insert(JSON.parse(JSON.stringify(some)))
        .throwOnError()
  }
  await insert('pos_categories', categories)
  await insert('pos_items', items)
  await insert(
    'pos_variations',
    items.flatMap((item) => item.variations ?? []),
  )

  // No screen runs here to sign anyone in, so the user, the location and the policy are put into
  // the stores by hand before the snapshot is refreshed for them.
  updateCurrentUserId(data.user.id)
  useAuthStore.getState().setUser(data.user)
  useLocationStore.setState({ currentLocation: { id: locationId } as Location })
  usePosRuntimePolicyStore.setState((state) => ({
    decision: { ...state.decision, mode: 'online-verified' },
    terminalLocked: false,
  }))
  await refreshAndPublishCatalogSnapshot(data.user.id, locationId)
  return { userId: data.user.id, locationId, sold: items[0]!.variations![0]! }
}

async function measureSale(itemCount: number): Promise<string> {
  const { sold, ...shop } = await openShop(itemCount)
  const unsubscribe = subscribeToCatalogChanges(shop)
  // Let the traffic of the setup and of the subscription die down first, or it would be charged to
  // the sale. The reset leaves the running count alone, as that follows requests and not totals.
  await waitForSilence()
  Object.assign(traffic, { requests: 0, bytes: 0 })
  const cartItems = [{ item_id: sold.item_id, variation_id: sold.id, name: 'Soda', price: 1000, quantity: 1 }]
  await storeCashPaymentInfo({ amount: 1000, reference: `CASH-${itemCount}`, cartItems })
  // The feed answers the sale after it is stored, so stay subscribed until its messages have been
  // counted.
  await waitForSilence()
  unsubscribe()
  const cost = `${traffic.requests} requests, ${(traffic.bytes / 1000).toFixed(1)} KB`
  return `One sale with the feed live, ${itemCount.toLocaleString('en')} items: ${cost} (aim: the same at both sizes, under 20 KB)`
}

async function main() {
  const { log } = console
  console.log = () => undefined
  // The timers of the tests' helpers do not keep a program alive.
  setInterval(() => undefined, 1000)
  for (const itemCount of [100, 10_000]) log(await measureSale(itemCount))
  process.exit(0)
}

void main()
