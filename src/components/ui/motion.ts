import { Platform } from 'react-native'
import type { CSSAnimationProperties, CSSTransitionProperties } from 'react-native-reanimated'

/**
 * How a window comes up. In a browser, taps on a sliding window would hit what slides past: "Cash" where "Lipa Namba"
 * is about to be. Android takes them as if the window were in place already.
 */
export const RISE = Platform.OS === 'web' ? 'fade' : 'slide'

// Styles for reanimated views. They run outside the JavaScript thread, so a busy register does not stop them.

/** Turns evenly and without end, one turn in `duration` ms. */
export const fullTurn = (duration: number): CSSAnimationProperties => ({
  animationName: { from: { transform: [{ rotate: '0deg' }] }, to: { transform: [{ rotate: '360deg' }] } },
  animationDuration: duration,
  animationIterationCount: 'infinite',
  animationTimingFunction: 'linear',
})

/** Slides up from below its place and fades in when it is first drawn. */
export const slideUp = (duration: number): CSSAnimationProperties => ({
  animationName: {
    from: { opacity: 0, transform: [{ translateY: 100 }] },
    to: { opacity: 1, transform: [{ translateY: 0 }] },
  },
  animationDuration: duration,
  animationTimingFunction: 'ease-out',
})

/** Slides to its place from `from` beside it when it is first drawn. */
export const slideIn = (from: number, duration: number): CSSAnimationProperties => ({
  animationName: { from: { transform: [{ translateX: from }] }, to: { transform: [{ translateX: 0 }] } },
  animationDuration: duration,
  animationTimingFunction: 'ease-out',
})

/** Grows from nothing, a little too far, and settles. */
export const springIn: CSSAnimationProperties = {
  animationName: { from: { transform: [{ scale: 0 }] }, '60%': { transform: [{ scale: 1.15 }] } },
  animationDuration: 320,
  animationTimingFunction: 'ease-out',
}

/** Shakes its head: no. */
export const shake = (duration: number): CSSAnimationProperties => ({
  animationName: {
    '20%': { transform: [{ translateX: -10 }] },
    '40%': { transform: [{ translateX: 10 }] },
    '60%': { transform: [{ translateX: -8 }] },
    '80%': { transform: [{ translateX: 8 }] },
  },
  animationDuration: duration,
})

/** Moves to new values of these properties in `duration` ms. */
export const glide = (
  transitionProperty: CSSTransitionProperties['transitionProperty'],
  transitionDuration: number,
): CSSTransitionProperties => ({ transitionProperty, transitionDuration })
