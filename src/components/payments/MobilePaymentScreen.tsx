import { router } from 'expo-router'
import { useState } from 'react'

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

import { useCartPayment } from './mobile/useCartPayment'
import { NUMBER_LENGTH, useMobilePayment } from './mobile/useMobilePayment'

/** Takes a Tanzanian mobile-money payment by a push to the payer's phone. */
export function MobilePaymentScreen() {
  const formatMoney = useCurrencyFormatter()
  const keypad = usePOS()
  const clearCart = usePOSCart((cart) => cart.clearCart)
  const payment = useCartPayment()
  const [amount] = useState(payment.amount > 0 ? payment.amount : keypad.amount)
  const [number, setNumber] = useState('')
  const { handleMobilePayment, isProcessing, entry } = useMobilePayment({ ...payment, amount })

  const finish = () => {
    clearCart()
    keypad.setAmount(0)
    setNumber('')
    router.replace(SALE_SCREEN)
  }

  if (entry) {
    return (
      <Screen title="Mobile Payment" onBack={handleBack}>
        <Page>
          <Button label="New Sale" onPress={finish} />
        </Page>
      </Screen>
    )
  }
  return (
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
  )
}
