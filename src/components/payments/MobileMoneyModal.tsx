import Ionicons from '@expo/vector-icons/Ionicons'
import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'

import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/form/TextField'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { Page } from '@/components/ui/screen/Screen'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { toKenyanNumber } from '@/services/domain/payments/kenya/phone'
import { kenyanProviderName } from '@/services/domain/payments/kenya/record-payment'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { PaymentContext } from '@/types/cart'
import { toWholeUnits } from '@/utils/money'

import { AskAgain } from './AskAgain'
import { type KenyanPaymentProps, useKenyanPayment } from './mobile/useKenyanPayment'
import { PaymentSheet, type PaymentSheetProps } from './PaymentSheet'
import { paymentRoute, type PaymentRouteProps } from './paymentRoute'
import { saleOf } from './sale-of'
import { usePayingCustomer } from './usePayingCustomer'
import { usePaymentSheet } from './usePaymentSheet'

interface MobileMoneyModalProps
  extends PaymentContext, PaymentSheetProps, Pick<KenyanPaymentProps, 'onSuccess'> {
  /** "airtel" or "mpesa". */
  provider?: string
}

/** Asks a Kenyan customer's phone for the payment. */
export function MobileMoneyModal({ provider = 'airtel', ...props }: MobileMoneyModalProps) {
  const formatMoney = useCurrencyFormatter()
  const [typed, setTyped] = useState<string>()
  const title = `${formatMoney(props.amount ?? 0)} - ${kenyanProviderName(provider)}`
  return (
    <PaymentSheet {...props} title={title} size="compact">
      {/* Another network gets a new form, even while the customer could still answer the first. */}
      <MobileMoneyForm key={provider} {...props} provider={provider} typed={typed} setTyped={setTyped} />
    </PaymentSheet>
  )
}

/** The sheet as a route. */
export const MobileMoneyScreen = paymentRoute(MobileMoneyRoute)

function MobileMoneyRoute({ sale }: PaymentRouteProps) {
  const { provider } = useLocalSearchParams<{ provider?: string }>()
  const amount = useSplitPaymentStore((split) => (split.isActive ? split.currentAmount() : sale.amount))
  return <MobileMoneyModal {...sale} amount={amount} provider={provider} />
}

interface MobileMoneyFormProps extends MobileMoneyModalProps {
  provider: string
  /** Undefined until somebody types: the field then shows the customer's own number. */
  typed?: string
  setTyped: (phone: string) => void
}

function MobileMoneyForm({
  provider,
  typed,
  setTyped,
  onClose,
  onSuccess,
  ...context
}: MobileMoneyFormProps) {
  usePaymentSheet({
    name: 'MobileMoneyModal',
    onClose,
    opened: ['open_mobile_money_modal', { provider }],
    closed: 'close_mobile_money_modal',
  })
  const { name: customerName, phone: customerPhone } = usePayingCustomer(context.customerId)
  const phone = typed ?? customerPhone
  const { initiate, isBusy, askedAt, askAgain } = useKenyanPayment({
    ...saleOf(context),
    provider,
    customerName,
    onSuccess,
  })
  const formatMoney = useCurrencyFormatter()
  const { amount = 0 } = context
  const asked = toWholeUnits(amount)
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
          {isBusy ? 'Payment Initiated' : 'Enter phone number to prompt payment'}
        </Label>
        {asked !== amount && (
          <Label tone="muted" center>{`The phone is asked for ${formatMoney(asked)}`}</Label>
        )}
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
      {customerName !== '' && (
        <Row gap="sm">
          <Icon name="person-outline" tone="muted" />
          <Label fill>{customerName}</Label>
        </Row>
      )}
      <Button label="Initiate Payment" bgColor={color} loading={isBusy} onPress={() => initiate(phone)} />
      {isBusy && (
        <Notice
          text={`Please check your phone (${toKenyanNumber(phone)}) and complete the payment. You will receive a prompt to authorize the payment.`}
        />
      )}
      {isBusy && <AskAgain askedAt={askedAt} onAsk={() => askAgain(phone)} />}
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
