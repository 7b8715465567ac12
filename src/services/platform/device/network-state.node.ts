import type { NetworkState } from './network-state'

let current: NetworkState = { isConnected: true, isInternetReachable: true }
const listeners = new Set<(state: NetworkState) => void>()

export const getNetworkState = async (): Promise<NetworkState> => current

export const lookForBackend = (): void => undefined

export function onNetworkChange(listener: (state: NetworkState) => void): () => void {
  listeners.add(listener)
  listener(current)
  return () => void listeners.delete(listener)
}

/** Node does not watch the network: whoever runs the register there tells it. */
export function reportNetworkState(state: NetworkState): void {
  current = state
  for (const listener of [...listeners]) listener(state)
}
