import { useState } from 'react'
import type { GestureResponderEvent, NativeTouchEvent } from 'react-native'

import { TOUCH_SIZE } from '@/constants/layout'

/** Longer than a double tap, shorter than a hand's way to the next button. */
const SECOND_TAP_MS = 400

interface Press {
  control: object
  x: number
  y: number
  /** How far the touch screen's clock is ahead. Its time is that of the tap, however late the tap is handled. */
  offset: number
  /** By the touch screen's clock: until then, another tap on the spot is the second of a double tap. */
  until: number
}

type Touch = Partial<NativeTouchEvent> & { detail?: number }

/** The last press that counted. */
let last: Press | null = null

/** Nobody can mean a button before it is drawn, so the time for a second tap begins with the drawing. */
const noteDrawn = (press: Press): void => {
  press.until = Date.now() + press.offset + SECOND_TAP_MS
}

/** For another screen or modal, however late it comes up: the tap that has led there is not meant for it. */
export function noteNewView(): void {
  if (!last) return
  last.control = {}
  noteDrawn(last)
}

const isNear = (one: number, other: number) => Math.abs(one - other) < TOUCH_SIZE / 2

function isMeant(control: object, event?: GestureResponderEvent): boolean {
  // A browser has the time on the event itself, and `detail` is 0 for a press by a key.
  const { pageX: x, pageY: y, timestamp: time = event?.timeStamp, detail }: Touch = event?.nativeEvent ?? {}
  if (x === undefined || y === undefined || time === undefined || detail === 0) return true
  if (last && last.control !== control && time < last.until && isNear(last.x, x) && isNear(last.y, y))
    return false
  const press = { control, x, y, offset: time - Date.now(), until: time + SECOND_TAP_MS }
  last = press
  requestAnimationFrame(() => requestAnimationFrame(() => noteDrawn(press)))
  return true
}

/**
 * Ignores the second tap of a double tap: it was meant neither for what the first has brought up there nor for the
 * same button again. Only a `repeatable` button takes each tap: an item to sell, a key, a step up or down.
 */
export function useMeantPress(kind?: 'repeatable') {
  const [control] = useState({})
  return (event: GestureResponderEvent | undefined, press: () => void) => {
    if (isMeant(kind ? control : {}, event)) press()
  }
}
