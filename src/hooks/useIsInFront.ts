import { useFocusEffect } from 'expo-router'
import { useCallback, useState } from 'react'

/** False while another screen or tab covers this one, which stays mounted. */
export function useIsInFront(): boolean {
  const [isInFront, setInFront] = useState(false)
  useFocusEffect(
    useCallback(() => {
      setInFront(true)
      return () => setInFront(false)
    }, []),
  )
  return isInFront
}
