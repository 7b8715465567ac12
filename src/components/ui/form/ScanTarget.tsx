import { createContext, type ReactNode, use, useEffect, useEffectEvent, useRef } from 'react'
import type { TextInputProps } from 'react-native'

import { deliverScan, useScans } from '@/components/ui/scans'

import { addKey, findScan, LONGEST_GAP_MS, type TypedKeys } from './typed-scan'

type Hear = (code: string) => void

interface Target {
  onScan: Hear
  isForOtherThings?: boolean
}

const ScanContext = createContext<Target | null>(null)

/** A scanner's last key is drawn by then: before that, Android ignores an order to change the field's text. */
const SETTLED_MS = 150

/** Hears a scanner that types, wherever the focus is: what it has typed into a field is taken out of that again. */
export function ScanTarget({ onScan, children }: { onScan: Hear; children: ReactNode }) {
  useScans(onScan, true)
  return <ScanContext value={{ onScan }}>{children}</ScanContext>
}

const goods: Target = { onScan: deliverScan, isForOtherThings: true }

/** For a dialog over the sale: a code that is scanned into its fields goes into the cart. */
export const GoodsScans = ({ children }: { children: ReactNode }) => (
  <ScanContext value={goods}>{children}</ScanContext>
)

/** Takes a scanned code out of the field that was typed in last. */
let endLastTyping = () => {}
const noteTyping = (end: () => void) => void (endLastTyping = end)

/** Call it before entries are read: a code that was scanned a moment ago is still among them. */
export const endTyping = () => endLastTyping()

type Handlers = Pick<TextInputProps, 'value' | 'onChangeText' | 'onSubmitEditing'>

const NUMBER_KEYBOARDS: TextInputProps['keyboardType'][] = ['decimal-pad', 'number-pad', 'numeric']

/** The handlers of a field that may lie in a `ScanTarget` or in `GoodsScans`. */
export function useScannedField({
  value = '',
  keyboardType,
  onChangeText,
  onSubmitEditing,
}: Handlers & Pick<TextInputProps, 'keyboardType'>): Handlers {
  const target = use(ScanContext)
  const typed = useRef<TypedKeys | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const latest = useRef(onChangeText)
  useEffect(() => {
    latest.current = onChangeText
  }, [onChangeText])

  const isForNumbers = NUMBER_KEYBOARDS.includes(keyboardType)
  const findScanIn = (keys: TypedKeys | null) =>
    keys && findScan(keys, { isForNumbers, isForOtherThings: target?.isForOtherThings })
  const settle = () => {
    const scan = findScanIn(typed.current)
    typed.current = null
    if (!scan) return
    latest.current?.(scan.before)
    target?.onScan(scan.code)
  }
  const end = () => {
    clearTimeout(timer.current)
    // Over the sale, a code needs its Enter, which cannot come any more. In a form, a price may be typed as quickly.
    if (typed.current && target?.isForOtherThings) typed.current.isEnded = true
    settle()
  }
  const follow = (keys: TypedKeys | null) => {
    typed.current = keys
    noteTyping(end)
    clearTimeout(timer.current)
    if (keys) timer.current = setTimeout(settle, keys.isEnded ? SETTLED_MS : LONGEST_GAP_MS)
  }
  // "Save" may take the field away in the middle of a scan.
  const leave = useEffectEvent(end)
  useEffect(() => () => leave(), [])
  if (!target) return { onChangeText, onSubmitEditing }

  return {
    onChangeText(text) {
      follow(addKey(typed.current, value, text, Date.now()))
      onChangeText?.(text)
    },
    onSubmitEditing(event) {
      const ended = typed.current && { ...typed.current, isEnded: true }
      if (ended) follow(ended)
      // A scanner's Enter sends nothing off.
      if (!findScanIn(ended)) onSubmitEditing?.(event)
    },
  }
}
