import NetInfo, { type NetInfoState } from '@react-native-community/netinfo'

import { onNetworkChange } from '@/services/platform/device/network-state'

test('a backend that refuses everything for another reason than before is told, though it stays out of reach', async () => {
  const { reachabilityTest } = jest.mocked(NetInfo.configure).mock.lastCall![0]
  const look = (status: number) => reachabilityTest!(new Response('', { status }))
  const listener = jest.fn()
  onNetworkChange(listener)
  const [tellState] = jest.mocked(NetInfo.addEventListener).mock.lastCall!
  const toldReason = () => listener.mock.lastCall![0].refusal

  await look(402)
  tellState({ isConnected: true, isInternetReachable: false } as NetInfoState)
  expect(toldReason()).toMatch(/its bill is overdue/)
  await look(401)
  expect(toldReason()).toMatch(/no longer takes this app's key/)
  await look(503)
  expect(toldReason()).toBeUndefined()
})
