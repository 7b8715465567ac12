import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { useAuth } from '@/hooks/useAuth'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePOS } from '@/hooks/usePOS'
import { useTimeout } from '@/hooks/useTimeout'
import { handleBack } from '@/services/domain/app-functions'
import {
  difference,
  generateUniqueReference,
  type RecordedPayment,
} from '@/services/domain/payments/payment-record'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { showAlert } from '@/services/platform/device/alert'
import { playSuccessSound } from '@/services/platform/device/sound'
import { messageOf } from '@/utils/errors'

import { AmountDue } from '@/components/payments/AmountDue'
import { CashReceiptOptions } from './cash/CashReceiptOptions'
import { paymentRoute, type PaymentRouteProps } from '@/components/payments/paymentRoute'
import { TenderStatus } from './parts/TenderStatus'
import { usePayingCustomer } from '@/components/payments/usePayingCustomer'
import { type Recorded, tellCartEmpty, useRecordAtOnce } from '@/components/payments/useRecordAtOnce'

/** If this screen is still shown by then, the success screen could not be opened. */
const HAND_OVER_MS = 1400

/** Records a cash sale, and tells the change. */
export const CashPay = paymentRoute(CashTender)

function CashTender({ sale, amountTendered: tendered }: PaymentRouteProps) {
  const amountTendered = tendered ?? sale.amount
  const formatMoney = useCurrencyFormatter()
  const { user } = useAuth()
  const keypad = usePOS()
  const { name: customerName, phone: customerPhone } = usePayingCustomer(sale.customerId)
  const { pay, isBusy } = useRecordAtOnce(sale)
  const [payment, setPayment] = useState<RecordedPayment | null>(null)
  const [isStillHere, setStillHere] = useState(false)
  useTimeout(() => setStillHere(true), payment ? HAND_OVER_MS : null)

  const over = difference(amountTendered, sale.amount)
  const change = Math.max(0, over)
  const paid = { paymentType: 'Cash Payment', paymentMethod: 'Cash', change, customerName, customerPhone }

  function onRecorded({ payment, handOver }: Recorded) {
    setPayment(payment)
    playSuccessSound()
    keypad.setAmount(0)
    try {
      handOver(paid)
    } catch (error) {
      console.warn('[CashPay] The success screen could not be opened:', error)
    }
  }

  function handlePayment() {
    if (sale.source === 'library' && sale.cartItems.length === 0) return tellCartEmpty()
    if (!user) return showAlert('Authentication Error', 'User not found. Cannot process payment.')
    pay({
      byHand: { paymentType: 'Cash Payment', paymentMethod: 'Cash' },
      record: (details) =>
        storeCashPaymentInfo({ ...details, reference: generateUniqueReference(), amountTendered }),
      onRecorded,
      onFailed: (error) => showAlert('Payment Error', messageOf(error, 'Failed to store payment record')),
    })
  }

  if (payment && isStillHere) return <CashReceiptOptions sale={{ ...sale, ...paid, payment }} />
  if (isBusy) return <TenderStatus tendered={amountTendered} change={change} isRecorded={Boolean(payment)} />
  return (
    <Screen title="Cash Payment" onClose={handleBack}>
      <Page>
        <AmountDue amount={sale.amount} size="amountFontSizeLarge" />
        {over !== 0 && <Label tone="muted" center>{`Out of ${formatMoney(amountTendered)}`}</Label>}
        {change > 0 && <Label kind="title" center>{`Change: ${formatMoney(change)}`}</Label>}
        <Button
          label="Tender"
          disabled={over < 0 && 'The cash tendered is less than the amount due.'}
          onPress={handlePayment}
        />
      </Page>
    </Screen>
  )
}
