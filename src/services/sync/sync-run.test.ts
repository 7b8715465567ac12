import { goOnline, openShop, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { signUpOwner } from '@test/backend'
import { holdAnswers } from '@test/late-answers'
import { aPayment } from '@test/sales'
import { until } from '@test/until'
import { teamService } from '@/services/domain/team-service'
import { ticketService } from '@/services/domain/ticket-service'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { insertPayment } from '@/services/platform/database/offline-payments'
import { insertRecord } from '@/services/platform/database/records'
import { writeTransaction } from '@/services/platform/database/transaction'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { appEvents, type AppEvents } from '@/services/platform/events'
import { clearAuthDataFromSQLite, storeAuthDataInSQLite } from '@/services/platform/offline-auth'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'
import type { TicketLineInput } from '@/types/ticket'

import { syncService } from './sync-run'
import { ticketSyncService } from './ticket-sync-service'

const started = jest.fn()
const completed = jest.fn<void, [AppEvents['pos_pending_sync_complete']]>()
appEvents.on('pos_pending_sync_started', started)
appEvents.on('pos_pending_sync_complete', completed)

let userId: string

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  userId = await signInNewOwner()
})
afterEach(async () => {
  await goOnline()
  await safeExecuteQuery('DELETE FROM payments')
  await clearAuthDataFromSQLite()
  await supabase.auth.signOut({ scope: 'local' })
  useLocationStore.setState({ currentLocation: null })
  started.mockClear()
  completed.mockClear()
})

/** A customer who was met offline, and what they bought. */
async function sellToNewCustomer(): Promise<string> {
  const customer_id = randomUUID()
  await insertRecord('customers', { id: customer_id, first_name: 'Asha', user_id: userId })
  await writeTransaction((tx) => insertPayment(tx, aPayment({ customer_id, user_id: userId })))
  return customer_id
}

const readSales = async () => (await supabase.from('payments').select('customer_id')).data

test('one run sends everything in its order, then renews the catalog', async () => {
  const customer_id = await sellToNewCustomer()
  const locationId = openShop()
  const refreshCatalog = jest.fn(async () => expect(await readSales()).toHaveLength(1))
  const runs = [syncService.syncDataForUser(userId, refreshCatalog), syncService.syncDataForUser(userId)]
  expect(await Promise.all(runs)).toEqual([true, true])
  expect(await readSales()).toEqual([{ customer_id }])
  expect(refreshCatalog.mock.calls).toEqual([[userId, locationId]])
  expect(started).toHaveBeenCalledTimes(1)
  expect(completed.mock.calls).toEqual([
    [
      expect.objectContaining({
        success: true,
        catalogResult: { pending: 0, completed: 0, failed: 0, superseded: 0 },
        catalogRefresh: { mode: 'snapshot' },
        catalogQueue: { pending: 0, failed: 0 },
      }),
    ],
  ])
})

test('over a slow line sales wait neither for worked hours nor for what is only read', async () => {
  await sellToNewCustomer()
  const profile = holdAnswers('profiles')
  let endClock = () => {}
  const clock = new Promise<void>((resolve) => (endClock = resolve))
  jest.spyOn(teamService, 'syncOfflineClockSessions').mockReturnValue(clock)
  const run = syncService.syncDataForUser(userId)
  await until(async () => (await readSales())?.length === 1)
  profile.release()
  endClock()
  expect(await run).toBe(true)
})

const saveTicketHere = (locationId: string, item_id: string | null = null) =>
  ticketService.saveTicketLocalFirst({
    id: randomUUID(),
    userId,
    locationId,
    totalAmount: 5,
    items: [{ item_id, name: 'Bread', quantity: 1, price: 5 }] as TicketLineInput[],
  })

const sentTo = (send: jest.SpiedFunction<typeof fetch>) =>
  send.mock.calls
    .filter(([, request]) => request?.method !== 'GET')
    .map(([url]) => new URL(String(url)).pathname.split('/').at(-1)!)

test('what was ordered without a network is one request: over a slow line each answer takes seconds', async () => {
  const locationId = openShop()
  jest.spyOn(ticketSyncService, 'requestTicketSync').mockImplementation()
  for (let left = 3; left > 0; left--) await saveTicketHere(locationId)
  const send = jest.spyOn(globalThis, 'fetch')
  expect(await syncService.syncDataForUser(userId)).toBe(true)
  expect(sentTo(send)).toEqual(['save_tickets_with_items'])
  expect((await supabase.from('saved_orders').select('id')).data).toHaveLength(3)
})

test.each([
  { waits: 'pos_categories', row: {}, order: ['save_tickets_with_items', 'pos_categories'] },
  { waits: 'pos_items', row: { price: 5 }, order: ['pos_items', 'save_tickets_with_items'] },
])(
  'orders are sent first, but for items that they may name: with new $waits',
  async ({ waits, row, order }) => {
    const locationId = openShop()
    // Each order also asks for a ticket sync of its own.
    jest.spyOn(ticketSyncService, 'requestTicketSync').mockImplementation()
    const id = randomUUID()
    await insertRecord(waits, { id, name: 'Bread', user_id: userId, ...row })
    await saveTicketHere(locationId, waits === 'pos_items' ? id : null)
    await writeTransaction((tx) => insertPayment(tx, aPayment({ user_id: userId })))

    const send = jest.spyOn(globalThis, 'fetch')
    expect(await syncService.syncDataForUser(userId)).toBe(true)
    expect(sentTo(send)).toEqual([...order, 'sync_offline_payment'])
  },
)

test('who wants the catalog during a run without it gets a run of their own', async () => {
  openShop()
  const refreshCatalog = jest.fn(async () => undefined)
  await Promise.all(
    [undefined, refreshCatalog, refreshCatalog].map((way) => syncService.syncDataForUser(userId, way)),
  )
  expect(refreshCatalog).toHaveBeenCalledTimes(1)
  expect(started).toHaveBeenCalledTimes(2)
})

test('a catalog that cannot be renewed fails the run; what was sent stays sent', async () => {
  await sellToNewCustomer()
  openShop()
  const refreshCatalog = () => Promise.reject(new Error('Catalog fetch failed'))
  await expect(syncService.syncDataForUser(userId, refreshCatalog)).rejects.toThrow('Catalog fetch failed')
  expect(await readSales()).toHaveLength(1)
  expect(completed.mock.lastCall).toMatchObject([{ success: false, error: 'Catalog fetch failed' }])
})

test('after an offline start the cached session is back before anything is sent', async () => {
  await supabase.auth.signOut({ scope: 'local' })
  const owner = await signUpOwner()
  const { data } = await owner.client.auth.getSession()
  await storeAuthDataInSQLite(data.session!.user, data.session)
  await insertRecord('pos_categories', { name: 'Breads', user_id: owner.userId })

  expect(await syncService.syncDataForUser(owner.userId)).toBe(true)
  expect(completed.mock.lastCall).toMatchObject([{ catalogResult: { completed: 1 }, catalogRefresh: null }])
  expect((await owner.client.from('pos_categories').select('name')).data).toEqual([{ name: 'Breads' }])
})

test.each([
  { why: 'nobody is signed in', user: () => '', network: {} },
  { why: 'another account is signed in', user: () => randomUUID(), network: {} },
  { why: 'no network', user: () => userId, network: { isConnected: false } },
  { why: 'no internet', user: () => userId, network: { isInternetReachable: false } },
])('nothing begins when $why', async ({ user, network }) => {
  reportNetworkState({ isConnected: true, isInternetReachable: true, ...network })
  expect(await syncService.syncDataForUser(user())).toBe(false)
  expect(started).not.toHaveBeenCalled()
})
