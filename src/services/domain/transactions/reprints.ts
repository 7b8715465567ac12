/*
 * Makes a receipt again from a stored payment: on paper, as a full page, or as a brief page. The
 * first two gather the business profile and the cashier, and let describeSale turn them and the
 * payment into the data that is laid out. The brief page builds its own HTML and leaves the
 * cashier out.
 */
import { getProfile } from '@/services/domain/profile-service'
import { receiptDate } from '@/services/domain/receipt-service/html-rows'
import { unpaidStatusOf } from '@/services/domain/receipt-service/receipt-data'
import { generateEnhancedReceiptHTML } from '@/services/domain/receipt-service/receipt-layouts'
import { receiptNumberOf } from '@/services/domain/receipt-service/receipt-number'
import { getCachedBusinessProfile } from '@/services/domain/receipt-service/receipt-profile'
import { describeSale, printReceipt } from '@/services/domain/receipt-service/sold-receipt'
import { requireUserId } from '@/services/domain/shared/backend-reads'
import { mayBeOnline } from '@/services/platform/online'
import type { TransactionRecord } from '@/types/transaction'
import { escapeHtml } from '@/utils/html'

import { resolvePaymentTeamMember } from './payment-team-member'

export const shortReferenceOf = ({ reference }: TransactionRecord): string => receiptNumberOf(reference)

/** Whoever took the payment, also when only its shift names them. */
const cashierOf = async (payment: TransactionRecord) =>
  payment.teamMember ?? resolvePaymentTeamMember(payment, await mayBeOnline())

/** Prints once, on the printer for receipts. Throws when it did not print. */
export async function printStoredReceipt(
  payment: TransactionRecord,
  names: { paymentMethod?: string | null; paymentType?: string | null },
): Promise<void> {
  // Neither read needs the other's result, so they run together. If one rejects, nothing is
  // printed.
  const [profile, cashier] = await Promise.all([getCachedBusinessProfile(), cashierOf(payment)])
  // The names go into a copy, so the caller's payment stays as it is. A name left out still
  // overwrites the stored field with undefined.
  const sale = { ...payment, payment_method: names.paymentMethod, api_source: names.paymentType }
  await printReceipt(await describeSale(sale, profile, cashier))
}

/** The full receipt as a page. It needs no network. */
export async function generateReceiptForPayment(payment: TransactionRecord): Promise<string> {
  const userId = await requireUserId()
  // The profile is read for the signed-in user, so without a user id this stops before anything is
  // read.
  const [profile, cashier] = await Promise.all([getProfile(userId), cashierOf(payment)])
  return generateEnhancedReceiptHTML(await describeSale(payment, profile, cashier))
}

/** A page of nothing but the lines and the total. */
export async function generateBriefReceipt(
  payment: TransactionRecord,
  formatMoney: (amount: number) => string,
): Promise<string> {
  const { business_name } = await getCachedBusinessProfile()
  // Escapes the text but not the element's name, which must therefore be a fixed word. Item names,
  // the reference and the formatted money all pass through here. The results go into the page as
  // they are, since escaping them again would show the tags as text.
  const tag = (name: string, text: string) => `<${name}>${escapeHtml(text)}</${name}>`
  // total_price is that of the whole line, so it is not multiplied by the quantity.
  const lines = payment.items.map(({ itemName, quantity, total_price }) =>
    tag('p', `${itemName || 'Unknown Item'} x ${quantity} - ${formatMoney(total_price)}`),
  )
  // Empty for a paid sale, which then gets no status line. Otherwise the status stands below the
  // total, so that the page does not pass for proof of payment.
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
