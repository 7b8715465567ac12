import { useFocusEffect } from 'expo-router'
import { useCallback, useRef } from 'react'

/**
 * For what takes a while after a tap. Call it at the tap: what it gives tells afterwards whether that is still wanted. It
 * is not any more when its control has left the screen, or was used again.
 */
export function useWanted(): () => () => boolean {
  const latest = useRef<object>(null)
  useFocusEffect(useCallback(() => () => void (latest.current = null), []))
  return () => {
    const tap = {}
    latest.current = tap
    return () => latest.current === tap
  }
}
