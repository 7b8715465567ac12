import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/form/TextField'
import { Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { findMoneyDoubt } from '@/utils/amount'

import { CustomSplitModal } from './CustomSplitModal'
import { PaymentSheet, type PaymentSheetProps } from './PaymentSheet'
import { readFirstPayment } from './picker/split-entry'

interface SplitAmountModalProps extends PaymentSheetProps {
  amount: number
  onSplitEqual: (count: number) => void
  onSplitByAmount: (firstAmount: number) => void
  /** Without it, the number is asked for in a sheet above this one. */
  onOpenCustom?: () => void
}

/** A first payment and the rest, or equal payments? */
export function SplitAmountModal(props: SplitAmountModalProps) {
  const formatMoney = useCurrencyFormatter()
  return (
    <PaymentSheet {...props} title={formatMoney(props.amount)} size="compact" titleAlign="left">
      <SplitChoice key={props.amount} {...props} />
    </PaymentSheet>
  )
}

function SplitChoice({ amount, onSplitEqual, onSplitByAmount, onOpenCustom }: SplitAmountModalProps) {
  const formatMoney = useCurrencyFormatter()
  const [entry, setEntry] = useState(amount.toFixed(2))
  const [isCustomOpen, setCustomOpen] = useState(false)
  const { firstPayment, remainder } = readFirstPayment(entry, amount)
  const handleContinueAmount = () => firstPayment !== null && onSplitByAmount(firstPayment)

  return (
    <Page>
      <Notice
        text={`${formatMoney(remainder)} of ${formatMoney(amount)} will remain after this transaction.`}
      />
      <Section title="SPLIT BY AMOUNT">
        <TextField
          label="Payment amount"
          placeholder="0"
          keyboardType="decimal-pad"
          selectTextOnFocus
          error={findMoneyDoubt(entry) ?? undefined}
          value={entry}
          onChangeText={setEntry}
          onSubmitEditing={handleContinueAmount}
        />
        <Button
          label="Continue"
          disabled={firstPayment === null && `Enter an amount above 0, up to ${formatMoney(amount)}.`}
          onPress={handleContinueAmount}
        />
      </Section>
      <Section title="SPLIT INTO EQUAL PAYMENTS">
        <Row gap="sm">
          {[2, 3, 4].map((count) => (
            <Button
              key={count}
              fill
              variant="secondary"
              label={`${count}`}
              onPress={() => onSplitEqual(count)}
            />
          ))}
          <Button variant="secondary" label="Custom" onPress={onOpenCustom ?? (() => setCustomOpen(true))} />
        </Row>
      </Section>
      <CustomSplitModal
        visible={isCustomOpen}
        amount={amount}
        onClose={() => setCustomOpen(false)}
        onConfirm={(count) => {
          setCustomOpen(false)
          onSplitEqual(count)
        }}
      />
    </Page>
  )
}
