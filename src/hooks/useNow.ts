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
 * The time, for what changes by the minute, such as an order's age. Components must not read the clock themselves: the
 * React compiler would keep the first answer.
 */
export const useNow = (): number => useClock(readNow)

/** Midnight. Draws anew only when another day begins. */
export const useToday = (): number => useClock(readToday)
