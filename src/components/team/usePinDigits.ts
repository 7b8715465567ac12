import { useState } from 'react'

import { useTimeout } from '@/hooks/useTimeout'

/** The rest of a scan comes within this time. */
const SCAN_MS = 500

/**
 * What is entered at a pad. Only a scanner types on beyond the last digit, at a register that locked itself: its code is
 * nobody's PIN, and no wrong one for which the next person has to wait.
 */
export function usePinDigits(length: number) {
  const [typed, setTyped] = useState('')
  const isScan = typed.length > length
  const clear = () => setTyped('')
  useTimeout(clear, isScan ? SCAN_MS : null)

  const add = (digit: string, most: number) => {
    if (/^\d$/.test(digit)) setTyped((held) => (held.length < most ? held + digit : held))
  }
  return {
    /** What a keyboard has typed, a scan with all its digits. */
    typed,
    entered: Math.min(typed.length, length),
    isComplete: typed.length === length,
    tap: (digit: string) => add(digit, length),
    type: (digit: string) => add(digit, Infinity),
    erase: () => setTyped((held) => held.slice(0, -1)),
    clear,
  }
}
