import { router } from 'expo-router'
import { useState } from 'react'

import { AboveKeyboard } from '@/components/ui/AboveKeyboard'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/form/TextField'
import { Label } from '@/components/ui/Label'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Footer } from '@/components/ui/screen/SideDrawer'
import { SALE_SCREEN } from '@/constants/routes'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePOS } from '@/hooks/usePOS'
import { usePOSCart } from '@/hooks/usePOSCart'
import { handleBack } from '@/services/domain/app-functions'
import { getMobilePaymentProvider } from '@/services/domain/payments/tanzanian-gateway'
import { sendReceiptEmail } from '@/services/domain/receipt-service/receipt-email'

import { NUMBER_LENGTH, useMobilePayment } from './mobile/useMobilePayment'
import { Receipt } from './Receipt'
import { paymentRoute, type PaymentRouteProps } from '@/components/payments/paymentRoute'

/** Takes a Tanzanian mobile-money payment: the payer's phone is asked for it. */
export const MobilePaymentScreen = paymentRoute(MobilePayment)

function MobilePayment({ sale }: PaymentRouteProps) {
  const formatMoney = useCurrencyFormatter()
  const keypad = usePOS()
  const clearCart = usePOSCart((cart) => cart.clearCart)
  const [amount] = useState(sale.amount > 0 ? sale.amount : keypad.amount)
  const [number, setNumber] = useState('')
  const { handleMobilePayment, isProcessing, entry } = useMobilePayment({ ...sale, amount })

  const finish = () => {
    clearCart()
    keypad.setAmount(0)
    setNumber('')
    router.dismissTo(SALE_SCREEN)
  }

  if (entry) {
    return (
      <Screen title="Mobile Payment" onBack={handleBack}>
        <Receipt
          transactions={[entry]}
          totalAmount={amount}
          offlineMode={false}
          onSendEmailReceipt={(to) => sendReceiptEmail(to, [entry], amount)}
          onNewSale={finish}
          onCloseReceipt={finish}
        />
      </Screen>
    )
  }
  return (
    <AboveKeyboard>
      <Screen title="Mobile Payment" onBack={handleBack}>
        <Page>
          <Label kind="display" center figure>
            {formatMoney(amount)}
          </Label>
          <TextField
            label="Mobile Number"
            placeholder="0740000000"
            keyboardType="numeric"
            editable={!isProcessing}
            value={number}
            onChangeText={setNumber}
          />
          {number.length >= 3 && (
            <Label>{`Provider: ${getMobilePaymentProvider(number)?.name ?? 'Unknown'}`}</Label>
          )}
          <Label kind="caption" tone="muted" center>
            Powered by Darivo
          </Label>
        </Page>
        <Footer>
          <Button
            label={isProcessing ? 'Processing...' : 'Pay Now'}
            disabled={isProcessing || (number.length < NUMBER_LENGTH && 'Please enter a valid mobile number')}
            // Not awaited: the button is to say "Processing...", not to spin.
            onPress={() => void handleMobilePayment(number)}
          />
        </Footer>
      </Screen>
    </AboveKeyboard>
  )
}
