import { useState } from 'react'

import { Stepper } from '@/components/ui/form/Stepper'
import { TextField } from '@/components/ui/form/TextField'

import { EditorCard } from './EditorCard'
import { isMistyped, readTypedNumber } from './typed-number'

interface QuantityCardProps {
  quantity: number
  /** False when refused. 0 takes the line away. */
  onChange: (quantity: number) => boolean
}

/** 1.1 less 1 is 0.1, not 0.10000000000000009. */
const settled = (quantity: number) => Math.round(quantity * 1e6) / 1e6

export function QuantityCard({ quantity, onChange }: QuantityCardProps) {
  const [typed, setTyped] = useState(String(quantity))

  const step = (by: number) => {
    const next = Math.max(0, settled(quantity + by))
    if (onChange(next)) setTyped(String(next))
  }
  const handleQuantityChange = (entry: string) => {
    setTyped(entry)
    const entered = readTypedNumber(entry)
    // "0.0" may become 0.05: whether it takes the line away shows when the field is left.
    if (entered && !onChange(entered)) setTyped(String(quantity))
  }
  const handleBlur = () => {
    const isZero = readTypedNumber(typed) === 0 && !/^0+$/.test(typed)
    if (isZero && !onChange(0)) setTyped(String(quantity))
  }

  return (
    <EditorCard title="Quantity" hint="Type or use − / +">
      <Stepper name="quantity" canDecrease={quantity > 0} onStep={step}>
        <TextField
          accessibilityLabel="Quantity"
          keyboardType="decimal-pad"
          style={{ textAlign: 'center' }}
          selectTextOnFocus
          value={typed}
          onChangeText={handleQuantityChange}
          onBlur={handleBlur}
          error={isMistyped(typed) ? 'Please enter a valid quantity.' : undefined}
        />
      </Stepper>
    </EditorCard>
  )
}
