import { useState } from 'react'
import { StyleSheet, View } from 'react-native'

import { Z_INDEX } from '@/constants/layout'
import { useTimeout } from '@/hooks/useTimeout'

const REACTION_MS = 400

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
  return <Shield key={held.moves} onEnd={() => setEndedMoves(held.moves)} />
}

function Shield({ onEnd }: { onEnd: () => void }) {
  useTimeout(onEnd, REACTION_MS)
  return <View onStartShouldSetResponder={() => true} style={styles.shield} />
}

const styles = StyleSheet.create({
  shield: { ...StyleSheet.absoluteFill, zIndex: Z_INDEX.top, userSelect: 'none' },
})
