import { useState } from 'react'
import { StyleSheet, View, type GestureResponderEvent, type StyleProp, type ViewStyle } from 'react-native'
import { createStore, useStore } from 'zustand'

import { TOUCH_SIZE, Z_INDEX } from '@/constants/layout'
import { useTimeout } from '@/hooks/useTimeout'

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

const shield = createStore(() => ({ tap: null as Tap | null, surprises: 0 }))

/** For a button that takes its screen away: the second tap of a double tap would hit what appears in its place. */
export const ignoreSecondTap = (): void => shield.setState({ tap: lastTap })

/** For what comes up over other things, which may be tapped twice on purpose beside it. */
export const ignoreSecondTapOn = (view: View | null): void =>
  view?.measureInWindow((_left, top, _width, height) => {
    if (lastTap && lastTap.y >= top && lastTap.y <= top + height) ignoreSecondTap()
  })

/** For what comes by itself, or moves the rest: a finger on its way would hit another button than the one it meant. */
export const ignoreTapsUnderWay = (): void =>
  shield.setState(({ surprises }) => ({ surprises: surprises + 1 }))

const clear = () => shield.setState({ tap: null, surprises: 0 })

/**
 * Above all screens, and in every modal, as large as a fingertip where the last tap was: a tap anywhere else is meant,
 * except after a surprise. Its time runs from when it is drawn, however long the next screen took.
 */
export function SecondTapShield() {
  const { tap, surprises } = useStore(shield)
  if (surprises > 0) return <Shield key={-surprises} place={StyleSheet.absoluteFill} onEnd={clear} />
  if (!tap) return null
  const place = { left: tap.x - TOUCH_SIZE / 2, top: tap.y - TOUCH_SIZE / 2 }
  return <Shield key={tap.count} place={[styles.fingertip, place]} onEnd={clear} />
}

const hasMoved = (before: unknown, now: unknown): boolean =>
  Array.isArray(before) &&
  Array.isArray(now) &&
  now.slice(0, before.length).some((row, index) => row.id !== before[index].id)

interface MovedRowsShieldProps {
  /** With their ids; anything else is left alone. */
  rows: unknown
  /** What the user chose to see: rows that another choice brings have not moved. */
  choice?: unknown
}

/**
 * Over a list whose rows take other places by themselves, after a late answer or the change of another register: a
 * finger on its way to one would hit its neighbour.
 */
export function MovedRowsShield({ rows, choice }: MovedRowsShieldProps) {
  const [held, setHeld] = useState({ rows, choice, moves: 0 })
  const [endedMoves, setEndedMoves] = useState(0)
  if (held.rows !== rows || held.choice !== choice) {
    const isMoved = held.choice === choice && hasMoved(held.rows, rows)
    setHeld({ rows, choice, moves: held.moves + Number(isMoved) })
  }
  if (held.moves === endedMoves) return null
  return <Shield key={held.moves} place={StyleSheet.absoluteFill} onEnd={() => setEndedMoves(held.moves)} />
}

function Shield({ place, onEnd }: { place: StyleProp<ViewStyle>; onEnd: () => void }) {
  useTimeout(onEnd, SECOND_TAP_MS)
  return (
    <View testID="second-tap-shield" onStartShouldSetResponder={() => true} style={[styles.shield, place]} />
  )
}

const styles = StyleSheet.create({
  shield: { position: 'absolute', zIndex: Z_INDEX.top, userSelect: 'none' },
  fingertip: { width: TOUCH_SIZE, height: TOUCH_SIZE },
})
