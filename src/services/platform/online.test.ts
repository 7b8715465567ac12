import { reportNetworkState } from './device/network-state.node'
import { setForcedOfflineMode } from './network-mock'
import { isDeviceOnline, isOnline, mayBeOnline, mayDeviceBeOnline } from './online'

const questions = { isOnline, mayBeOnline, isDeviceOnline, mayDeviceBeOnline }

test.each([
  { isConnected: true, isInternetReachable: true, forced: false, yes: Object.keys(questions) },
  { isConnected: true, isInternetReachable: null, forced: false, yes: ['mayBeOnline', 'mayDeviceBeOnline'] },
  {
    isConnected: true,
    isInternetReachable: true,
    forced: true,
    yes: ['isDeviceOnline', 'mayDeviceBeOnline'],
  },
  { isConnected: true, isInternetReachable: null, forced: true, yes: ['mayDeviceBeOnline'] },
  { isConnected: true, isInternetReachable: false, forced: false, yes: [] },
  { isConnected: false, isInternetReachable: null, forced: false, yes: [] },
])(
  'connected $isConnected, reachable $isInternetReachable, forced offline $forced',
  async ({ forced, yes, ...state }) => {
    reportNetworkState(state)
    setForcedOfflineMode(forced)
    const affirmed = []
    for (const [name, ask] of Object.entries(questions)) if (await ask()) affirmed.push(name)
    expect(affirmed).toEqual(yes)
  },
)
