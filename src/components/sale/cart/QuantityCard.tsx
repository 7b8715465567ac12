import { useRef, useState } from 'react'

import { Stepper } from '@/components/ui/form/Stepper'
import { TextField } from '@/components/ui/form/TextField'
import { showAlert } from '@/services/platform/device/alert'
import { withoutNoise } from '@/utils/numbers'

import { EditorCard } from './EditorCard'
import { isMistyped, isWithoutNumber, readTypedNumber } from './typed-number'

interface QuantityCardProps {
  quantity: number
  /** False when refused. 0 takes the line away. */
  onChange: (quantity: number, tell?: typeof showAlert) => boolean
}

/** An alert would cut off a scanner that types into the field, so it waits for a pause. */
const TYPING_RESTS_MS = 500

export function QuantityCard({ quantity, onChange }: QuantityCardProps) {
  const [typed, setTyped] = useState<string | null>(null)
  /** The quantity before typing. Typing 12 passes through 1: if 12 is refused or deleted, this one comes back. */
  const quantityBefore = useRef(quantity)
  const refusal = useRef<ReturnType<typeof setTimeout>>(undefined)
  const text = typed ?? String(quantity)

  const step = (by: number) => {
    if (onChange(Math.max(0, withoutNoise(quantity + by)))) setTyped(null)
  }
  const handleQuantityChange = (entry: string) => {
    if (typed === null) quantityBefore.current = quantity
    setTyped(entry)
    clearTimeout(refusal.current)
    const refuse: typeof showAlert = (...alert) => {
      clearTimeout(refusal.current)
      refusal.current = setTimeout(() => {
        setTyped(null)
        showAlert(...alert)
      }, TYPING_RESTS_MS)
    }
    const entered = readTypedNumber(entry)
    // "0.0" may become 0.05, so a 0 takes the line away only when the field is left.
    const isTaken = entered ? onChange(entered, refuse) : !isWithoutNumber(entry)
    if (!isTaken && quantity !== quantityBefore.current) onChange(quantityBefore.current, refuse)
  }
  const handleBlur = () => {
    const isZero = readTypedNumber(text) === 0 && !/^0+$/.test(text)
    if (isZero) onChange(0)
    setTyped(null)
  }

  return (
    <EditorCard title="Quantity" hint="Type or use − / +">
      <Stepper name="quantity" canDecrease={quantity > 0} onStep={step}>
        <TextField
          accessibilityLabel="Quantity"
          keyboardType="decimal-pad"
          style={{ textAlign: 'center' }}
          selectTextOnFocus
          value={text}
          onChangeText={handleQuantityChange}
          onBlur={handleBlur}
          error={isMistyped(text) ? 'Please enter a valid quantity.' : undefined}
        />
      </Stepper>
    </EditorCard>
  )
}
