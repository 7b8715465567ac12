/*
 * Takes a manual payment against one expense. The form is mounted only while visible, so each
 * opening starts with empty fields and a new payment id. The typed amount is watched and compared
 * with what is left to pay; the outcome goes to the sheet as its reason not to save, and that same
 * amount goes to the mutation, together with the paid amount that the form was shown.
 */
import { useState } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { AmountField, FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { Label } from '@/components/ui/Label'
import { Card, Column, Divider, Row } from '@/components/ui/layout'
import { useCreateExpensePayment } from '@/hooks/queries/useExpenseWrites'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { remainingOf } from '@/services/domain/expense-service/figures'
import { randomUUID } from '@/services/platform/device/random'
import type { Expense } from '@/types/expense'
import { parseAmount } from '@/utils/amount'
import { toCents } from '@/utils/money'

interface PaymentFormProps {
  expense: Pick<Expense, 'id' | 'amount' | 'paid_amount'>
  onClose: () => void
}

export function RecordExpensePaymentModal({
  visible = true,
  ...form
}: PaymentFormProps & { visible?: boolean }) {
  // Another expense gets a new key and so a fresh form: neither the payment id nor a typed amount
  // can carry over to it.
  return visible ? <PaymentForm key={form.expense.id} {...form} /> : null
}

function PaymentForm({ expense, onClose }: PaymentFormProps) {
  // Made once per mounted form, so a second try after a failed save sends the same id again.
  const [id] = useState(() => randomUUID())
  const form = useForm({ defaultValues: { amount: '', notes: '' } })
  const { control } = form
  const formatCurrency = useCurrencyFormatter()
  const createPayment = useCreateExpensePayment()

  // Never below 0. On an overpaid expense the check below then refuses every amount.
  const remaining = Math.max(0, remainingOf(expense))
  // Text that gives no number counts as 0, which the first check refuses. Going through cents here
  // means that the checked amount is also the one sent.
  const amount = toCents(parseAmount(useWatch({ control, name: 'amount' })) ?? 0) / 100

  function findProblem() {
    if (amount <= 0) return 'Payment amount must be greater than 0'
    // Paying the exact rest is allowed: with 50 remaining, 50 passes and 50.01 does not.
    return amount > remaining ? 'Payment exceeds the remaining amount' : null
  }

  return (
    <FormSheet
      form={form}
      title="Record payment"
      saveLabel="Record payment"
      cannotSave={findProblem()}
      onSave={({ notes }) =>
        createPayment.mutateAsync({
          id,
          expense_id: expense.id,
          amount,
          paid_before: expense.paid_amount,
          payment_method: 'manual',
          notes: notes.trim() || undefined,
        })
      }
      onClose={onClose}
    >
      <Column gap={0}>
        <Label tone="muted">Remaining</Label>
        <Label kind="display" figure>
          {formatCurrency(remaining)}
        </Label>
      </Column>
      <AmountField control={control} name="amount" label="Payment amount" required isMoney />
      <FormField control={control} name="notes" label="Notes (optional)" multiline />
      <Card gap="sm">
        <Row between>
          <Label tone="muted">Total</Label>
          <Label figure>{formatCurrency(expense.amount)}</Label>
        </Row>
        <Row between>
          <Label tone="muted">Already paid</Label>
          <Label tone="success" figure>
            {formatCurrency(expense.paid_amount)}
          </Label>
        </Row>
        <Divider />
        <Row between>
          <Label kind="strong">Remaining</Label>
          <Label kind="strong" figure>
            {formatCurrency(remaining)}
          </Label>
        </Row>
      </Card>
    </FormSheet>
  )
}
