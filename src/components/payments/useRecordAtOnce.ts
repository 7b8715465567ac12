import { router } from 'expo-router'
import { use, useState } from 'react'

import { POSCartContext } from '@/hooks/usePOSCart'
import {
  type MoneyInHand,
  PaidAlready,
  recordAtOnce,
  type Recorder,
} from '@/services/app/checkout/record-at-once'
import { showToast } from '@/services/domain/app-functions'
import { nameSale, titleFor } from '@/services/domain/cart/whose-payment'
import { generateClientTxnId } from '@/services/domain/payments/payment-record'
import { showAlert } from '@/services/platform/device/alert'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import { type HandOver, openPaymentSuccess } from './hand-over'
import type { Sale } from './sale-of'
import { usePayOnce } from './usePayOnce'

export type Recorded = Awaited<ReturnType<typeof recordAtOnce>> & {
  /** Opens the success screen, with what this way of paying adds to the sale. */
  handOver: (fields: HandOver) => void
}

/** True, with an alert, if a part of the sale is paid already: charging the whole would take that money twice. */
export function refusePartlyPaid(): boolean {
  const isPartlyPaid = useSplitPaymentStore.getState().paidAmount() > 0
  if (isPartlyPaid)
    showAlert('Payment Error', 'A part of this sale is paid already. Finish the split payment first.')
  return isPartlyPaid
}

export const tellCartEmpty = (): void => showAlert('Error', 'Cart is empty. Cannot process payment.')

/** True, with an alert, if this sale cannot be recorded as a whole. */
export function refuseSale({ source, cartItems, amount }: Sale): boolean {
  const isNothing = source === 'library' && cartItems.length === 0 && amount <= 0
  if (isNothing) tellCartEmpty()
  return isNothing || refusePartlyPaid()
}

interface Attempt {
  record: Recorder
  /** Set when the cashier has the money in hand. */
  byHand?: Omit<MoneyInHand, 'clientTxnId'>
  onRecorded: (recorded: Recorded) => void
  onFailed: (error: unknown) => void
}

/** For a screen that records its sale itself: one sale, however often it is pressed. It stays busy unless it fails. */
export function useRecordAtOnce(sale: Sale) {
  const cart = use(POSCartContext)!
  const [clientTxnId] = useState(generateClientTxnId)
  const { isBusy, payOnce, allowAgain } = usePayOnce()

  async function attempt({ record, byHand, onRecorded, onFailed }: Attempt) {
    const sold = cart.getState().items
    const titleOf = async (title: string) => titleFor(await nameSale(sale.cartItems), title)
    const recorded = await recordAtOnce(
      sale,
      cart,
      (details) => record({ ...details, clientTxnId }),
      byHand && { ...byHand, clientTxnId },
    ).catch(async (error: unknown) => {
      allowAgain()
      if (error instanceof PaidAlready) showAlert(await titleOf('Paid Twice'), error.message)
      else onFailed(error)
    })
    if (!recorded) return
    const { payment, ticket } = recorded
    const handOver = (fields: HandOver) => {
      const { items } = cart.getState()
      // The next customer may be served by now.
      if (items.length > 0 && items !== sold)
        return void titleOf('Payment Successful').then((title) => showToast(title))
      const { id: paymentId, reference } = payment
      openPaymentSuccess(router, { ...sale, ...ticket, paymentId, reference, ...fields })
    }
    onRecorded({ payment, ticket, handOver })
  }

  function pay(steps: Attempt): void {
    if (!refuseSale(sale)) payOnce(() => attempt(steps))
  }
  return { pay, isBusy }
}
