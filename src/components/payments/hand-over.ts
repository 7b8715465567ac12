import type { Href, ImperativeRouter } from 'expo-router'

import { generateClientTxnId } from '@/services/domain/payments/payment-record'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { paymentTrace } from './payment-flow'
import { sanitizeParams, type PaymentSuccessParams } from '@/services/app/checkout/payment-success-params'

const PAYMENT_SUCCESS = '/(auth)/(modals)/payment-success'

interface CashHandOver {
  router: Pick<ImperativeRouter, 'replace'>
  amount: number
  /** Or their JSON text. */
  cartItems?: CartLine[] | string
  source?: string
  customerId?: string
  discount?: number | null
  discountId?: string
}

interface ManualHandOver extends CashHandOver {
  paymentType: string
  paymentMethod?: string
  customerName?: string
  customerPhone?: string
  /** Gets the parameters in place of the payment-success screen. */
  onRecorded?: (payment: { id: string; reference: string }, params: PaymentSuccessParams) => void
}

const linesAsText = (lines: CartLine[] | string = []): string =>
  typeof lines === 'string' ? lines : JSON.stringify(lines)

/** Of a payment that the payment-success screen is to record. */
function paramsOf(payment: Omit<ManualHandOver, 'router' | 'onRecorded'>): PaymentSuccessParams {
  const { cartItems, source = 'library', discount = 0, ...rest } = payment
  return sanitizeParams({
    ...rest,
    reference: '',
    paymentId: '',
    pending: useSplitPaymentStore.getState().isActive ? 'split' : '1',
    clientTxnId: generateClientTxnId(),
    cartItems: linesAsText(cartItems),
    source,
    discount,
  })
}

// Replaced, not pushed: nobody goes back from a paid sale to its payment sheets.
const openPaymentSuccess = (router: CashHandOver['router'], params: PaymentSuccessParams) =>
  router.replace({ pathname: PAYMENT_SUCCESS, params } as Href)

export function navigateToCashPaymentSuccess({ router, ...payment }: CashHandOver): void {
  const { isActive: isSplitActive } = useSplitPaymentStore.getState()
  paymentTrace('cash_tender_clicked', { amount: payment.amount, isSplitActive })
  openPaymentSuccess(router, paramsOf({ ...payment, paymentType: 'Cash Payment', paymentMethod: 'Cash' }))
}

/** For what the shop tracks by hand: a cheque, a bank's own terminal, a complimentary sale. */
export function navigateToManualPaymentSuccess({ router, onRecorded, ...payment }: ManualHandOver): void {
  const { paymentType, paymentMethod = paymentType, customerName = '', customerPhone = '' } = payment
  paymentTrace('record_payment_clicked', { paymentType })
  const params = paramsOf({ ...payment, paymentMethod, customerName, customerPhone })
  if (onRecorded) onRecorded({ id: '', reference: '' }, params)
  else openPaymentSuccess(router, params)
}
