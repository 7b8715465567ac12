import { modifiersTotalOf } from '@/services/domain/cart/cart-line'
import { ThermalPrinterService } from '@/services/domain/printing'
import { getProfile } from '@/services/domain/profile-service'
import { receiptDate } from '@/services/domain/receipt-service/html-rows'
import { addressOf, createReceiptDataFromPayment } from '@/services/domain/receipt-service/receipt-data'
import { generateEnhancedReceiptHTML } from '@/services/domain/receipt-service/receipt-layouts'
import { getCachedBusinessProfile } from '@/services/domain/receipt-service/receipt-profile'
import { isSuccessfulPayment } from '@/services/domain/reports/values'
import { requireUserId } from '@/services/domain/shared/backend-reads'
import { mayBeOnline } from '@/services/platform/online'
import type { TransactionRecord } from '@/types/transaction'
import { escapeHtml } from '@/utils/html'
import { formatTeamMemberName, fullName } from '@/utils/names'

import { parsePaymentItemModifiers } from './line-modifiers'
import { resolvePaymentTeamMember } from './payment-team-member'

export const shortReferenceOf = ({ reference }: TransactionRecord): string =>
  reference.slice(-8).toUpperCase()

/** No reprint may pass for proof of a payment that did not come in. */
const unpaidStatusOf = (payment: TransactionRecord) =>
  isSuccessfulPayment(payment) ? undefined : payment.payment_status?.toUpperCase()

/** Whoever took the payment, also when only its shift names them. */
const cashierOf = async (payment: TransactionRecord) =>
  payment.teamMember ?? resolvePaymentTeamMember(payment, await mayBeOnline())

/** Prints once, on the printer for receipts. Throws when it did not print. */
export async function printStoredReceipt(
  payment: TransactionRecord,
  names: { paymentMethod?: string | null; paymentType?: string | null },
): Promise<void> {
  const profile = await getCachedBusinessProfile()
  const { customer } = payment
  const receipt = ThermalPrinterService.createReceiptDataFromPayment({
    businessName: profile.business_name || 'Your Business',
    businessAddress: addressOf(profile) || 'Business Address',
    ownerName: profile.username || 'Business Owner',
    contactPhone: profile.mobile_number,
    cashierName: formatTeamMemberName(await cashierOf(payment)),
    receiptNumber: payment.reference,
    amount: payment.amount,
    paymentMethod: names.paymentMethod || 'Cash',
    paymentType: names.paymentType || 'Sale',
    changeAmount: payment.change_given,
    cartItems: payment.items.map((line) => {
      const modifiers = parsePaymentItemModifiers(line.modifiers)
      return {
        ...line,
        price: line.price_per_unit,
        totalPrice: line.total_price,
        modifiers,
        modifiersTotal: modifiersTotalOf(modifiers),
      }
    }),
    customerName: customer && fullName(customer.first_name, customer.last_name),
    discountAmount: payment.discount_amount,
  })
  await ThermalPrinterService.printReceiptByFunction({
    ...receipt,
    timestamp: new Date(payment.created_at),
    unpaidStatus: unpaidStatusOf(payment),
  })
}

/** The full receipt as a page. It needs no network. */
export async function generateReceiptForPayment(payment: TransactionRecord): Promise<string> {
  const userId = await requireUserId()
  const [profile, cashier] = await Promise.all([getProfile(userId), cashierOf(payment)])
  const receipt = await createReceiptDataFromPayment(payment, profile ?? {}, cashier)
  return generateEnhancedReceiptHTML({ ...receipt, unpaidStatus: unpaidStatusOf(payment) })
}

/** A page of nothing but the lines and the total. */
export async function generateBriefReceipt(
  payment: TransactionRecord,
  formatMoney: (amount: number) => string,
): Promise<string> {
  const { business_name } = await getCachedBusinessProfile()
  const tag = (name: string, text: string) => `<${name}>${escapeHtml(text)}</${name}>`
  const lines = payment.items.map(({ itemName, quantity, total_price }) =>
    tag('p', `${itemName || 'Unknown Item'} x ${quantity} - ${formatMoney(total_price)}`),
  )
  const unpaidStatus = unpaidStatusOf(payment)
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
${tag('title', `Receipt #${payment.reference}`)}
<style>
  body { margin: 0; padding: 20px; font-family: Arial, sans-serif; overflow-wrap: anywhere }
  header { margin-bottom: 20px; text-align: center }
  main { margin: 20px 0 }
  footer { font-size: 18px; font-weight: bold }
</style>
</head>
<body>
<header>
${tag('h1', business_name || 'Your Business')}
${tag('p', `Receipt #${shortReferenceOf(payment)}`)}
${tag('p', receiptDate(new Date(payment.created_at)))}
</header>
<main>${lines.join('\n')}</main>
${tag('footer', `Total: ${formatMoney(payment.amount)}`)}
${unpaidStatus ? tag('footer', `Status: ${unpaidStatus}`) : ''}
</body>
</html>`
}
