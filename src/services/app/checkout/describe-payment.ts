import { getCustomerById } from '@/services/domain/customer-service'
import { bookedLinesOf } from '@/services/domain/payments/booked-lines'
import type { HtmlReceiptData } from '@/services/domain/receipt-service/receipt-data'
import { describeSale } from '@/services/domain/receipt-service/sold-receipt'
import { findOnDevice } from '@/services/domain/receipt-service/stored-receipt'
import { backendNow } from '@/services/platform/backend-clock'
import { mayBeOnline } from '@/services/platform/online'
import { useAppStore } from '@/store/useAppStore'
import { withTimeLimit } from '@/utils/time'

import type { RecordedSale } from './progress'
import type { HandedOverPayment } from './record-payment'
import { resolvePaymentServerName } from './seller-name'

type Paid = Pick<
  HandedOverPayment,
  | 'amount'
  | 'paymentType'
  | 'paymentMethod'
  | 'cartItems'
  | 'discount'
  | 'discountId'
  | 'change'
  | 'customerId'
  | 'customerName'
  | 'customerPhone'
>

/** For the customer's name. Without an answer, the receipt comes without it. */
const PATIENCE_MS = 2000

/** A customer who came with a ticket may be on the backend alone. */
async function findCustomer({ customerId, customerName, customerPhone }: Paid) {
  if (customerName) return { first_name: customerName, phone_number: customerPhone }
  if (!customerId || !(await mayBeOnline())) return null
  return withTimeLimit(getCustomerById(customerId), PATIENCE_MS, () => null).catch(() => null)
}

/** The receipt of a sale that was just recorded. While parts of it are due, it lists what is paid so far. */
export async function describePayment(paid: Paid, sale?: RecordedSale): Promise<HtmlReceiptData> {
  const { cartItems } = paid
  const savedRow = sale?.payment ? await findOnDevice('reference', sale.payment.reference) : null
  const amount = sale?.amount ?? paid.amount
  const discountAmount = Number(savedRow?.discount_amount ?? paid.discount)
  // The cart still has the names that a stored line takes from the catalog.
  const items = cartItems.length > 0 ? bookedLinesOf(cartItems, { amount, discountAmount }) : savedRow?.items
  const payment = {
    created_at: backendNow().toISOString(),
    discount_id: paid.discountId,
    ...savedRow,
    id: sale?.payment?.id ?? '',
    reference: sale?.reference ?? '',
    amount,
    payment_method: sale?.paymentMethod ?? paid.paymentMethod,
    api_source: paid.paymentType,
    change_given: paid.change,
    discount_amount: discountAmount,
    customer: savedRow?.customer ?? (await findCustomer(paid)),
    items: sale ? items : [],
  }
  const preferred_name = await resolvePaymentServerName(sale?.payment ?? null)
  const receipt = await describeSale(payment, useAppStore.getState().userProfile, { preferred_name })
  return sale?.standing ? { ...receipt, paidParts: sale.standing } : receipt
}
