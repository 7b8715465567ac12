import { difference } from '@/services/domain/payments/payment-record'
import { sumOf } from '@/services/domain/reports/values'
import type { TransactionRecord } from '@/types/transaction'

export function sumsOf({ items, amount, discount_amount }: TransactionRecord) {
  const subtotal = sumOf(items, (line) => line.total_price)
  // What is missing from the lines is less than the discount where tax came on top.
  const discount = Math.max(difference(subtotal, amount), Math.min(discount_amount ?? 0, subtotal))
  return { subtotal, tax: sumOf(items, (line) => line.tax_amount), discount }
}
