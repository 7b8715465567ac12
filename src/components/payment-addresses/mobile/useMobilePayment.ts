import { use, useState } from 'react'

import { POSCartContext } from '@/hooks/usePOSCart'
import { createTanzanianPayment } from '@/services/app/checkout/tanzanian-payment'
import { getMobilePaymentProvider } from '@/services/domain/payments/tanzanian-gateway'
import type { ReceiptEntry } from '@/services/domain/receipt-service/receipt-email'
import { showAlert } from '@/services/platform/device/alert'
import type { PaymentContext } from '@/types/cart'
import { reasonOf } from '@/utils/errors'

import { refusePartlyPaid } from '@/components/payments/useRecordAtOnce'
import { useSaleAlert } from '@/components/payments/useSaleAlert'

export const NUMBER_LENGTH = 10
const LEAST_AMOUNT = 1000

/** "Pay Now", for the sale that the screen was opened with. */
export function useMobilePayment({
  amount,
  cartItems,
  customerId,
  discount,
  discountId,
}: PaymentContext & { amount: number }) {
  const cart = use(POSCartContext)!
  const tell = useSaleAlert(cartItems)
  const [isProcessing, setProcessing] = useState(false)
  const [entry, setEntry] = useState<ReceiptEntry | null>(null)
  const [pay] = useState(() => {
    const { currentTicketId, currentTicketCreatedBy: teamMemberId } = cart.getState()
    const attribution = currentTicketId && teamMemberId ? { teamMemberId } : null
    return createTanzanianPayment({
      amount,
      cartItems,
      customerId,
      discountAmount: discount,
      discountId,
      attribution,
      ticketId: currentTicketId,
    })
  })

  async function handleMobilePayment(phoneNumber: string) {
    const provider = getMobilePaymentProvider(phoneNumber)
    if (phoneNumber.length < NUMBER_LENGTH)
      return showAlert('Invalid mobile number', 'Please enter a valid mobile number')
    if (amount < LEAST_AMOUNT) return showAlert('Invalid amount', 'Amount must be at least TZS 1,000')
    if (!provider) return showAlert('Unknown provider', 'Mobile number prefix not recognized')
    if (refusePartlyPaid()) return
    setProcessing(true)
    const { items } = cart.getState()
    try {
      const sent = await pay({ phoneNumber, provider })
      // Whichever way the cashier leaves, the sale must not be charged again. The next cart is left alone.
      if (cart.getState().items === items) cart.getState().clearCart()
      setEntry(sent)
      void tell('Payment Request Sent', `Your payment is being processed.\n\nReference: ${sent.reference}`)
    } catch (error) {
      void tell('Payment Error', reasonOf(error, 'Failed to process payment'))
    }
    setProcessing(false)
  }

  return { handleMobilePayment, isProcessing, entry }
}
