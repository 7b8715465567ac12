import { Tabs } from 'expo-router/js-tabs'
import { useEffect } from 'react'
import { StyleSheet, View } from 'react-native'
import { SafeAreaProvider } from 'react-native-safe-area-context'

import { InterruptedItemForm } from '@/components/item-editor/InterruptedItemForm'
import { WaitingTickets } from '@/components/printers/WaitingTickets'
import { ShiftHandOverModal } from '@/components/team/ShiftHandOverModal'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import { useRoutePreloader } from '@/hooks/shell/useRoutePreloader'
import { lightenNavigationBar } from '@/services/platform/device/navigation-bar'

import { ClockButton } from './ClockButton'
import { ClockPad } from './ClockPad'
import { ConnectedDevicesStrip, openHardware } from './ConnectedDevicesStrip'
import { DegradedBanner } from './DegradedBanner'
import { RestrictedOverlay } from './RestrictedOverlay'
import { guardScreen } from './RouteGuard'
import { TabBar } from './TabBar'
import { UpdatePrompt } from './UpdatePrompt'
import { useClockPad, useIdleLock, usePendingClockCount } from './useClock'

/** The frame in which every operator works, with the PIN pad in front of it. */
export function TabLayout() {
  const palette = usePalette()
  const { tabBarPosition, insets } = usePosLayout()
  // A bar at the bottom keeps the tabs clear of the system's buttons; a rail does not.
  const sceneStyle = { paddingBottom: tabBarPosition === 'bottom' ? 0 : insets.bottom }
  const pad = useClockPad()
  const isPinDue = pad.isVisible || pad.isRegisterHidden
  const pendingClockCount = usePendingClockCount()
  useIdleLock()
  useTicketsPreload()
  useLightNavigationBar()

  const clockButton = (
    <ClockButton onPress={pad.pressClock} isBusy={pad.isClockingOut} pendingCount={pendingClockCount} />
  )
  return (
    <View style={[styles.frame, { backgroundColor: palette.background }]}>
      <ConnectedDevicesStrip onDevicePress={openHardware} />
      <DegradedBanner />
      <WaitingTickets />
      {/* Measures the safe area anew: the strip has already kept clear of the status bar. */}
      <SafeAreaProvider>
        <Tabs
          backBehavior="history"
          screenOptions={{ headerShown: false, tabBarPosition, sceneStyle }}
          screenLayout={guardScreen}
          tabBar={(bar) => <TabBar {...bar} clockButton={clockButton} />}
        />
      </SafeAreaProvider>
      {pad.isRegisterHidden && (
        <View style={[StyleSheet.absoluteFill, { backgroundColor: palette.background }]} />
      )}
      <ClockPad pad={pad} />
      <ShiftHandOverModal {...pad.handOver} allowSkip />
      <UpdatePrompt isPinDue={isPinDue} />
      <InterruptedItemForm isPinDue={isPinDue} />
      <RestrictedOverlay />
    </View>
  )
}

/** Loads the tickets again for another user or location. */
function useTicketsPreload() {
  const { preloadForRoute } = useRoutePreloader()
  useEffect(() => void preloadForRoute({ route: 'tickets', priority: 'low' }), [preloadForRoute])
}

function useLightNavigationBar() {
  useEffect(() => {
    try {
      lightenNavigationBar()
    } catch (error) {
      console.warn('[TabLayout] The navigation bar keeps its colours:', error)
    }
  }, [])
}

const styles = StyleSheet.create({ frame: { flex: 1 } })
