import NetInfo from '@react-native-community/netinfo'

import { createBackendWatch, type NetworkState } from '@/services/platform/backend-watch'

const listeners = new Set<(state: NetworkState) => void>()
const watch = createBackendWatch((state) => listeners.forEach((tell) => tell(state)))

// The library tells of the connection alone: its own looks wait for each other.
NetInfo.configure({ reachabilityShouldRun: () => false })
NetInfo.addEventListener(({ isConnected }) => watch.setConnected(isConnected))

export async function getNetworkState(): Promise<NetworkState> {
  // Asked before the library has told of it
  if (watch.read().isConnected === null) watch.setConnected((await NetInfo.fetch()).isConnected)
  return watch.read()
}

export const noteAnswer = watch.noteAnswer
export const doubtBackend = watch.doubt

/** Tells the latest known state at once and every later one; gives the function that stops it. */
export function onNetworkChange(listener: (state: NetworkState) => void): () => void {
  listeners.add(listener)
  if (watch.read().isConnected !== null) listener(watch.read())
  return () => void listeners.delete(listener)
}
