import { useState } from 'react'

import { useTimeout } from '@/hooks/useTimeout'

/** The rest of a scan comes within this time. */
const SCAN_MS = 500

/**
 * The digits entered at a pad. More of them than a PIN has come from a scanner at a locked register. They are
 * dropped: as a wrong PIN, they would make the next person wait.
 */
export function usePinDigits(length: number) {
  const [typed, setTyped] = useState('')
  const isScan = typed.length > length
  const clear = () => setTyped('')
  useTimeout(clear, isScan ? SCAN_MS : null)

  const add = (digit: string, most: number) => {
    if (/^\d$/.test(digit)) setTyped((previous) => (previous.length < most ? previous + digit : previous))
  }
  return {
    /** What a keyboard has typed, a scan with all its digits. */
    typed,
    entered: Math.min(typed.length, length),
    isComplete: typed.length === length,
    tap: (digit: string) => add(digit, length),
    type: (digit: string) => add(digit, Infinity),
    erase: () => setTyped((previous) => previous.slice(0, -1)),
    clear,
  }
}
