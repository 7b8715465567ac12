import NetInfo, { type NetInfoState } from '@react-native-community/netinfo'

import { settings } from '@/constants/settings'

/** Null means that the platform does not know yet. */
export interface NetworkState {
  isConnected: boolean | null
  isInternetReachable: boolean | null
}

// Android tests reachability itself. In a browser this request does, and what has to be reachable is the
// backend: any answer of it will do, but for those of a broken or paused one.
NetInfo.configure({
  reachabilityUrl: `${settings.supabaseUrl}/auth/v1/settings`,
  reachabilityMethod: 'GET',
  reachabilityHeaders: { apikey: settings.supabaseAnonKey },
  reachabilityTest: async (response) => response.status < 500,
})

const toNetworkState = ({ isConnected, isInternetReachable }: NetInfoState): NetworkState => ({
  isConnected,
  isInternetReachable: isInternetReachable ?? null,
})

export const getNetworkState = async (): Promise<NetworkState> => toNetworkState(await NetInfo.fetch())

/** Tells the latest known state at once and every later one; gives the function that stops it. */
export const onNetworkChange = (listener: (state: NetworkState) => void): (() => void) =>
  NetInfo.addEventListener((state) => listener(toNetworkState(state)))
