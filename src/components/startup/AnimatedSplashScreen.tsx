import { StatusBar } from 'expo-status-bar'
import { useEffect } from 'react'
import { StyleSheet, useWindowDimensions } from 'react-native'
import Animated, { useAnimatedStyle, useSharedValue, withSpring, withTiming } from 'react-native-reanimated'

import { BrandLogo } from '@/components/ui/BrandLogo'
import { WaitingFor } from '@/components/ui/WaitingFor'
import { ANIMATION_DURATION, SPACE, Z_INDEX } from '@/constants/layout'
import { hideSplashScreen } from '@/services/platform/device/splash-screen'
import { useIsLoadingLocations } from '@/store/useLocationStore'
import type { AppInitState } from '@/types/startup'

const LOGO_SHARE = 0.8

/** Takes over from the platform's own splash screen, and stays until the first screen is decided. */
export function AnimatedSplashScreen({ initState }: { initState: AppInitState }) {
  const { width, height } = useWindowDimensions()
  const isLoadingLocations = useIsLoadingLocations()
  const opacity = useSharedValue(0)
  const scale = useSharedValue(0.8)

  useEffect(() => {
    const timer = setTimeout(() => {
      hideSplashScreen().catch((error) =>
        console.warn('[AnimatedSplashScreen] Failed to hide native splash:', error),
      )
      opacity.set(withTiming(1, { duration: ANIMATION_DURATION.D8 }))
      scale.set(withSpring(1, { stiffness: 447, damping: 22, mass: 1 }))
    }, ANIMATION_DURATION.D1)
    return () => clearTimeout(timer)
  }, [initState, opacity, scale])

  const entrance = useAnimatedStyle(() => ({
    opacity: opacity.get(),
    transform: [{ scale: scale.get() }],
  }))

  return (
    <Animated.View style={styles.screen}>
      <StatusBar hidden />
      <Animated.View style={entrance}>
        <BrandLogo variant="dark" width={LOGO_SHARE * Math.min(width, height)} />
      </Animated.View>
      {isLoadingLocations && <WaitingFor step="Loading locations..." />}
    </Animated.View>
  )
}

const styles = StyleSheet.create({
  screen: {
    ...StyleSheet.absoluteFill,
    zIndex: Z_INDEX.top,
    alignItems: 'center',
    justifyContent: 'center',
    gap: SPACE.lg,
    backgroundColor: '#ffffff',
  },
})
