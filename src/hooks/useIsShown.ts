import { useEffect, useRef } from 'react'

/**
 * To be asked after a wait: false once the component is gone. It must not close a dialog or leave a screen then: these
 * would be others than its own.
 */
export function useIsShown(): () => boolean {
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => void (isShown.current = false)
  }, [])
  return () => isShown.current
}
