import { parseISO } from 'date-fns/parseISO'

import type { InvoicePayment, ReportFilter, ReportLine } from '@/types/report'
import { toNumeric } from '@/utils/numbers'

import { sumOf } from './values'

type Payments = readonly InvoicePayment[]

/** Invoices know neither member nor category: a focused report has none. */
export function listCountedInvoicePayments(payments: Payments, filter: ReportFilter): InvoicePayment[] {
  if (filter.salesScopeType !== 'all') return []
  return payments.filter((payment) => {
    const time = parseISO(payment.payment_date || payment.created_at || '')
    return time >= filter.startDate && time <= filter.endDate
  })
}

/** A payment brings in as much of its invoice's lines, discount and tax as it pays of the total. */
function shareOf({ amount, invoice }: InvoicePayment, whole: unknown): number {
  const total = toNumeric(invoice?.total_amount)
  return total > 0 ? toNumeric(whole) * (toNumeric(amount) / total) : 0
}

export const summarizeInvoicePayments = (payments: Payments) => ({
  netSales: sumOf(payments, (payment) => payment.amount),
  discounts: sumOf(payments, (payment) => shareOf(payment, payment.invoice?.discount_amount)),
  taxes: sumOf(payments, (payment) => shareOf(payment, payment.invoice?.tax_amount)),
  transactions: payments.length,
})

export const buildInvoicePaymentItems = (payments: Payments): ReportLine[] =>
  payments.flatMap((payment) =>
    payment.invoice_items.map((line) => {
      const name = line.name || 'Invoice Item'
      const total = shareOf(payment, line.total_price)
      return {
        id: `invoice-${payment.id}-${line.id || line.name || 'item'}`,
        payment_id: `invoice-${payment.id}`,
        item_name: name,
        name,
        quantity: shareOf(payment, line.quantity),
        total_price: total,
        netAmount: total,
        category_name: 'Uncategorized',
      }
    }),
  )
