import { startOfToday } from 'date-fns/startOfToday'
import { useState } from 'react'
import { SafeAreaView } from 'react-native-safe-area-context'

import { Button } from '@/components/ui/Button'
import { DateInput } from '@/components/ui/form/DateField'
import { TextField } from '@/components/ui/form/TextField'
import { IconButton } from '@/components/ui/IconButton'
import { Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { Page } from '@/components/ui/screen/Screen'
import { Footer } from '@/components/ui/screen/SideDrawer'
import { useIsOnline } from '@/hooks/useIsOnline'
import {
  creditStandingOf,
  generateUniqueReference,
  type RecordedPayment,
} from '@/services/domain/payments/payment-record'
import { storeCreditSalePayment } from '@/services/domain/payments/record-sale'
import { showAlert } from '@/services/platform/device/alert'
import type { CartCustomer, PaymentContext } from '@/types/cart'
import { findMoneyDoubt, parseAmount } from '@/utils/amount'
import { messageOf } from '@/utils/errors'

import { CreditSummary } from './credit/CreditSummary'
import { CustomerField } from './credit/CustomerField'
import { paymentTrace } from './payment-flow'
import { PaymentSheet, type PaymentSheetProps } from './PaymentSheet'
import { saleOf } from './sale-of'
import { usePaymentSheet } from './usePaymentSheet'
import { useRecordAtOnce } from './useRecordAtOnce'
import { useSaleAlert } from './useSaleAlert'

const RECORD_LABELS = {
  unpaid: 'Record Credit Sale',
  partial: 'Record Partial Payment',
  paid: 'Record Full Payment',
}

interface CreditSaleModalProps extends PaymentContext, PaymentSheetProps {
  amount: number
  /** Called with the payment, instead of opening the payment-success screen. */
  onRecorded?: (payment: RecordedPayment) => void
}

/** The goods leave now; the customer pays later, or a part. */
export function CreditSaleModal(props: CreditSaleModalProps) {
  return (
    <PaymentSheet {...props} title="Credit Sale">
      <CreditSaleForm {...props} />
    </PaymentSheet>
  )
}

function readInitialPayment(text: string): { amountPaid: number; objection?: string } {
  const amountPaid = text.trim() ? parseAmount(text) : 0
  const objection = amountPaid === null ? 'Enter a number' : findMoneyDoubt(text)
  if (amountPaid === null || objection) return { amountPaid: 0, objection: objection ?? undefined }
  return amountPaid < 0 ? { amountPaid: 0, objection: 'A payment cannot be negative' } : { amountPaid }
}

function CreditSaleForm({ onClose, onRecorded, ...context }: CreditSaleModalProps) {
  const [customer, setCustomer] = useState<CartCustomer | null>(null)
  const sale = saleOf({ ...context, customerId: customer?.id ?? context.customerId })
  const { amount, source, customerId } = sale
  usePaymentSheet({
    name: 'CreditSaleModal',
    onClose,
    opened: ['open_credit_sale_modal', { amount, source }],
    closed: 'close_credit_sale_modal',
  })
  const isOnline = useIsOnline()
  const [paymentText, setPaymentText] = useState('')
  const [dueDate, setDueDate] = useState<Date | null>(null)
  const [today] = useState(startOfToday)
  const [note, setNote] = useState('')
  const { pay, isBusy } = useRecordAtOnce(sale)
  const tell = useSaleAlert(sale.cartItems)
  const { amountPaid, objection } = readInitialPayment(paymentText)
  const { balance: balanceDue, status } = creditStandingOf(amount, amountPaid)

  function handleRecord() {
    paymentTrace('record_credit_sale_clicked', { amount, amountPaid, paymentStatus: status })
    if (!customerId) {
      return showAlert(
        'Customer Required',
        'Please select a customer for this credit sale. This is required to track the outstanding balance.',
      )
    }
    const terms = { customerId, amountPaid, customerNote: note, dueDate: dueDate?.toISOString() ?? null }
    pay({
      record: (details) =>
        storeCreditSalePayment({ ...details, ...terms, reference: generateUniqueReference(), isOnline }),
      onRecorded({ payment, handOver }) {
        if (onRecorded) return onRecorded(payment)
        const credit = { creditSale: true, amountPaid, balanceDue }
        handOver({ paymentType: 'Credit Sale', paymentMethod: 'Credit', pending: '0', ...credit })
      },
      onFailed: (error) =>
        void tell('Error', messageOf(error, 'Failed to record credit sale. Please try again.')),
    })
  }

  return (
    <>
      <Page>
        <CreditSummary {...{ amount, amountPaid, balanceDue, status }} />
        <CustomerField customer={customer} onChange={setCustomer} />
        <TextField
          label="Initial Payment (Optional)"
          placeholder="0.00"
          hint="Leave empty or 0 for fully unpaid credit sale"
          error={objection}
          keyboardType="decimal-pad"
          style={{ textAlign: 'center' }}
          value={paymentText}
          onChangeText={setPaymentText}
        />
        <Row gap="xs" style={{ alignItems: 'flex-end' }}>
          <DateInput
            fill
            label="Due Date (Optional)"
            placeholder="Select due date"
            earliest={today}
            value={dueDate}
            onChange={setDueDate}
          />
          {dueDate && (
            <IconButton bare icon="close-circle" label="Clear due date" onPress={() => setDueDate(null)} />
          )}
        </Row>
        <TextField
          multiline
          label="Note (Optional)"
          placeholder="Add a note about this credit sale..."
          value={note}
          onChangeText={setNote}
        />
        <Notice text="Credit sales are recorded immediately and inventory will be deducted. You can update payments from the transactions screen." />
      </Page>
      <SafeAreaView edges={['bottom']}>
        <Footer>
          <Button
            label={RECORD_LABELS[status]}
            loading={isBusy}
            disabled={objection}
            onPress={handleRecord}
          />
        </Footer>
      </SafeAreaView>
    </>
  )
}
