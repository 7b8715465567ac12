/*
 * Checks that the network state is made of two answers: the device's, on whether it is connected,
 * and the backend's, on whether it serves this app.
 */
import NetInfo, { type NetInfoState } from '@react-native-community/netinfo'

import { getNetworkState, onNetworkChange } from '@/services/platform/device/network-state'

test('the device tells of its connection, and the backend of itself', async () => {
  // The first request gets 402, the second 401 and later ones 200, so two refusals are heard
  // before the internet counts as reachable.
  const answers = [402, 401].map((status) => new Response('', { status }))
  jest.spyOn(globalThis, 'fetch').mockImplementation(async () => answers.shift() ?? new Response('{}'))
  const reasons: (string | undefined)[] = []
  const isBack = new Promise<void>((resolve) => {
    onNetworkChange(({ isInternetReachable, refusal }) => {
      if (refusal) reasons.push(refusal)
      if (isInternetReachable) resolve()
    })
  })
  // The listener that was registered last, through which the test speaks as the device.
  const [tell] = jest.mocked(NetInfo.addEventListener).mock.lastCall!
  tell({ isConnected: true } as NetInfoState)
  await isBack
  expect(reasons).toEqual([
    expect.stringContaining('its bill is overdue'),
    expect.stringContaining("no longer takes this app's key"),
  ])
  tell({ isConnected: false } as NetInfoState)
  expect(await getNetworkState()).toEqual({ isConnected: false, isInternetReachable: false })
})
