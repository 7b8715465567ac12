import { act, renderHook, waitFor } from '@testing-library/react-native'
import type { ReactNode } from 'react'

import { AuthContext, type AuthContextValue } from '@/hooks/useAuth'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { enqueue } from '@/services/platform/database/outbox'
import { writeTransaction } from '@/services/platform/database/transaction'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { syncService } from '@/services/sync/sync-run'

import { useSyncOnReconnect } from './useSyncOnReconnect'

const signedIn = { user: { id: 'owner' } } as AuthContextValue
const wrapper = ({ children }: { children: ReactNode }) => (
  <AuthContext value={signedIn}>{children}</AuthContext>
)
const network = (isConnected: boolean) =>
  act(async () => reportNetworkState({ isConnected, isInternetReachable: null }))

test('one sync when the screen opens, one for each return of the network, none after it closes', async () => {
  const sync = jest.spyOn(syncService, 'syncDataForUser').mockResolvedValue(true)
  const { result, unmount } = renderHook(() => useSyncOnReconnect(), { wrapper })
  await act(async () => undefined)
  expect(sync.mock.calls).toEqual([['owner', expect.any(Function)]])

  await network(false)
  expect(await result.current.syncData()).toBe(false)
  expect(sync).toHaveBeenCalledTimes(1)
  await network(true)
  expect(sync).toHaveBeenCalledTimes(2)

  unmount()
  await network(true)
  expect(sync).toHaveBeenCalledTimes(2)
})

test('a network that returns during a run gets one of its own, also when that run fails', async () => {
  let fail = (_reason: Error) => {}
  const sync = jest.spyOn(syncService, 'syncDataForUser').mockResolvedValue(true)
  sync.mockClear().mockImplementationOnce(() => new Promise((_, reject) => (fail = reject)))
  const { unmount } = renderHook(() => useSyncOnReconnect(), { wrapper })
  await act(async () => undefined)
  await network(false)
  await network(true)
  expect(sync).toHaveBeenCalledTimes(1)
  await act(async () => fail(new Error('The network is gone')))
  await waitFor(() => expect(sync).toHaveBeenCalledTimes(2))
  unmount()
})

test('a stock count that one bad moment has left here is sent within a minute, without a new network', async () => {
  const sync = jest.spyOn(syncService, 'syncDataForUser').mockResolvedValue(true)
  const repeated = jest.spyOn(globalThis, 'setInterval')
  const { unmount } = renderHook(() => useSyncOnReconnect(), { wrapper })
  await act(async () => undefined)
  sync.mockClear()
  const data = { id: 'soda', stock_quantity: 5, sync_status: 'pending' }
  await writeTransaction((tx) =>
    enqueue(tx, [{ table_name: 'pos_variations', record_id: 'soda', operation: 'update', data }]),
  )
  const [everyMinute] = repeated.mock.calls.find(([, delay]) => delay === 60_000)!
  everyMinute()
  await waitFor(() => expect(sync).toHaveBeenCalledTimes(1))
  await safeExecuteQuery('DELETE FROM sync_queue')
  unmount()
})
