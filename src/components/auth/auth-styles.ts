/*
 * Holds the secondary text colours, an entry animation and a few styles for auth screens.
 */
import { StyleSheet } from 'react-native'
import type { CSSAnimationProperties } from 'react-native-reanimated'

import { SPACE, TOUCH_SIZE } from '@/constants/layout'

/** For secondary text, as colours of `ThemedText`. */
export const MUTED = { lightColor: '#64748B', darkColor: '#A1A1AA' }

/**
 * Only the start is given, transparent and above the final place; the element's own style is the
 * end, so it moves down while fading in.
 */
export const fadeInDown = (animationDuration: number): CSSAnimationProperties => ({
  animationName: { from: { opacity: 0, transform: [{ translateY: -SPACE.xl }] } },
  animationDuration,
})

/** For the screens without a header. */
export const authStyles = StyleSheet.create({
  column: { width: '100%', alignSelf: 'center', paddingTop: SPACE.xxl },
  title: { marginBottom: SPACE.xl },
  alreadyHaveAccount: { minHeight: TOUCH_SIZE, justifyContent: 'center' },
})
