import FontAwesome from '@expo/vector-icons/FontAwesome'
import Nfc from 'lucide-react-native/icons/nfc'
import { useState } from 'react'
import { ScrollView, StyleSheet } from 'react-native'

import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Screen } from '@/components/ui/screen/Screen'
import { SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { useIsInFront } from '@/hooks/useIsInFront'
import { usePOS } from '@/hooks/usePOS'
import { useTimeout } from '@/hooks/useTimeout'
import { handleBack } from '@/services/domain/app-functions'
import { generateUniqueReference } from '@/services/domain/payments/payment-record'
import { storeCardPaymentInfo } from '@/services/domain/payments/record-sale'
import { messageOf } from '@/utils/errors'

import { AmountDue } from '@/components/payments/AmountDue'
import { paymentRoute, type PaymentRouteProps } from '@/components/payments/paymentRoute'
import { refuseSale, useRecordAtOnce } from '@/components/payments/useRecordAtOnce'
import { useSaleAlert } from '@/components/payments/useSaleAlert'

const RECORD_AFTER_MS = 3000

/** Records a contactless card payment. No reader takes part: a tap on the picture stands for the card's. */
export const TapPay = paymentRoute(Tap)

function Tap({ sale }: PaymentRouteProps) {
  const { primary, mutedText } = usePalette()
  const keypad = usePOS()
  const amount = sale.amount > 0 ? sale.amount : keypad.amount
  const charged = { ...sale, amount }
  const { pay, isBusy } = useRecordAtOnce(charged)
  const tell = useSaleAlert(sale.cartItems)
  const [step, setStep] = useState<'idle' | 'tapped' | 'paid'>('idle')
  const handleCardTap = () => step === 'idle' && !isBusy && !refuseSale(charged) && setStep('tapped')

  function record() {
    setStep('idle')
    pay({
      record: (details) =>
        storeCardPaymentInfo({ ...details, reference: generateUniqueReference(), cardType: 'GENERIC' }),
      onRecorded({ payment }) {
        setStep('paid')
        const message = `Transaction completed with reference: ${payment.reference}`
        void tell('Card Payment Successful', message, handleBack)
      },
      onFailed: (error) => void tell('Payment Error', messageOf(error, 'Failed to process payment')),
    })
  }
  // A screen that is left stays mounted while it slides away.
  const isInFront = useIsInFront()
  useTimeout(record, step === 'tapped' && isInFront ? RECORD_AFTER_MS : null)

  const isProcessing = step === 'tapped' || (isBusy && step !== 'paid')
  return (
    <Screen title="Card Payment" onBack={handleBack}>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.page}>
        <Column style={styles.middle}>
          <PressableOpacity accessibilityLabel="Tap card" onPress={handleCardTap}>
            <Nfc aria-hidden size={200} color={primary} />
          </PressableOpacity>
          <Label kind="heading" role="status">
            {isProcessing ? 'Processing payment...' : 'Tap behind device'}
          </Label>
        </Column>
        <Column gap="sm" style={styles.middle}>
          <IconButton icon="close" label="Close" onPress={handleBack} />
          <Label tone="muted">Total</Label>
          <AmountDue amount={amount} />
          <Row>
            <FontAwesome
              role="img"
              aria-label="Mastercard"
              name="cc-mastercard"
              size={32}
              color={mutedText}
            />
            <FontAwesome role="img" aria-label="Visa" name="cc-visa" size={32} color={mutedText} />
          </Row>
        </Column>
      </ScrollView>
    </Screen>
  )
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, justifyContent: 'space-around', gap: SPACE.lg, padding: SPACE.lg },
  middle: { alignItems: 'center' },
})
