import { router } from 'expo-router'
import { use, useEffect, useEffectEvent, useRef, useState } from 'react'
import { ScrollView, StyleSheet, View } from 'react-native'
import { SafeAreaView } from 'react-native-safe-area-context'
import { useStore } from 'zustand'

import { LoyaltyQualificationScreen } from '@/components/customers/LoyaltyQualificationScreen'
import { addScan, refuseScan, useScans } from '@/components/ui/scans'
import { useLoyaltyQualification } from '@/hooks/queries/useLoyalty'
import { usePalette } from '@/hooks/theme/usePalette'
import { useBackAction } from '@/hooks/useBackAction'
import { useIsInFront } from '@/hooks/useIsInFront'
import { POSCartContext } from '@/hooks/usePOSCart'
import { useTimeout } from '@/hooks/useTimeout'
import { findHandOver, type StoredHandOver } from '@/services/app/checkout/stored-hand-over'
import { createRecording } from '@/services/app/checkout/recording'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import { BackToSale } from './BackToSale'
import { paymentTrace } from './payment-flow'
import { NextSaleButton } from './success/NextSaleButton'
import { PaymentStatus } from './success/PaymentStatus'
import { ReceiptChoice } from './success/ReceiptChoice'

/** How long a cashier waits for a payment to be recorded. */
const PATIENCE_MS = 1400

/** Where every sale ends: it is recorded here, and the next one is a tap away. */
export function PaymentSuccessScreen({ handOverId }: { handOverId?: string }) {
  const [handOver] = useState(() => findHandOver(handOverId))
  return handOver ? <PaymentSuccess handOver={handOver} /> : <BackToSale />
}

function PaymentSuccess({ handOver }: { handOver: StoredHandOver }) {
  const { background } = usePalette()
  const cart = use(POSCartContext)!
  const [recording] = useState(() => createRecording(handOver, { cart, router, alert: showAlert }))
  const { handedOver } = recording
  const { step, sale } = useStore(recording.progress)
  // While a sale is only on this device, its number is that of another sale on the backend.
  const paymentId = sale?.payment && !sale.payment.isLocal ? sale.payment.id : undefined
  const mayEarn = Boolean(handedOver.customerId) && handedOver.pending !== 'split'
  const loyalty = useLoyaltyQualification(mayEarn ? paymentId : undefined)
  const [isLoyaltySkipped, setLoyaltySkipped] = useState(false)
  const showsLoyalty = Boolean(loyalty.data?.qualified) && !isLoyaltySkipped
  const [isSlow, setSlow] = useState(false)
  useTimeout(() => setSlow(true), PATIENCE_MS)

  const open = useEffectEvent(() => {
    const { amount, paymentType, paymentMethod, cartItems, pending } = handedOver
    paymentTrace('payment_success_open', {
      amount,
      paymentType,
      paymentMethod,
      hasCartItems: cartItems.length,
      isSplitFlow: useSplitPaymentStore.getState().isActive,
      isPending: pending === 'record',
    })
    return recording.show()
  })
  useEffect(() => {
    const hide = open()
    return () => {
      hide()
      paymentTrace('payment_success_close')
    }
  }, [])

  const handleNewSale = () => {
    paymentTrace('new_sale_clicked')
    recording.endSale()
    recording.leave()
  }
  const handleContinueSplit = () => {
    paymentTrace('continue_split_clicked')
    if (!useSplitPaymentStore.getState().hasNextPart()) return handleNewSale()
    // First: on the sale screen, a quick tap would add an item.
    appEvents.emit('OPEN_PAYMENT_METHODS_FOR_SPLIT')
    recording.leave()
  }

  const secondPayment = sale?.payment?.isSecond ? sale : undefined
  const isPaid = step === 'recorded' || step === 'part paid'
  const mayGoOn = isPaid || (isSlow && step === 'recording')
  const hasLeft = useRef(false)
  const goOn = () => {
    if (!mayGoOn || hasLeft.current) return
    hasLeft.current = true
    if (step === 'part paid') handleContinueSplit()
    else handleNewSale()
  }
  const handleSkipLoyaltyQualification = () => setLoyaltySkipped(true)
  const isInFront = useIsInFront()
  useScans((code) => {
    if (!mayGoOn || step === 'part paid') return refuseScan('Not added: the last sale is not finished.')
    addScan(code)
    goOn()
  }, isInFront)
  useBackAction(showsLoyalty ? handleSkipLoyaltyQualification : goOn, isInFront)

  if (showsLoyalty) {
    return (
      <LoyaltyQualificationScreen
        onSkip={handleSkipLoyaltyQualification}
        paymentIdOverride={paymentId}
        amountOverride={handedOver.amount}
      />
    )
  }

  return (
    <SafeAreaView style={[styles.screen, { backgroundColor: background }]}>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
        <View style={styles.status}>
          <PaymentStatus step={step} payment={handedOver} secondPayment={secondPayment} />
        </View>
        <View style={styles.choices}>
          {isPaid && !secondPayment && <ReceiptChoice recording={recording} paymentId={paymentId} />}
          {mayGoOn && (
            <NextSaleButton label={step === 'part paid' ? 'Continue' : 'New Sale'} onPress={goOn} />
          )}
        </View>
      </ScrollView>
    </SafeAreaView>
  )
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  content: { flexGrow: 1, width: '100%', maxWidth: 520, alignSelf: 'center', padding: 20 },
  status: { flexGrow: 1, justifyContent: 'center', paddingVertical: 20 },
  // Keeps its place while nothing can be chosen yet: what is read above must not jump.
  choices: { minHeight: 250, justifyContent: 'flex-end', gap: 20 },
})
