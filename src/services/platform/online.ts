import type { NetworkState } from './backend-watch'
import { getNetworkState } from './device/network-state'
import { isForcedOfflineModeEnabled } from './network-mock'

// Is the register online? There are four answers, by two choices: whether a reachability that is not known yet
// counts ("may") or not ("is"), and whether the forced-offline switch is heeded or only the device is asked.
// Screens ask `useIsOnline`.

/** Connected, and the backend not known to be out of reach. */
export const isOnlineState = (state: NetworkState): boolean =>
  state.isConnected === true && state.isInternetReachable !== false

/** Connected, and the backend known to be in reach. */
export const isReachableState = (state: NetworkState): boolean =>
  state.isConnected === true && state.isInternetReachable === true

async function askDevice(test: (state: NetworkState) => boolean): Promise<boolean> {
  try {
    return test(await getNetworkState())
  } catch (error) {
    console.warn('[Network] The state is unknown:', error)
    return false
  }
}

export const mayDeviceBeOnline = (): Promise<boolean> => askDevice(isOnlineState)

export const isDeviceOnline = (): Promise<boolean> => askDevice(isReachableState)

/** The usual question. */
export const mayBeOnline = async (): Promise<boolean> => !isForcedOfflineModeEnabled() && mayDeviceBeOnline()

export const isOnline = async (): Promise<boolean> => !isForcedOfflineModeEnabled() && isDeviceOnline()
