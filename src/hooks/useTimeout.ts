import { useEffect, useEffectEvent } from 'react'

/** Calls back once after `delay` ms. `null` stops the clock, another delay restarts it, a new callback does not. */
export function useTimeout(callback: () => void, delay: number | null) {
  const onTimeout = useEffectEvent(callback)
  useEffect(() => {
    if (delay === null) return
    const timer = setTimeout(() => onTimeout(), delay)
    return () => clearTimeout(timer)
  }, [delay])
}
