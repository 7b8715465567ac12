import { router, useLocalSearchParams } from 'expo-router'
import { useEffect, useRef } from 'react'
import { ScrollView, StyleSheet, View } from 'react-native'

import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePaymentModalLayout } from '@/hooks/layout/usePaymentModalLayout'
import { useIsOnline } from '@/hooks/useIsOnline'
import { handleBack } from '@/services/domain/app-functions'
import { normalizePaymentContext } from '@/services/domain/cart/payment-context'
import { useUserProfile } from '@/store/useAppStore'
import { usePaymentPreferencesStore } from '@/store/usePaymentPreferencesStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { PaymentContext } from '@/types/cart'

import { CashRow } from './CashRow'
import { navigateToCashPaymentSuccess, navigateToManualPaymentSuccess } from './hand-over'
import { OfflineBanner } from './OfflineBanner'
import { paymentTrace } from './payment-flow'
import { allowedPayments, paymentRows } from './payment-rows'
import { PaymentMethodRow } from './PaymentMethodRow'
import { usePaymentSheet } from './usePaymentSheet'

/** What is not given is taken from the parameters of the screen that shows the picker. */
interface PaymentMethodsModalProps extends PaymentContext {
  visible?: boolean
  /** Hides the picker; without it, closing navigates back. */
  onClose?: () => void
}

/** How is this sale paid? */
export function PaymentMethodsModal({ visible = true, onClose, ...given }: PaymentMethodsModalProps) {
  const context = normalizePaymentContext({ ...useLocalSearchParams(), ...given })
  const { source, cartItems, customerId, discount, discountId } = context
  const formatMoney = useCurrencyFormatter()
  const { amountFontSizeLarge } = usePaymentModalLayout()

  const isOnline = useIsOnline()
  const countryId = useUserProfile()?.country_id
  const preferences = usePaymentPreferencesStore((state) => state.preferences)
  const policyNow = usePosRuntimePolicyStore()
  const allowed = allowedPayments(policyNow)
  const isSplit = useSplitPaymentStore((split) => split.isActive)
  const isLastPart = useSplitPaymentStore((split) => split.isLastPart())
  const partAmount = useSplitPaymentStore((split) => split.currentAmount())
  const amount = isSplit ? partAmount : context.amount

  usePaymentSheet({
    name: 'PaymentMethodsModal',
    onClose,
    opened: ['open_payment_methods', { amountFromParams: context.amount, source }],
    closed: 'close_payment_methods',
  })

  // The picker stays until the next screen is there: a second tap must not pay a second time.
  const isPaid = useRef(false)
  useEffect(() => {
    if (!visible) isPaid.current = false
  }, [visible])
  const payOnce = (pay: () => void) => {
    if (isPaid.current) return
    isPaid.current = true
    pay()
  }
  const payment = { router, amount, cartItems, source, customerId, discount, discountId }
  const payCash = () => {
    paymentTrace('open_cash', { amount })
    navigateToCashPaymentSuccess(payment)
  }
  const payByHand = (paymentType: string) => {
    paymentTrace('open_finalize', { paymentType })
    navigateToManualPaymentSuccess({ ...payment, paymentType, paymentMethod: paymentType })
  }

  // Rows that open a list are offered once the picker can show it.
  const rows = paymentRows({ countryId, preferences, allowed, isOnline }).filter((row) => !row.opens)
  return (
    <CenteredModalSheet visible={visible} onClose={onClose ?? handleBack} cornerRadius={0} titleAlign="left">
      <ScrollView contentContainerStyle={styles.content}>
        <View style={styles.due}>
          <ThemedText
            numberOfLines={1}
            adjustsFontSizeToFit
            style={[styles.amount, { fontSize: amountFontSizeLarge, lineHeight: amountFontSizeLarge * 1.2 }]}
          >
            {formatMoney(amount)}
          </ThemedText>
          {isSplit && (
            <ThemedText style={styles.part}>{isLastPart ? 'Final part' : 'Payment 1 of multiple'}</ThemedText>
          )}
          <ThemedText style={styles.prompt}>Select Payment Type Below</ThemedText>
        </View>
        {preferences.cash.enabled && <CashRow isEnabled={allowed.cash} onPress={() => payOnce(payCash)} />}
        {!isOnline && (
          <OfflineBanner
            message={
              policyNow.decision.mode === 'offline-restricted'
                ? 'Restricted offline mode: only approved offline payment methods are available.'
                : 'You are offline. Online payment methods are unavailable.'
            }
          />
        )}
        {rows.map((row) => (
          <PaymentMethodRow key={row.title} row={row} onPress={() => payOnce(() => payByHand(row.title))} />
        ))}
      </ScrollView>
    </CenteredModalSheet>
  )
}

const styles = StyleSheet.create({
  content: { paddingBottom: 32 },
  due: { alignItems: 'center', gap: 6, paddingHorizontal: 16, paddingTop: 28, paddingBottom: 24 },
  amount: { fontFamily: Fonts.bold, fontVariant: ['tabular-nums'] },
  part: { fontSize: 15, fontFamily: Fonts.bold },
  prompt: { fontSize: 15, opacity: 0.65 },
})
