import Ionicons from '@expo/vector-icons/Ionicons'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import Animated from 'react-native-reanimated'

import { springIn } from '@/components/ui/motion'
import { ThemedText } from '@/components/ui/ThemedText'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'

import type { Progress, RecordedSale } from '@/services/app/checkout/progress'
import type { HandedOverPayment } from '@/services/app/checkout/record-payment'

const GREEN = '#34C759'
const ORANGE = '#FF9500'

interface PaymentStatusProps {
  step: Progress['step']
  payment: HandedOverPayment
  /** Set when the sale had been paid already. */
  secondPayment?: RecordedSale
}

/** How far the payment is, to be read in passing. */
export function PaymentStatus({ step, payment, secondPayment }: PaymentStatusProps) {
  const formatMoney = useCurrencyFormatter()
  const { amount, paymentType, paymentMethod, change, pending } = payment
  if (step === 'recording') {
    const isAwaited = pending === 'snippe_mobile' || pending === 'snippe_session'
    return (
      <View role="status" aria-live="polite" style={styles.block}>
        <ActivityIndicator size={56} color={BRAND_ACCENT} />
        <ThemedText style={styles.title}>
          {isAwaited ? 'Awaiting payment confirmation' : 'Recording payment'}
        </ThemedText>
        <ThemedText style={styles.detail}>{`Out of ${formatMoney(amount)}`}</ThemedText>
      </View>
    )
  }
  const isFailed = step === 'failed' || secondPayment !== undefined
  return (
    <View role="status" aria-live="polite" style={styles.block}>
      <Animated.View style={springIn}>
        <Ionicons
          name={isFailed ? 'alert-circle' : 'checkmark-circle'}
          size={56}
          color={isFailed ? ORANGE : GREEN}
        />
      </Animated.View>
      <ThemedText style={styles.title}>
        {secondPayment ? 'Paid Twice' : isFailed ? 'Payment Not Completed' : 'Payment Successful'}
      </ThemedText>
      <ThemedText style={styles.detail}>{`${paymentType} of ${formatMoney(amount)}`}</ThemedText>
      {secondPayment && (
        <ThemedText style={styles.method}>
          {`The customer had paid already. Give ${formatMoney(secondPayment.amount)} back.`}
        </ThemedText>
      )}
      {paymentMethod ? <ThemedText style={styles.method}>{`via ${paymentMethod}`}</ThemedText> : null}
      {change > 0 && <ThemedText style={styles.change}>{`Change: ${formatMoney(change)}`}</ThemedText>}
    </View>
  )
}

const styles = StyleSheet.create({
  block: { alignItems: 'center', gap: 8 },
  title: { marginTop: 8, fontSize: 26, lineHeight: 32, fontFamily: Fonts.bold, textAlign: 'center' },
  detail: { fontSize: 20, lineHeight: 26, textAlign: 'center', fontVariant: ['tabular-nums'] },
  method: { fontSize: 16, lineHeight: 22, opacity: 0.65, textAlign: 'center' },
  change: {
    marginTop: 8,
    fontSize: 24,
    lineHeight: 30,
    fontFamily: Fonts.bold,
    fontVariant: ['tabular-nums'],
  },
})
