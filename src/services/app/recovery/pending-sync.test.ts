import { goOnline } from '@test/owner-session'

import { until } from '@test/until'

import { enqueue } from '@/services/platform/database/outbox'
import { writeTransaction } from '@/services/platform/database/transaction'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { syncService } from '@/services/sync/sync-run'

import { keepSending, postponeSync, syncPendingData } from './pending-sync'

const withCatalog = ['owner', expect.any(Function)]
const withoutCatalog = ['owner']

let sync: jest.SpyInstance
const runs = (count: number) => until(async () => sync.mock.calls.length >= count)

beforeEach(() => {
  jest.spyOn(console, 'warn').mockImplementation()
  sync = jest.spyOn(syncService, 'syncDataForUser').mockResolvedValue(true)
})
afterEach(goOnline)

test.each([
  { why: 'fails', end: () => Promise.reject(new Error('The network is gone')), next: withCatalog },
  { why: 'succeeds', end: async () => true, next: withoutCatalog },
])('who asks during a run that $why gets another after it', async ({ end, next }) => {
  sync.mockImplementationOnce(end)
  const first = syncPendingData('owner').catch(() => false)
  const second = syncPendingData('owner')
  expect(sync).toHaveBeenCalledTimes(1)
  await first
  expect(await second).toBe(true)
  expect(sync.mock.calls).toEqual([withCatalog, next])
})

test('a run at the start, and one when a network turns out to reach the backend', async () => {
  const stop = keepSending('owner')
  const returnSlowly = () => {
    reportNetworkState({ isConnected: true, isInternetReachable: null })
    reportNetworkState({ isConnected: true, isInternetReachable: true })
  }
  expect(sync).toHaveBeenCalledTimes(1)
  returnSlowly()
  await runs(2)
  stop()
  returnSlowly()
  expect(sync).toHaveBeenCalledTimes(2)
})

const data = { id: 'soda', stock_quantity: 5, sync_status: 'pending' }
const leaveCount = () =>
  writeTransaction((tx) =>
    enqueue(tx, [{ table_name: 'pos_variations', record_id: 'soda', operation: 'update', data }]),
  )

test.each([
  { what: 'a stock count that one bad moment has left here', leave: leaveCount, run: withoutCatalog },
  { what: 'the run of a recovery that got no session', leave: postponeSync, run: withCatalog },
])('$what goes within a minute, without a new network', async ({ leave, run }) => {
  const repeated = jest.spyOn(globalThis, 'setInterval')
  const stop = keepSending('owner')
  await syncPendingData('owner')
  sync.mockClear()
  await leave()
  const [everyMinute] = repeated.mock.calls.find(([, delay]) => delay === 60_000)!
  everyMinute()
  await runs(1)
  stop()
  expect(sync.mock.calls).toEqual([run])
})
