import { Stack, ThemeProvider, usePathname, useSegments } from 'expo-router'
import { StatusBar } from 'expo-status-bar'
import { useEffect, useLayoutEffect } from 'react'
import { StyleSheet, View } from 'react-native'
import Animated from 'react-native-reanimated'
import { useSafeAreaInsets } from 'react-native-safe-area-context'

import { noteNewView } from '@/components/ui/meant-press'
import { glide } from '@/components/ui/motion'
import { ANIMATION_DURATION, Z_INDEX } from '@/constants/layout'
import { useAuth } from '@/hooks/useAuth'
import { useAdminBroadcastNotifications } from '@/hooks/shell/useAdminBroadcastNotifications'
import { useDeviceOrientationLock } from '@/hooks/shell/useDeviceOrientationLock'
import { useFonts } from '@/hooks/theme/useFonts'
import { useKeepPosAwake } from '@/hooks/shell/useKeepPosAwake'
import { usePushNotification } from '@/hooks/shell/usePushNotification'
import { useStartupTransition } from '@/hooks/shell/useStartupTransition'
import { useTheme } from '@/hooks/theme/useTheme'
import { getUserTrackingPermission } from '@/services/domain/app-functions'

import { ActivityWrapper } from './ActivityWrapper'
import { useLanding } from './useLanding'

/** The root navigator. */
export function MainLayout() {
  useDeviceOrientationLock()
  usePushNotification()
  const { session, initialized } = useAuth()
  useKeepPosAwake(session !== null)
  useAdminBroadcastNotifications({ userId: session?.user.id ?? null })
  const { theme, statusBarStyle, statusBarBackgroundColor } = useTheme()
  const { fontsLoaded } = useFonts()
  const isReady = fontsLoaded && initialized
  useLanding(isReady)
  useHandoffElsewhere()
  const path = usePathname()
  // A layout effect, so that it runs before anybody can tap the new screen.
  useLayoutEffect(noteNewView, [path])

  useEffect(() => {
    getUserTrackingPermission().catch((error) => console.warn('The tracking permission is unknown:', error))
  }, [])

  if (!isReady) return <View style={styles.blank} />
  return (
    <ThemeProvider value={theme}>
      <StatusBar animated style={statusBarStyle} />
      <ActivityWrapper>
        <Stack
          initialRouteName="index"
          screenOptions={({ route }) => ({
            headerShown: false,
            presentation: route.name === 'callback' ? 'modal' : 'card',
          })}
        />
      </ActivityWrapper>
      <StatusBarGround color={statusBarBackgroundColor} />
    </ThemeProvider>
  )
}

/** The cover waits for the sale screen. A link or a reloaded page may open another one, which needs no cover. */
function useHandoffElsewhere(): void {
  const { phase, releasePosHandoff } = useStartupTransition()
  const group: string | undefined = useSegments()[0]
  const path = usePathname()
  const isElsewhere = path !== '/' && group !== undefined && group !== '(no-auth)'

  useEffect(() => {
    if (phase === 'mounting-pos' && isElsewhere) releasePosHandoff()
  }, [phase, isElsewhere, releasePosHandoff])
}

/** The app reaches under the status bar, which has no colour of its own. */
function StatusBarGround({ color: backgroundColor }: { color: string }) {
  const { top: height } = useSafeAreaInsets()
  const fading = glide('backgroundColor', ANIMATION_DURATION.D3)
  return <Animated.View pointerEvents="none" style={[styles.ground, fading, { height, backgroundColor }]} />
}

const styles = StyleSheet.create({
  blank: { flex: 1, backgroundColor: '#ffffff' },
  ground: { position: 'absolute', top: 0, left: 0, right: 0, zIndex: Z_INDEX.top },
})
