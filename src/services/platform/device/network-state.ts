import NetInfo, { type NetInfoState } from '@react-native-community/netinfo'

import { settings } from '@/constants/settings'
import { readLook } from '@/services/platform/closed-project'

/** Null means that the platform does not know yet. */
export interface NetworkState {
  isConnected: boolean | null
  isInternetReachable: boolean | null
  /** Why a backend that can be reached refuses everything, in words for the user. */
  refusal?: string
}

let refusal: string | undefined
/** The library tells of no change between two reasons: the backend is out of reach with either. */
const refusalListeners = new Set<() => void>()

// What has to be reachable is the backend, whatever Android thinks of the internet.
NetInfo.configure({
  useNativeReachability: false,
  reachabilityUrl: `${settings.supabaseUrl}/auth/v1/settings`,
  reachabilityMethod: 'GET',
  reachabilityHeaders: { apikey: settings.supabaseAnonKey },
  // As long as any request may take. A browser asks twice each time, and would never be online over a line on which
  // everything else still works.
  reachabilityRequestTimeout: 20_000,
  async reachabilityTest(response) {
    const look = readLook(response)
    const isNews = look.refusal !== refusal
    refusal = look.refusal
    if (isNews) for (const tell of refusalListeners) tell()
    return look.isReachable
  },
})

const toNetworkState = ({ isConnected, isInternetReachable }: NetInfoState): NetworkState => ({
  isConnected,
  isInternetReachable: isInternetReachable ?? null,
  refusal: isConnected && isInternetReachable === false ? refusal : undefined,
})

export const getNetworkState = async (): Promise<NetworkState> => toNetworkState(await NetInfo.fetch())

/** Looks now whether the backend is in reach. By itself, a device that had it looks again after a minute. */
export const lookForBackend = (): void =>
  void NetInfo.refresh().catch((error) => console.warn('[Network] The state is unknown:', error))

/** Tells the latest known state at once and every later one; gives the function that stops it. */
export function onNetworkChange(listener: (state: NetworkState) => void): () => void {
  let latest: NetInfoState | undefined
  const tell = () => latest && listener(toNetworkState(latest))
  refusalListeners.add(tell)
  const stop = NetInfo.addEventListener((state) => {
    latest = state
    tell()
  })
  return () => {
    refusalListeners.delete(tell)
    stop()
  }
}
