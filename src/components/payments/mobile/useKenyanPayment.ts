import { router } from 'expo-router'

import { useIsOnline } from '@/hooks/useIsOnline'
import type { PaymentSuccessParams } from '@/services/app/checkout/payment-success-params'
import { payByKenyanPhone } from '@/services/app/checkout/phone-requests/kenyan-phone'
import type { Till, WaitingSheet } from '@/services/app/checkout/phone-requests/paid-request'
import type { GatewayResult } from '@/services/domain/payments/kenya/gateway-service'
import { isKenyanNumber, toKenyanNumber } from '@/services/domain/payments/kenya/phone'
import { kenyanProviderName } from '@/services/domain/payments/kenya/record-payment'
import { showAlert } from '@/services/platform/device/alert'
import { parseJsonRecord } from '@/utils/json'
import { maskPhone } from '@/utils/mask-phone'

import { openPaymentSuccess } from '../hand-over'
import { paymentTrace } from '../payment-flow'
import type { Sale } from '../sale-of'
import { usePayOnce } from '../usePayOnce'
import { useWaitingSheet } from '../useWaitingSheet'

export interface KenyanPaymentProps extends Sale {
  provider: string
  customerName: string
  /** Called with the parameters, instead of opening the payment-success screen. */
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

/** For the "Initiate Payment" button, which is busy until the payment has failed. A closed sheet does not stop it. */
export function useKenyanPayment({ provider, onSuccess, ...context }: KenyanPaymentProps) {
  const isOnline = useIsOnline()
  const { isBusy, payOnce, allowAgain } = usePayOnce()

  const { ask, askedAt } = useWaitingSheet((_payment, params) => {
    const data = parseJsonRecord(params.providerMetadata)?.response as GatewayResult['data']
    if (onSuccess) onSuccess({ success: true, data }, params)
    else openPaymentSuccess(router, params)
  })

  async function pay(phone: string, asksAgain = false) {
    const method = kenyanProviderName(provider)
    const sale = { ...context, phone, paymentType: method, paymentMethod: method }
    const sendRequest = (till: Till, sheet: WaitingSheet) => payByKenyanPhone(sale, provider, till, sheet)
    if (!(await ask(sale, sendRequest, asksAgain))) allowAgain()
  }

  function initiate(phone: string) {
    paymentTrace('initiate_mobile_money_payment', { provider, phoneNumber: maskPhone(phone) })
    const objection = findObjection(phone, isOnline)
    if (objection) showAlert(...objection)
    else payOnce(() => pay(toKenyanNumber(phone)))
  }

  const askAgain = (phone: string) => void pay(toKenyanNumber(phone), true)
  return { initiate, isBusy, askedAt, askAgain }
}
