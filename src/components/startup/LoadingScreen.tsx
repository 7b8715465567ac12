/*
 * Draws the full-screen cover shown while data loads. `useCoveredLoad` does the work and owns its
 * state; this component only chooses between the progress ring with the current step and an error
 * with a Retry button. Any error text wins over progress, and once `retry` clears it the ring
 * returns.
 */
import Ionicons from '@expo/vector-icons/Ionicons'
import { StatusBar } from 'expo-status-bar'
import { StyleSheet, Text } from 'react-native'
import Animated from 'react-native-reanimated'

import { Button } from '@/components/ui/Button'
import { WaitingFor } from '@/components/ui/WaitingFor'
import { BRAND_ACCENT, Colors } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { ANIMATION_DURATION } from '@/constants/layout'

import { ProgressRing } from './ProgressRing'
import { useCoveredLoad, type CoveredLoad } from './useCoveredLoad'

interface LoadingScreenProps extends CoveredLoad {
  /** How often the host has tried before. */
  retryCount?: number
}

/** Covers the register until its data is in place and the sale screen stands behind it. White in either theme. */
export function LoadingScreen({ retryCount = 0, ...load }: LoadingScreenProps) {
  // `retryCount` is kept out of `load` because it belongs to the host and only affects the
  // wording: 2 reads `Attempt #3`, and 0 shows no line. Pressing Retry runs the hook's own `retry`
  // and does not itself raise this number.
  const { error, step, isComplete, retry } = useCoveredLoad(load)
  return (
    <Animated.View style={[styles.screen, fadeIn]}>
      <StatusBar hidden />
      {error ? (
        <>
          <Ionicons name="alert-circle-outline" size={48} color={Colors.light.error} />
          <Text accessibilityRole="header" style={styles.title}>
            Failed to load data
          </Text>
          <Text accessibilityRole="alert" style={styles.message}>
            {error}
          </Text>
          {retryCount > 0 && <Text style={styles.message}>Attempt #{retryCount + 1}</Text>}
          <Button
            accessibilityLabel="Retry"
            onPress={retry}
            bgColor={BRAND_ACCENT}
            height={52}
            icon={<Ionicons name="refresh" size={20} color="#ffffff" />}
            style={styles.button}
          >
            <Text style={styles.buttonText}>Retry</Text>
          </Button>
        </>
      ) : (
        <>
          <ProgressRing isComplete={isComplete} />
          <WaitingFor step={step} />
        </>
      )}
    </Animated.View>
  )
}

/**
 * Defined outside the component, so each render passes the same object. With only a starting
 * frame, the cover fades from transparent to its normal opacity.
 */
const fadeIn = { animationName: { from: { opacity: 0 } }, animationDuration: ANIMATION_DURATION.D8 }

const styles = StyleSheet.create({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    padding: 24,
    backgroundColor: '#ffffff',
  },
  title: { fontFamily: Fonts.bold, fontSize: 20, color: Colors.light.text },
  message: { maxWidth: 480, fontFamily: Fonts.regular, fontSize: 16, textAlign: 'center', color: '#555555' },
  button: { marginTop: 12, paddingHorizontal: 32, borderRadius: 12 },
  buttonText: { fontFamily: Fonts.bold, fontSize: 16, color: '#ffffff' },
})
