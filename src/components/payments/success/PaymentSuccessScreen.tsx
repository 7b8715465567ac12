/*
 * Takes over a payment that was just made, has it recorded, and offers the receipt and the way on.
 * The route's params become one recording at the first render, and the step in its progress store
 * decides what can be seen and pressed. An effect shows the recording and, when the screen goes,
 * calls the function that this returned. The cashier leaves by one of two handlers, for a new sale
 * or for the next part of a split.
 */
import { router } from 'expo-router'
import { use, useEffect, useEffectEvent, useState } from 'react'
import { ScrollView, StyleSheet, View } from 'react-native'
import { SafeAreaView } from 'react-native-safe-area-context'
import { useStore } from 'zustand'

import { usePalette } from '@/hooks/theme/usePalette'
import { POSCartContext } from '@/hooks/usePOSCart'
import { useTimeout } from '@/hooks/useTimeout'
import type { CartStore } from '@/services/domain/cart/cart-store'
import { appEvents } from '@/services/platform/events'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import { paymentTrace } from '../payment-flow'
import { type PaymentSuccessParams, readPaymentSuccessParams } from '@/services/app/checkout/payment-success-params'
import { findKeptPayment } from '@/services/app/checkout/kept-payment'
import { NextSaleButton } from './NextSaleButton'
import { PaymentStatus } from './PaymentStatus'
import { ReceiptChoice } from './ReceiptChoice'
import { createRecording, PATIENCE_MS } from '@/services/app/checkout/recording'

/** The time that the sale screen needs to be there again. */
const SALE_SCREEN_MS = 250

function takeOver(params: PaymentSuccessParams, cart: CartStore) {
  const payment = readPaymentSuccessParams(params)
  // Lines in the params win. Without them, those kept under the same clientTxnId serve, and if
  // there are none either, the list is empty.
  const cartItems = params.cartItems ? payment.cartItems : findKeptPayment(params.clientTxnId)?.cartItems
  const handedOver = { ...payment, cartItems: cartItems ?? [] }
  return { handedOver, recording: createRecording(handedOver, cart) }
}

/** Where every sale ends: it is recorded here, and the next one is a tap away. */
export function PaymentSuccessScreen({ params }: { params: PaymentSuccessParams }) {
  const { background } = usePalette()
  const cart = use(POSCartContext)!
  // The initializer runs for the first render only, so the change that setParams makes to the
  // params later does not create a second recording of the same sale.
  const [{ handedOver, recording }] = useState(() => takeOver(params, cart))
  const { step, sale } = useStore(recording.progress)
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
    const leave = recording.show()
    // The recording holds the lines by now, so the route can drop them. A later mount without them
    // turns to findKeptPayment.
    router.setParams({ cartItems: undefined })
    return leave
  })
  useEffect(() => {
    const leave = open()
    return () => {
      leave()
      paymentTrace('payment_success_close')
    }
  }, [])

  const handleNewSale = () => {
    paymentTrace('new_sale_clicked')
    // Unless the recording reports the cart as paid, its lines stay for the sale screen.
    if (recording.isCartPaid) cart.getState().clearCart()
    router.replace('/(auth)/(tabs)')
  }
  const handleContinueSplit = () => {
    paymentTrace('continue_split_clicked')
    // Asked at the press: when no part is left, the sale ends like an undivided one.
    if (!useSplitPaymentStore.getState().hasNextPart()) return handleNewSale()
    router.replace('/(auth)/(tabs)')
    // Nothing clears this timer when the screen goes, so it still fires after the replace.
    setTimeout(() => appEvents.emit('OPEN_PAYMENT_METHODS_FOR_SPLIT'), SALE_SCREEN_MS)
  }

  const isPaid = step === 'recorded' || step === 'part paid'
  // Once 'recording' has lasted for PATIENCE_MS, New Sale appears without the receipt choice, so a
  // slow record does not hold up the queue. A step that is neither paid nor 'recording' gets no
  // button, however long it lasts.
  const mayGoOn = isPaid || (isSlow && step === 'recording')
  return (
    <SafeAreaView style={[styles.screen, { backgroundColor: background }]}>
      <ScrollView contentContainerStyle={styles.content}>
        <View style={styles.status}>
          <PaymentStatus step={step} payment={handedOver} />
        </View>
        <View style={styles.choices}>
          {isPaid && <ReceiptChoice handedOver={handedOver} sale={sale} />}
          {mayGoOn &&
            (step === 'part paid' ? (
              <NextSaleButton label="Continue" onPress={handleContinueSplit} />
            ) : (
              <NextSaleButton label="New Sale" onPress={handleNewSale} />
            ))}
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
