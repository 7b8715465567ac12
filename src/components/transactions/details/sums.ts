import { toTaxedLine } from '@/services/domain/receipt-service/receipt-data'
import { includedTaxesOf, receiptSumsOf } from '@/services/domain/receipt-service/receipt-sums'
import type { TransactionRecord } from '@/types/transaction'
import { toNumeric } from '@/utils/numbers'

/** The rows between the lines and the total, named as the receipt names them. */
export function sumsOf({ items, amount, discount_amount }: TransactionRecord) {
  if (items.length === 0) return { subtotal: 0, taxes: [], discount: 0 }
  const lines = items.map(toTaxedLine)
  const { subtotal, discount, addedTaxes } = receiptSumsOf(
    lines,
    toNumeric(amount),
    toNumeric(discount_amount),
  )
  const included = includedTaxesOf(lines).map(({ name, amount }) => ({
    label: `${name} (Inclusive)`,
    amount,
  }))
  const added = addedTaxes.map(({ name, amount }) => ({ label: name, amount }))
  return { subtotal, taxes: [...included, ...added], discount }
}
