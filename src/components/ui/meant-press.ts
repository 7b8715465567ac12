import { useState } from 'react'
import type { GestureResponderEvent, NativeTouchEvent } from 'react-native'

import { TOUCH_SIZE } from '@/constants/layout'

/** Longer than a double tap, shorter than a hand's way to the next button. */
const SECOND_TAP_MS = 400

interface Press {
  control: object
  x: number
  y: number
  /** From this device's clock to that of the touch screen, which says when a tap was, however late it is handled. */
  offset: number
  /** By the touch screen's clock: until then, another tap on the spot is the second of a double tap. */
  until: number
}

type Touch = Partial<NativeTouchEvent> & { detail?: number }

/** The last press that counted. */
let last: Press | null = null

/** Nobody can have meant what was not to be seen yet, however long a slow device took to draw it. */
const noteDrawn = (press: Press): void => {
  press.until = Date.now() + press.offset + SECOND_TAP_MS
}

/** For another screen or modal, however long after the press: what has led there is not meant again. */
export function noteNewView(): void {
  if (!last) return
  last.control = {}
  noteDrawn(last)
}

const isNear = (one: number, other: number) => Math.abs(one - other) < TOUCH_SIZE / 2

function isMeant(control: object, event?: GestureResponderEvent): boolean {
  // A browser has its time beside the touch, and calls a press by a key a click of none.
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
 * The second tap of a double tap hits what the first has brought up in its place, and is not meant for that, nor for the same
 * button again. Only what is `repeatable` takes each tap: an item to sell, a key, a step up or down.
 */
export function useMeantPress(kind?: 'repeatable') {
  const [control] = useState({})
  return (event: GestureResponderEvent | undefined, press: () => void) => {
    if (isMeant(kind ? control : {}, event)) press()
  }
}
