import { useRef, useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { TextField } from '@/components/ui/form/TextField'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { showAlert } from '@/services/platform/device/alert'
import type { StockAdjustmentType } from '@/types/stock'
import { parseAmount } from '@/utils/amount'

import { findStockProblem, type StockSheetProps, toStockAdjustment, totalAfter } from '../stock-adjustment'

type Alert = [title: string, message: string]

/** The differences between the two sheets that ask for an amount. */
export interface AmountRules {
  filter: (typed: string, previous: string) => string
  noNumber: Alert
  tooMuch: Alert
}

interface AmountSheetProps extends StockSheetProps {
  title: string
  inputLabel: string
  type: StockAdjustmentType
  rules: AmountRules
  onBack?: () => void
}

export function AmountSheet({
  title,
  inputLabel,
  type,
  rules,
  onBack,
  onAdjusted,
  onClose,
  ...subject
}: AmountSheetProps) {
  const [text, setText] = useState('')
  // A ref, because the second tap of a double tap comes before the next drawing.
  const isSaved = useRef(false)
  const stock = subject.variation.stock_quantity ?? 0
  const amount = parseAmount(text)
  const problem = findStockProblem(amount ?? 0)
  const total = totalAfter(stock, type, (!problem && amount) || 0)

  function save() {
    if (isSaved.current) return
    if (amount === null) return showAlert(...rules.noNumber)
    if (total < 0) return showAlert(...rules.tooMuch)
    isSaved.current = true
    onAdjusted(toStockAdjustment(subject, type, amount, new Date()))
    onClose()
  }

  return (
    <CenteredModalSheet
      visible
      fitsContent
      size="compact"
      title={title}
      showBackButton={Boolean(onBack)}
      onBackPress={onBack}
      onClose={onClose}
      footer={
        <Button
          label="Save"
          disabled={(!text && 'Please enter a valid quantity.') || problem || false}
          onPress={save}
        />
      }
    >
      <Page>
        <Figure label="Current stock" value={Math.max(0, stock)} />
        <TextField
          autoFocus
          label={inputLabel}
          placeholder="0"
          keyboardType="number-pad"
          error={problem}
          value={text}
          onChangeText={(typed) => setText(rules.filter(typed, text))}
        />
        <Figure label="New total" value={Math.max(0, total)} />
      </Page>
    </CenteredModalSheet>
  )
}

function Figure({ label, value }: { label: string; value: number }) {
  return (
    <Row accessible accessibilityLabel={`${label}, ${value}`}>
      <Label fill>{label}</Label>
      <Label kind="heading" figure>
        {value}
      </Label>
    </Row>
  )
}
