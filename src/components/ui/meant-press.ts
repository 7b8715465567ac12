import { useEffect, useMemo, useRef } from 'react'
import type { GestureResponderEvent } from 'react-native'

import { TOUCH_SIZE } from '@/constants/layout'

/** Longer than a double tap, shorter than a hand's way to the next button. */
const SECOND_TAP_MS = 400

/** Of the last press that counted. */
let last: { control: object | null; x: number; y: number; drawnAt: number } | null = null
let surprisedAt = 0

/** The last press has led elsewhere: a second tap is meant neither for what is there, nor for its own control again. */
export function ignoreSecondTap(): void {
  if (last) last = { ...last, control: null, drawnAt: Date.now() }
}

/** For what comes by itself, or moves the rest: a finger on its way would hit another button than the one it meant. */
export const noteSurprise = (): void => void (surprisedAt = Date.now())

/** The same for what changes by itself: the network, the notice of another register. */
export function useSurprise(view: unknown): void {
  const shown = useRef(view)
  useEffect(() => {
    if (shown.current !== view) noteSurprise()
    shown.current = view
  }, [view])
}

const isNear = (one: number, other: number) => Math.abs(one - other) < TOUCH_SIZE / 2

function isMeant(control: object, event?: GestureResponderEvent): boolean {
  const now = Date.now()
  if (now - surprisedAt < SECOND_TAP_MS) return false
  // A key of the keyboard has no place.
  const { pageX: x = NaN, pageY: y = NaN } = event?.nativeEvent ?? {}
  const isSecondTap = last && last.control !== control && now - last.drawnAt < SECOND_TAP_MS
  if (isSecondTap && isNear(last!.x, x) && isNear(last!.y, y)) return false
  const press = { control, x, y, drawnAt: now }
  last = press
  // However long what it brings up takes to be drawn
  requestAnimationFrame(() => requestAnimationFrame(() => void (press.drawnAt = Date.now())))
  return true
}

/**
 * The second tap of a double tap hits what the first has brought up in its place, and is not meant for that. Two taps on one
 * control are: with another `meaning` it is another one.
 */
export function useMeantPress(meaning?: unknown) {
  const control = useMemo(() => ({ meaning }), [meaning])
  return (event: GestureResponderEvent | undefined, press: () => void) => {
    if (isMeant(control, event)) press()
  }
}
