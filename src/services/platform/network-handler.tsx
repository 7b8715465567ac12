import { createContext, use, useEffect, useState, type ReactNode } from 'react'

import type { NetworkState } from './backend-watch'
import { getNetworkState, onNetworkChange } from './device/network-state'
import { deviceEvents } from './events'
import { setForcedOfflineMode } from './network-mock'
import { isOnlineState, isReachableState } from './online'

let wasOnline: boolean | null = null

function handleNetworkChange(state: NetworkState): void {
  const online = isOnlineState(state)
  const isReconnect = online && wasOnline === false
  wasOnline = online
  console.log(`Network state changed - Connected: ${online}`)
  if (isReconnect) deviceEvents.emit('app_reconnect_recovery_requested', { timestamp: Date.now() })
}

/** Asks for a recovery whenever the device comes back online. Returns the function that stops it. */
export function initNetworkMonitoring(): () => void {
  wasOnline = null
  const stop = onNetworkChange(handleNetworkChange)
  getNetworkState().then(
    (state) => {
      // If the network has changed meanwhile, this answer is out of date.
      wasOnline ??= isOnlineState(state)
      console.log('Initial network state:', wasOnline ? 'online' : 'offline')
    },
    (error) => console.warn('The network state is unknown until it changes:', error),
  )
  return stop
}

interface Network extends NetworkState {
  isConnected: boolean
  /** When the device was last connected with the internet in reach. */
  lastOnlineAt: Date | null
  /** While true, the whole app behaves as if offline. */
  forceOffline: boolean
  setForceOffline: (value: boolean) => void
}

const NetworkContext = createContext<Network>({
  isConnected: true,
  isInternetReachable: true,
  lastOnlineAt: null,
  forceOffline: false,
  setForceOffline: () => undefined,
})

export const useNetwork = (): Network => use(NetworkContext)

export function NetworkProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState<NetworkState>({ isConnected: true, isInternetReachable: true })
  const [lastOnlineAt, setLastOnlineAt] = useState<Date | null>(null)
  const [forceOffline, setForceOffline] = useState(false)

  useEffect(() => setForcedOfflineMode(forceOffline), [forceOffline])

  useEffect(() => {
    const show = (next: NetworkState) => {
      setState(next)
      if (isReachableState(next)) setLastOnlineAt(new Date())
    }
    return onNetworkChange(show)
  }, [])

  return (
    <NetworkContext
      value={{
        isConnected: !forceOffline && state.isConnected === true,
        isInternetReachable: forceOffline ? false : state.isInternetReachable,
        refusal: forceOffline ? undefined : state.refusal,
        lastOnlineAt,
        forceOffline,
        setForceOffline,
      }}
    >
      {children}
    </NetworkContext>
  )
}
