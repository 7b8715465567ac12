import NetInfo from '@react-native-community/netinfo'

import { createBackendWatch, type NetworkState } from '@/services/platform/backend-watch'

const listeners = new Set<(state: NetworkState) => void>()
const watch = createBackendWatch((state) => listeners.forEach((tell) => tell(state)))

// The library only reports the connection. `backend-watch.ts` looks for the backend: the library's looks are slow.
NetInfo.configure({ reachabilityShouldRun: () => false })
NetInfo.addEventListener(({ isConnected }) => watch.setConnected(isConnected))

export async function getNetworkState(): Promise<NetworkState> {
  // The library has not reported yet.
  if (watch.read().isConnected === null) watch.setConnected((await NetInfo.fetch()).isConnected)
  return watch.read()
}

export const noteAnswer = watch.noteAnswer
export const doubtBackend = watch.doubt

/** Reports the present state at once and every later one. Returns the function that stops it. */
export function onNetworkChange(listener: (state: NetworkState) => void): () => void {
  listeners.add(listener)
  if (watch.read().isConnected !== null) listener(watch.read())
  return () => void listeners.delete(listener)
}
