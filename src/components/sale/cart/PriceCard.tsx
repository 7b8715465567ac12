import { useState } from 'react'

import { TextField } from '@/components/ui/form/TextField'
import { IconButton } from '@/components/ui/IconButton'
import { Label, type Tone } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { grossAmountOf } from '@/services/domain/cart/cart-line'
import type { CartLine } from '@/types/cart'
import { findMoneyDoubt, parseAmount } from '@/utils/amount'

import { EditorCard } from './EditorCard'
import { isMistyped, isWithoutNumber, readTypedNumber } from './typed-number'

interface PriceCardProps {
  line: CartLine
  unit: string
  onChange: (price: number) => void
  /** Whether the field holds a price. */
  onTyped: (isPrice: boolean) => void
}

export function PriceCard({ line, unit, onChange, onTyped }: PriceCardProps) {
  const formatMoney = useCurrencyFormatter()
  const price = line.customPrice ?? line.price
  const [typed, setTyped] = useState(String(price))
  /** The price before typing. Typing 12 passes through 1: if it is refused or deleted, this price comes back. */
  const [priceBefore, setPriceBefore] = useState(price)
  const [isEdited, setEdited] = useState(Boolean(line.customPrice))

  const handlePriceChange = (entry: string) => {
    const isDoubtful = findMoneyDoubt(entry) !== null
    setTyped(entry)
    onTyped(parseAmount(entry) !== null && !isMistyped(entry) && !isDoubtful)
    if ((isWithoutNumber(entry) || isDoubtful) && price !== priceBefore) onChange(priceBefore)
    const entered = readTypedNumber(entry)
    if (entered === null || isDoubtful) return
    setEdited(true)
    onChange(entered)
  }
  const handleResetPrice = () => {
    setTyped(String(line.price))
    onTyped(true)
    setEdited(false)
    onChange(line.price)
  }

  const objection = isMistyped(typed) || !typed.trim() ? 'Please enter a valid price.' : findMoneyDoubt(typed)

  return (
    <EditorCard title="Price" hint="Editable">
      <Row between wrap>
        <Figure label="Unit price" amount={`${formatMoney(price)}/${unit}`} />
        <Figure label="Line total" amount={formatMoney(grossAmountOf(line))} tone="primary" />
      </Row>
      <TextField
        accessibilityLabel="Unit price"
        placeholder="0.00"
        keyboardType="decimal-pad"
        style={{ textAlign: 'center' }}
        selectTextOnFocus
        value={typed}
        onFocus={() => setPriceBefore(price)}
        onChangeText={handlePriceChange}
        error={objection ?? undefined}
        suffix={
          isEdited && (
            <IconButton bare icon="refresh" tone="primary" label="Reset price" onPress={handleResetPrice} />
          )
        }
      />
      {isEdited && (
        <Label kind="caption" tone="muted">{`Base price ${formatMoney(line.price)}/${unit}`}</Label>
      )}
    </EditorCard>
  )
}

function Figure({ label, amount, tone }: { label: string; amount: string; tone?: Tone }) {
  return (
    <Column gap="xs">
      <Label kind="caption" tone="muted">
        {label}
      </Label>
      <Label kind="strong" tone={tone} figure>
        {amount}
      </Label>
    </Column>
  )
}
