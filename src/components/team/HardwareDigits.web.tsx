import { useEffect, useEffectEvent, useRef } from 'react'
import { StyleSheet, View } from 'react-native'

import type { HardwareDigitsProps } from './HardwareDigits'

type Listener = (event: KeyboardEvent) => void

/** The open pads, the topmost last. A PIN that unlocks the register must not also approve what waits beneath. */
let pads: Listener[] = []

/** Lets a keyboard type the digits, whichever key of the pad has the focus. */
export function HardwareDigits({ onDigit, onDelete }: HardwareDigitsProps) {
  const start = useRef<View>(null)
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return
    // Typed into a field of a sheet above the pad.
    if ((event.target as Element).tagName === 'INPUT') return
    if (event.key === 'Backspace') onDelete()
    else if (event.key.length === 1) onDigit(event.key)
  })

  useEffect(() => {
    // Else the dialog gives the focus to its first button, and Enter after the last digit would press it.
    start.current?.focus()
    const listener: Listener = (event) => {
      if (pads.at(-1) === listener) onKey(event)
    }
    pads = [...pads, listener]
    document.addEventListener('keydown', listener)
    return () => {
      pads = pads.filter((pad) => pad !== listener)
      document.removeEventListener('keydown', listener)
    }
  }, [])

  return <View ref={start} tabIndex={-1} role="group" aria-label="Enter passcode" style={styles.unseen} />
}

const styles = StyleSheet.create({ unseen: { position: 'absolute', opacity: 0 } })
