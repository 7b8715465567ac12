import { act, renderHook } from '@testing-library/react-native'
import type { ReactNode } from 'react'

import { AuthContext, type AuthContextValue } from '@/hooks/useAuth'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { syncService } from '@/services/sync/sync-run'

import { useSyncOnReconnect } from './useSyncOnReconnect'

const wrapper = ({ children }: { children: ReactNode }) => (
  <AuthContext value={{ user: { id: 'owner' } } as AuthContextValue}>{children}</AuthContext>
)

test('syncs at once and whenever the network is back, one run at a time, until it is switched off', async () => {
  let end = (_hasRun: boolean) => {}
  const sync = jest
    .spyOn(syncService, 'syncDataForUser')
    .mockImplementation(() => new Promise((resolve) => (end = resolve)))
  const { result, rerender } = renderHook(
    ({ enabled }: { enabled: boolean }) => useSyncOnReconnect(enabled),
    {
      wrapper,
      initialProps: { enabled: true },
    },
  )
  const reconnect = () =>
    act(async () => {
      reportNetworkState({ isConnected: true, isInternetReachable: false })
      reportNetworkState({ isConnected: true, isInternetReachable: true })
    })

  expect(sync).toHaveBeenCalledTimes(1)
  await reconnect()
  expect(await result.current.syncData()).toBe(false)
  expect(sync).toHaveBeenCalledTimes(1)

  await act(async () => end(true))
  await reconnect()
  expect(sync).toHaveBeenCalledTimes(2)
  await act(async () => end(true))

  rerender({ enabled: false })
  await reconnect()
  expect(await result.current.syncData()).toBe(false)
  expect(sync).toHaveBeenCalledTimes(2)
})
