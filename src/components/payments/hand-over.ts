import type { ImperativeRouter } from 'expo-router'

import { saveHandOver } from '@/services/app/checkout/stored-hand-over'
import { type PaymentSuccessParams, sanitizeParams } from '@/services/app/checkout/payment-success-params'
import { appEvents } from '@/services/platform/events'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { paymentTrace } from './payment-flow'

type Router = Pick<ImperativeRouter, 'canDismiss' | 'push' | 'replace'>

/** What a payment sheet tells the payment-success screen. */
export type HandOver = {
  [Field in Exclude<keyof PaymentSuccessParams, 'cartItems'>]?: string | number | boolean | null
} & {
  /** The lines, or their JSON text. */
  cartItems?: CartLine[] | string
}

const paramsOf = ({ cartItems = [], ...fields }: HandOver): PaymentSuccessParams =>
  sanitizeParams({
    ...fields,
    cartItems: typeof cartItems === 'string' ? cartItems : JSON.stringify(cartItems),
  })

/** The only way to the payment-success screen. Saves the hand-over on this device first. */
export function openPaymentSuccess(router: Router, handOver: HandOver): void {
  const id = saveHandOver(paramsOf(handOver))
  const route = { pathname: '/(auth)/(modals)/payment-success', params: { id } } as const
  // Payment sheets are replaced, the tabs are not: the sale screen would be built anew for every sale.
  if (router.canDismiss()) router.replace(route)
  else router.push(route)
  appEvents.emit('PAYMENT_HANDED_OVER')
}

interface CashHandOver {
  router: Router
  amount: number
  cartItems?: HandOver['cartItems']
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
  note?: string
  /** Called with the parameters, instead of opening the payment-success screen. */
  onRecorded?: (payment: { id: string; reference: string }, params: PaymentSuccessParams) => void
}

/** A payment that the payment-success screen is to record. */
const stillToRecord = ({ source = 'library', discount = 0, ...payment }: HandOver): HandOver => ({
  ...payment,
  reference: '',
  paymentId: '',
  pending: useSplitPaymentStore.getState().isActive ? 'split' : '1',
  source,
  discount,
})

export function navigateToCashPaymentSuccess({ router, ...payment }: CashHandOver): void {
  const { isActive: isSplitActive } = useSplitPaymentStore.getState()
  paymentTrace('cash_tender_clicked', { amount: payment.amount, isSplitActive })
  openPaymentSuccess(
    router,
    stillToRecord({ ...payment, paymentType: 'Cash Payment', paymentMethod: 'Cash' }),
  )
}

/** For what the shop tracks by hand: a cheque, a bank's own terminal, a complimentary sale. */
export function navigateToManualPaymentSuccess({ router, onRecorded, ...payment }: ManualHandOver): void {
  const { paymentType, paymentMethod = paymentType, customerName = '', customerPhone = '' } = payment
  paymentTrace('record_payment_clicked', { paymentType })
  const handOver = stillToRecord({ ...payment, paymentMethod, customerName, customerPhone })
  if (onRecorded) onRecorded({ id: '', reference: '' }, paramsOf(handOver))
  else openPaymentSuccess(router, handOver)
}
