import { StyleSheet, View } from 'react-native'
import { createStore, useStore } from 'zustand'

import { Z_INDEX } from '@/constants/layout'
import { useTimeout } from '@/hooks/useTimeout'

/** Longer than a double tap, shorter than a hand's way to the next button. */
const SECOND_TAP_MS = 400

const isRaised = createStore(() => false)

/** For a button that takes its screen away: the second tap of a double tap would hit what appears in its place. */
export const ignoreSecondTap = (): void => isRaised.setState(true)

/** Above all screens, and in every modal. Its time runs from when it is drawn, however long the next screen took. */
export function SecondTapShield() {
  const isUp = useStore(isRaised)
  useTimeout(() => isRaised.setState(false), isUp ? SECOND_TAP_MS : null)
  if (!isUp) return null
  return <View testID="second-tap-shield" onStartShouldSetResponder={() => true} style={styles.shield} />
}

const styles = StyleSheet.create({
  shield: { ...StyleSheet.absoluteFill, zIndex: Z_INDEX.top, userSelect: 'none' },
})
