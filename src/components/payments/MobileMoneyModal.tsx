import Ionicons from '@expo/vector-icons/Ionicons'
import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { TextField } from '@/components/ui/form/TextField'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { useCustomer } from '@/hooks/queries/useCustomers'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useIsOnline } from '@/hooks/useIsOnline'
import { usePOSCart } from '@/hooks/usePOSCart'
import { handleBack } from '@/services/domain/app-functions'
import { kenyanProviderName } from '@/services/domain/payments/kenya/record-payment'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { PaymentContext } from '@/types/cart'

import { type KenyanPaymentProps, useKenyanPayment } from './mobile/useKenyanPayment'
import { paymentRoute, type PaymentRouteProps } from './routes/paymentRoute'
import { usePaymentSheet } from './usePaymentSheet'

interface MobileMoneyModalProps extends PaymentContext, Pick<KenyanPaymentProps, 'onSuccess'> {
  /** "airtel" or "mpesa". */
  provider?: string
  visible?: boolean
  /** Without the sheet's frame. */
  contentOnly?: boolean
  onClose?: () => void
  onBack?: () => void
}

/** Asks a Kenyan customer's phone for the payment. */
export function MobileMoneyModal({ visible = true, contentOnly, onBack, ...props }: MobileMoneyModalProps) {
  const formatMoney = useCurrencyFormatter()
  const { amount = 0, provider = 'airtel', onClose = handleBack } = props
  if (contentOnly) return visible && <MobileMoneyForm {...props} />
  return (
    <CenteredModalSheet
      visible={visible}
      title={`${formatMoney(amount)} - ${kenyanProviderName(provider)}`}
      onClose={onClose}
      showBackButton={Boolean(onBack)}
      onBackPress={onBack}
      size="compact"
      fitsContent
    >
      <MobileMoneyForm {...props} />
    </CenteredModalSheet>
  )
}

/** The sheet as a route. */
export const MobileMoneyScreen = paymentRoute(MobileMoneyRoute)

function MobileMoneyRoute({ sale }: PaymentRouteProps) {
  const { provider } = useLocalSearchParams<{ provider?: string }>()
  const amount = useSplitPaymentStore((split) => (split.isActive ? split.currentAmount() : sale.amount))
  return <MobileMoneyModal {...sale} amount={amount} provider={provider} />
}

function MobileMoneyForm({ provider = 'airtel', onClose, ...sale }: MobileMoneyModalProps) {
  const { amount = 0, cartItems = [], customerId } = sale
  usePaymentSheet({
    name: 'MobileMoneyModal',
    onClose,
    opened: ['open_mobile_money_modal', { provider }],
    closed: 'close_mobile_money_modal',
  })
  const inCart = usePOSCart(({ selectedCustomer }) =>
    selectedCustomer?.id === customerId ? selectedCustomer : null,
  )
  const { data: loaded } = useCustomer(inCart ? null : customerId, useIsOnline())
  const customer = inCart ?? loaded
  const customerName = `${customer?.first_name ?? ''} ${customer?.last_name ?? ''}`.trim()
  const [typed, setTyped] = useState<string>()
  const phone = typed ?? customer?.phone_number ?? ''
  const { initiate, isBusy } = useKenyanPayment({ ...sale, amount, cartItems, provider, customerName })
  const color = provider === 'airtel' ? '#FF0000' : '#00A859'

  return (
    <Page>
      <Column gap="xs">
        <View style={[styles.badge, { backgroundColor: `${color}1f` }]}>
          <Ionicons aria-hidden name="phone-portrait-outline" size={32} color={color} />
        </View>
        <Label kind="title" center>
          {kenyanProviderName(provider)}
        </Label>
        <Label tone="muted" center>
          Enter phone number to prompt payment
        </Label>
      </Column>
      <TextField
        label="Phone Number"
        prefix="+254"
        placeholder="712345678"
        keyboardType="phone-pad"
        maxLength={15}
        editable={!isBusy}
        value={phone}
        onChangeText={setTyped}
      />
      {customer && (
        <Row gap="sm">
          <Icon name="person-outline" tone="muted" />
          <Label fill>{customerName}</Label>
        </Row>
      )}
      <Button label="Initiate Payment" bgColor={color} loading={isBusy} onPress={() => initiate(phone)} />
    </Page>
  )
}

const styles = StyleSheet.create({
  badge: {
    width: 64,
    height: 64,
    borderRadius: 32,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
  },
})
