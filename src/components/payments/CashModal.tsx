import { router } from 'expo-router'

import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { useAuth } from '@/hooks/useAuth'
import { usePOSCart } from '@/hooks/usePOSCart'
import { showAlert } from '@/services/platform/device/alert'
import type { PaymentContext } from '@/types/cart'
import { messageOf } from '@/utils/errors'

import { AmountDue } from './AmountDue'
import { navigateToCashPaymentSuccess } from './hand-over'
import { PaymentSheet, type PaymentSheetProps } from './PaymentSheet'
import { saleOf } from './sale-of'
import { usePaymentSheet } from './usePaymentSheet'
import { usePayOnce } from './usePayOnce'

type CashModalProps = PaymentContext & PaymentSheetProps

/** The exact amount in cash, at one press. */
export function CashModal(props: CashModalProps) {
  return (
    <PaymentSheet {...props} title="Cash Payment">
      <CashTender {...props} />
    </PaymentSheet>
  )
}

function CashTender({ onClose, ...context }: CashModalProps) {
  const sale = saleOf(context)
  const { amount, source } = sale
  usePaymentSheet({
    name: 'CashModal',
    onClose,
    opened: ['open_cash_modal', { amount, source }],
    closed: 'close_cash_modal',
  })
  const { user } = useAuth()
  const hideTicket = usePOSCart((cart) => cart.hideCurrentTicketFromOpenList)
  const { isBusy, payOnce, allowAgain } = usePayOnce()

  async function handleTender() {
    try {
      await hideTicket()
      navigateToCashPaymentSuccess({ router, ...sale })
    } catch (error) {
      showAlert('Payment Error', messageOf(error, 'Failed to process cash payment'))
      allowAgain()
    }
  }

  const objection = user ? amount <= 0 && 'Nothing is due.' : 'Sign in to take payments.'
  return (
    <Page>
      <Column gap="xs">
        <Label tone="muted" center>
          Amount due
        </Label>
        <AmountDue amount={amount} size="amountFontSizeLarge" />
      </Column>
      <Button label="Tender Cash" disabled={isBusy || objection} onPress={() => payOnce(handleTender)} />
    </Page>
  )
}
