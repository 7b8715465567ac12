import { router, useIsFocused } from 'expo-router'
import {
  createContext,
  use,
  useLayoutEffect,
  useRef,
  useState,
  type ReactElement,
  type ReactNode,
} from 'react'
import { Platform, StyleSheet, View } from 'react-native'

import { RestrictedView } from '@/components/ui/RestrictedView'
import { findRight, pathIn, SALE_SCREEN } from '@/constants/routes'
import { useTerminalLocked } from '@/store/usePosRuntimePolicyStore'
import { useIsClockGateLocked, useTeamStore } from '@/store/useTeamStore'

/** The folder whose navigator is being drawn. */
const Folder = createContext('/(auth)')

/** These work beneath the PIN pad: the start waits for the first, and money already taken for the last. */
const BENEATH_THE_PAD = [SALE_SCREEN, '/(auth)/(modals)', '/(auth)/(modals)/payment-success']

/** The `screenLayout` of every signed-in navigator. */
export const guardScreen = ({ route, children }: { route: { name: string }; children: ReactElement }) => (
  <Reachable>
    <RouteGuard name={route.name}>{children}</RouteGuard>
  </Reachable>
)

/** A browser leaves a covered screen in the page: Tab would walk through it, and Enter press what nobody sees. */
function Reachable({ children }: { children: ReactNode }) {
  const isInFront = useIsFocused()
  const frame = useRef<View>(null)
  useLayoutEffect(() => {
    // React Native Web hands on no `inert`.
    if (Platform.OS === 'web') Object.assign(frame.current!, { inert: !isInFront })
  }, [isInFront])
  return (
    <View ref={frame} style={styles.frame}>
      {children}
    </View>
  )
}

/** A screen is not even mounted for an operator without its right, nor for the first time while a PIN is due. */
function RouteGuard({ name, children }: { name: string; children: ReactNode }) {
  const path = pathIn(use(Folder), name)
  const right = findRight(path)
  const mayRead = useTeamStore(({ hasPermission }) => right === null || hasPermission(right, 'read'))
  const isGateLocked = useIsClockGateLocked()
  const isTerminalLocked = useTerminalLocked()
  const isWaiting = (isGateLocked || isTerminalLocked) && !BENEATH_THE_PAD.includes(path)

  // What was open when the register locked stays so behind the pad: a form keeps its entries.
  const [isOpen, setOpen] = useState(!isWaiting && mayRead)
  if (!isWaiting && isOpen !== mayRead) setOpen(mayRead)

  if (isOpen) return <Folder value={path}>{children}</Folder>
  if (isWaiting || right === null) return null
  const leave = () =>
    path.startsWith(SALE_SCREEN) ? router.navigate(SALE_SCREEN) : router.dismissTo(SALE_SCREEN)
  return <RestrictedView resource={right} onLeave={leave} />
}

const styles = StyleSheet.create({ frame: { flex: 1 } })
