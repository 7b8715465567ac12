import { startOfDay } from 'date-fns/startOfDay'
import { useEffect, useState } from 'react'

import { backendNow } from '@/services/platform/backend-clock'

const TICK_MS = 30_000

const readNow = () => backendNow().getTime()
const readToday = () => startOfDay(backendNow()).getTime()

function useClock(read: () => number): number {
  const [now, setNow] = useState(read)
  useEffect(() => {
    const timer = setInterval(() => setNow(read()), TICK_MS)
    return () => clearInterval(timer)
  }, [read])
  return now
}

/**
 * For what changes by the minute, as an order's age does. What is drawn gets the time from here: the compiler keeps what
 * reads the clock by itself.
 */
export const useNow = (): number => useClock(readNow)

/** Midnight. Draws anew only when another day begins. */
export const useToday = (): number => useClock(readToday)
