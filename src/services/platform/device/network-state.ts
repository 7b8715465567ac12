import NetInfo, { type NetInfoState } from '@react-native-community/netinfo'

import { settings } from '@/constants/settings'
import { isWebPage } from '@/services/platform/web-page'

/** Null means that the platform does not know yet. */
export interface NetworkState {
  isConnected: boolean | null
  isInternetReachable: boolean | null
}

// What has to be reachable is the backend, whatever Android thinks of the internet: any answer of it will do, but
// for those of a broken or paused one.
NetInfo.configure({
  useNativeReachability: false,
  reachabilityUrl: `${settings.supabaseUrl}/auth/v1/settings`,
  reachabilityMethod: 'GET',
  reachabilityHeaders: { apikey: settings.supabaseAnonKey },
  reachabilityTest: async (response) => response.status < 500 && !isWebPage(response),
})

const toNetworkState = ({ isConnected, isInternetReachable }: NetInfoState): NetworkState => ({
  isConnected,
  isInternetReachable: isInternetReachable ?? null,
})

export const getNetworkState = async (): Promise<NetworkState> => toNetworkState(await NetInfo.fetch())

/** Looks now whether the backend is in reach. By itself, a device that had it looks again after a minute. */
export const lookForBackend = (): void =>
  void NetInfo.refresh().catch((error) => console.warn('[Network] The state is unknown:', error))

/** Tells the latest known state at once and every later one; gives the function that stops it. */
export const onNetworkChange = (listener: (state: NetworkState) => void): (() => void) =>
  NetInfo.addEventListener((state) => listener(toNetworkState(state)))
