import { useEffect, useEffectEvent } from 'react'

import type { HardwareScansProps } from './HardwareScans'

/** Keys further apart than this are not of one code. */
const PAUSE_MS = 500

// Not of one listener: a sheet that closes in the middle of a code leaves the rest, and the Enter, to the next one.
let code = ''
let lastKeyAt = -Infinity

/** Hears a scanner while no field is being typed in, and keeps its Enter from the button that has the focus. */
export function HardwareScans({ onScan }: HardwareScansProps) {
  const hear = useEffectEvent((code: string) => code && onScan(code))

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const { key, target, timeStamp } = event
      const isTyping = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
      if (isTyping || event.ctrlKey || event.metaKey || (key.length > 1 && key !== 'Enter')) return

      const isPress = key === 'Enter' || key === ' '
      if (timeStamp - lastKeyAt > PAUSE_MS) {
        code = ''
        // An Enter on its own comes from a person at the keyboard.
        if (isPress) return
      }
      lastKeyAt = timeStamp
      if (isPress) {
        event.preventDefault()
        event.stopPropagation()
      }
      if (key === 'Enter') hear(code)
      code = key === 'Enter' ? '' : code + key
    }
    document.addEventListener('keydown', onKey, { capture: true })
    return () => document.removeEventListener('keydown', onKey, { capture: true })
  }, [])

  return null
}
