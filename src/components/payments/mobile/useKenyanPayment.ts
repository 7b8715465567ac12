import { router } from 'expo-router'
import { use, useState } from 'react'

import { useIsOnline } from '@/hooks/useIsOnline'
import { POSCartContext } from '@/hooks/usePOSCart'
import {
  dueOf,
  followKenyanSale,
  forgetKenyanPush,
  type KenyanPush,
  type KenyanSale,
  metadataOf,
  providerReferenceOf,
  recordKenyanSale,
  requestKenyanPayment,
  waitForKenyanPart,
} from '@/services/app/checkout/kenyan-payment'
import { type PaymentSuccessParams, sanitizeParams } from '@/services/app/checkout/payment-success-params'
import type { GatewayResult } from '@/services/domain/payments/kenya/gateway-service'
import { isKenyanNumber, toKenyanNumber } from '@/services/domain/payments/kenya/phone'
import { kenyanProviderName } from '@/services/domain/payments/kenya/record-payment'
import { currentSaleOrigin } from '@/services/domain/payments/make-sale'
import { showAlert } from '@/services/platform/device/alert'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { messageOf } from '@/utils/errors'
import { maskPhone } from '@/utils/mask-phone'

import { openPaymentSuccess } from '../hand-over'
import { paymentTrace } from '../payment-flow'

export interface KenyanPaymentProps extends Omit<KenyanSale, 'phone'> {
  customerName: string
  /** Gets the parameters in place of the payment-success screen. */
  onSuccess?: (answer: GatewayResult, params: PaymentSuccessParams) => void
}

function findObjection(phone: string, isOnline: boolean): [title: string, message: string] | null {
  if (!phone.trim()) return ['Phone Number Required', 'Please enter a phone number.']
  if (!isKenyanNumber(phone))
    return [
      'Invalid Phone Number',
      'Please enter a valid Kenya phone number (e.g., 0712345678 or 254712345678).',
    ]
  if (isOnline) return null
  return [
    'No Internet Connection',
    'Mobile money payments require an internet connection. Please check your connection and try again.',
  ]
}

function tellInitiated({ phone, isPaid }: KenyanPush, onOk?: () => void): void {
  if (isPaid) return onOk?.()
  showAlert(
    'Payment Initiated',
    `Please check your phone (${phone}) and complete the payment. You will receive a prompt to authorize the payment.`,
    [{ text: 'OK', onPress: onOk }],
  )
}

/** "Initiate Payment". It runs to its end when the sheet is closed meanwhile, and stays busy unless it fails. */
export function useKenyanPayment({ customerName, onSuccess, ...given }: KenyanPaymentProps) {
  const cart = use(POSCartContext)!
  const isOnline = useIsOnline()
  const [isBusy, setBusy] = useState(false)

  function handOver(push: KenyanPush, state: { pending: string; paymentId?: number }) {
    const method = kenyanProviderName(push.provider)
    const params: PaymentSuccessParams = sanitizeParams({
      ...{ amount: push.amount, paymentType: method, paymentMethod: method, reference: push.reference },
      ...{ customerId: given.customerId, customerName, customerPhone: push.phone },
      ...{ discount: given.discount, discountId: given.discountId, ...state },
      cartItems: JSON.stringify(given.cartItems),
      providerReference: providerReferenceOf(push),
      providerMetadata: JSON.stringify(metadataOf(push)),
    })
    if (onSuccess) onSuccess({ success: true, data: push.response }, params)
    else openPaymentSuccess(router, params)
    forgetKenyanPush()
  }

  async function payWhole(sale: KenyanSale) {
    const origin = currentSaleOrigin()
    const { items } = cart.getState()
    const push = await requestKenyanPayment(sale)
    const { id: paymentId } = await recordKenyanSale(sale, push, origin)
    void followKenyanSale(push).then((trouble) => trouble && showAlert('Payment Not Completed', trouble))
    tellInitiated(push, () => {
      // The success screen empties the cart, which may be the next customer's by now.
      if (cart.getState().items === items) handOver(push, { pending: 'mobile_money', paymentId })
    })
  }

  async function payPart(sale: KenyanSale) {
    const push = await requestKenyanPayment(sale)
    tellInitiated(push)
    await waitForKenyanPart(push)
    if (dueOf(sale) === push.due) return handOver(push, { pending: 'split' })
    throw new Error(`The customer has paid a part that is no longer due.\n\nReference: ${push.reference}`)
  }

  async function initiate(phone: string) {
    paymentTrace('initiate_mobile_money_payment', { provider: given.provider, phoneNumber: maskPhone(phone) })
    const objection = findObjection(phone, isOnline)
    if (objection) return showAlert(...objection)
    setBusy(true)
    const pay = useSplitPaymentStore.getState().isActive ? payPart : payWhole
    try {
      await pay({ ...given, phone: toKenyanNumber(phone) })
    } catch (error) {
      console.error('[MobileMoneyModal] Payment error:', error)
      showAlert('Payment Error', messageOf(error, 'Failed to initiate payment. Please try again.'))
      setBusy(false)
    }
  }

  return { initiate, isBusy }
}
