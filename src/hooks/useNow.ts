import { useEffect, useState } from 'react'

import { backendNow } from '@/services/platform/backend-clock'

const TICK_MS = 30_000

const read = () => backendNow().getTime()

/** For what changes by the minute: an order's age, and the day. */
export function useNow(): number {
  const [now, setNow] = useState(read)
  useEffect(() => {
    const timer = setInterval(() => setNow(read()), TICK_MS)
    return () => clearInterval(timer)
  }, [])
  return now
}
