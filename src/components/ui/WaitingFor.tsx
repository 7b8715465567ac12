import { StyleSheet } from 'react-native'
import Animated from 'react-native-reanimated'

import { Fonts } from '@/constants/Fonts'
import { ANIMATION_DURATION } from '@/constants/layout'

/** Names what is waited for, after a moment: most waits are over by then. */
export function WaitingFor({ step, color = '#555555' }: { step: string; color?: string }) {
  return (
    <Animated.Text aria-live="polite" style={[styles.text, { color }, lateFadeIn]}>
      {step}
    </Animated.Text>
  )
}

const lateFadeIn = {
  animationName: { from: { opacity: 0 } },
  animationDuration: ANIMATION_DURATION.D3,
  animationDelay: 1000,
  animationFillMode: 'backwards',
} as const

const styles = StyleSheet.create({
  text: { fontFamily: Fonts.regular, fontSize: 16, textAlign: 'center' },
})
