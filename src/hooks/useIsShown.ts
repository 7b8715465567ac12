import { useEffect, useRef } from 'react'

/**
 * To be asked after a wait: false once the component is gone. By then another dialog or screen may be open, which the
 * component must not close.
 */
export function useIsShown(): () => boolean {
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => void (isShown.current = false)
  }, [])
  return () => isShown.current
}
