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

import { Concealed } from '@/components/ui/layers'
import { RestrictedView } from '@/components/ui/RestrictedView'
import { findRight, pathIn, SALE_SCREEN } from '@/constants/routes'
import { useTerminalLocked } from '@/store/usePosRuntimePolicyStore'
import { useIsClockGateLocked, useTeamStore } from '@/store/useTeamStore'

import { useHandOvers } from './useHandOvers'

/** The folder whose navigator is being drawn. */
const Folder = createContext('/(auth)')

/**
 * These are mounted even beneath the PIN pad: the start waits for the sale screen, and the payment-success screen
 * records money already taken.
 */
const BENEATH_THE_PAD = [SALE_SCREEN, '/(auth)/(modals)', '/(auth)/(modals)/payment-success']

/** The `screenLayout` of every signed-in navigator. */
export const guardScreen = ({ route, children }: { route: { name: string }; children: ReactElement }) => (
  <RouteGuard name={route.name}>{children}</RouteGuard>
)

/** A screen is not even mounted for an operator without its right, nor for the first time while a PIN is due. */
function RouteGuard({ name, children }: { name: string; children: ReactNode }) {
  const path = pathIn(use(Folder), name)
  const right = findRight(path)
  const mayRead = useTeamStore(({ hasPermission }) => right === null || hasPermission(right, 'read'))
  const isGateLocked = useIsClockGateLocked()
  const isTerminalLocked = useTerminalLocked()
  const isLocked = isGateLocked || isTerminalLocked
  const staysBeneath = BENEATH_THE_PAD.includes(path)
  const isWaiting = isLocked && !staysBeneath
  const handOvers = useHandOvers(isLocked || staysBeneath)

  // A screen that was open when the register locked stays mounted behind the pad, so that a form keeps its entries.
  const [isOpen, setOpen] = useState(!isWaiting && mayRead)
  if (!isWaiting && isOpen !== mayRead) setOpen(mayRead)

  const leave = () =>
    path.startsWith(SALE_SCREEN) ? router.navigate(SALE_SCREEN) : router.dismissTo(SALE_SCREEN)
  return (
    <Reachable isHidden={isWaiting}>
      {isOpen ? (
        // A screen's sheets and questions are windows of their own, which could cover the pad.
        <Concealed value={isLocked}>
          <Folder key={handOvers} value={path}>
            {children}
          </Folder>
        </Concealed>
      ) : (
        !isWaiting && right !== null && <RestrictedView resource={right} onLeave={leave} />
      )}
    </Reachable>
  )
}

/** A browser leaves a covered screen in the page: Tab would walk through it, and Enter press what nobody sees. */
function Reachable({ isHidden, children }: { isHidden: boolean; children: ReactNode }) {
  const isInFront = useIsFocused()
  const frame = useRef<View>(null)
  useLayoutEffect(() => {
    // React Native Web ignores the `inert` property.
    if (Platform.OS === 'web') Object.assign(frame.current!, { inert: isHidden || !isInFront })
  }, [isHidden, isInFront])
  return (
    <View ref={frame} aria-hidden={isHidden} style={[styles.frame, isHidden && styles.hidden]}>
      {children}
    </View>
  )
}

const styles = StyleSheet.create({ frame: { flex: 1 }, hidden: { opacity: 0 } })
