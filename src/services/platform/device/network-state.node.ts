import type { createBackendWatch, NetworkState } from '@/services/platform/backend-watch'

let current: NetworkState = { isConnected: true, isInternetReachable: true }
let watch: ReturnType<typeof createBackendWatch> | undefined
const listeners = new Set<(state: NetworkState) => void>()

export const getNetworkState = async (): Promise<NetworkState> => current

export const noteAnswer = (): void => watch?.noteAnswer()
export const doubtBackend = (since?: number): void => watch?.doubt(since)

export function onNetworkChange(listener: (state: NetworkState) => void): () => void {
  listeners.add(listener)
  listener(current)
  return () => void listeners.delete(listener)
}

/** Node does not watch the network. Tests report its state, or bring a watch. */
export function reportNetworkState(state: NetworkState): void {
  current = state
  for (const listener of [...listeners]) listener(state)
}

export const attachWatch = (attached: typeof watch): void => void (watch = attached)
