import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/form/TextField'
import { Page } from '@/components/ui/screen/Screen'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'

import { PaymentSheet, type PaymentSheetProps } from './PaymentSheet'
import { MAX_SPLITS, MIN_SPLITS, readSplitCount } from './picker/split-entry'

interface CustomSplitModalProps extends PaymentSheetProps {
  amount: number
  onConfirm: (count: number) => void
}

export function CustomSplitModal({ amount, onConfirm, ...sheet }: CustomSplitModalProps) {
  const formatMoney = useCurrencyFormatter()
  return (
    <PaymentSheet {...sheet} title="Custom split" subtitle={formatMoney(amount)} size="compact">
      <SplitCount onConfirm={onConfirm} />
    </PaymentSheet>
  )
}

function SplitCount({ onConfirm }: Pick<CustomSplitModalProps, 'onConfirm'>) {
  const [entry, setEntry] = useState('')
  const count = readSplitCount(entry)
  const confirm = () => count !== null && onConfirm(count)
  const hint = `Enter ${MIN_SPLITS}-${MAX_SPLITS}`
  return (
    <Page>
      <TextField
        label="How many equal payments?"
        placeholder="Number of splits"
        hint={hint}
        keyboardType="number-pad"
        value={entry}
        onChangeText={setEntry}
        onSubmitEditing={confirm}
      />
      <Button label="Continue" disabled={count === null && hint} onPress={confirm} />
    </Page>
  )
}
