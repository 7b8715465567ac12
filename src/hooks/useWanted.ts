import { useFocusEffect } from 'expo-router'
import { useCallback, useRef } from 'react'

/**
 * For work that takes a while after a tap. Call it at the tap: the function that it returns tells later whether the
 * result is still wanted. It is not once the control has left the screen, or was used again.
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
