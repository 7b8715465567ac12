import { useEffect, useState } from 'react'

const TICK_MS = 30_000

/** For what changes by the minute: an order's age, and the day. */
export function useNow(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), TICK_MS)
    return () => clearInterval(timer)
  }, [])
  return now
}
