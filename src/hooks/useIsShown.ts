import { useEffect, useRef } from 'react'

/**
 * Asked after a wait: false once the component is gone. What it would close by then, or the screen that it would leave, is
 * another one.
 */
export function useIsShown(): () => boolean {
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => void (isShown.current = false)
  }, [])
  return () => isShown.current
}
