import type { NetworkState } from './backend-watch'
import { getNetworkState } from './device/network-state'
import { isForcedOfflineModeEnabled } from './network-mock'

// Is the register online? `may…` says yes also before anybody has found out whether the backend can be reached, `is…`
// only when it has answered. `…Device…` ignores the forced-offline switch. Screens ask `useIsOnline`.

/** Connected, and the backend is in reach or not looked for yet. */
export const isOnlineState = (state: NetworkState): boolean =>
  state.isConnected === true && state.isInternetReachable !== false

/** Connected, and the backend has answered. */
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

/** The usual one to ask. */
export const mayBeOnline = async (): Promise<boolean> => !isForcedOfflineModeEnabled() && mayDeviceBeOnline()

export const isOnline = async (): Promise<boolean> => !isForcedOfflineModeEnabled() && isDeviceOnline()
