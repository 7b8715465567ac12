import { StyleSheet, View, type GestureResponderEvent } from 'react-native'
import { createStore, useStore } from 'zustand'

import { TOUCH_SIZE, Z_INDEX } from '@/constants/layout'
import { useTimeout } from '@/hooks/useTimeout'

import { AboveAnimations } from './AboveAnimations'

/** Longer than a double tap, shorter than a hand's way to the next button. */
const SECOND_TAP_MS = 400

interface Tap {
  count: number
  x: number
  y: number
}

let lastTap: Tap | null = null

/** For the view around each window: sees every touch begin, and takes none. */
export function noteTap({ nativeEvent: { pageX, pageY } }: GestureResponderEvent): false {
  lastTap = { count: (lastTap?.count ?? 0) + 1, x: pageX, y: pageY }
  return false
}

const shield = createStore(() => ({ tap: null as Tap | null }))

/** For a button that takes its screen away: the second tap of a double tap would hit what appears in its place. */
export const ignoreSecondTap = (): void => shield.setState({ tap: lastTap })

/**
 * Above all screens, and in every modal, as large as a fingertip where the last tap was: a tap anywhere else is meant.
 * Its time runs from when it is drawn, however long the next screen took.
 */
export function SecondTapShield() {
  const { tap } = useStore(shield)
  return tap && <Shield key={tap.count} {...tap} />
}

function Shield({ x, y }: Tap) {
  useTimeout(() => shield.setState({ tap: null }), SECOND_TAP_MS)
  const place = { left: x - TOUCH_SIZE / 2, top: y - TOUCH_SIZE / 2 }
  return (
    <AboveAnimations>
      <View
        testID="second-tap-shield"
        onStartShouldSetResponder={() => true}
        style={[styles.shield, place]}
      />
    </AboveAnimations>
  )
}

const styles = StyleSheet.create({
  shield: {
    position: 'absolute',
    width: TOUCH_SIZE,
    height: TOUCH_SIZE,
    zIndex: Z_INDEX.top,
    userSelect: 'none',
  },
})
