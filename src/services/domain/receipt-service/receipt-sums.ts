import type { CartLine, CartLineTax } from '@/types/cart'
import { toCents } from '@/utils/money'

export interface ReceiptSums {
  subtotal: number
  discount: number
  /** What comes on top. Inclusive taxes are inside the lines. */
  addedTaxes: { name: string; amount: number }[]
}

/** Of the cart, or as it was stored. */
type TaxedLine = Pick<CartLine, 'totalPrice'> & {
  taxDetails?: readonly Pick<CartLineTax, 'name' | 'method' | 'amount'>[]
}

function taxesOf(lines: readonly TaxedLine[], method: CartLineTax['method']): ReceiptSums['addedTaxes'] {
  const sums = new Map<string, number>()
  for (const tax of lines.flatMap((line) => line.taxDetails ?? []))
    if (tax.method === method && tax.amount > 0) sums.set(tax.name, (sums.get(tax.name) ?? 0) + tax.amount)
  return [...sums].map(([name, amount]) => ({ name, amount }))
}

export const includedTaxesOf = (lines: readonly TaxedLine[]) => taxesOf(lines, 'inclusive')

const sumOf = (rows: { amount: number }[]) => rows.reduce((sum, { amount }) => sum + amount, 0)

/** The rows between a receipt's lines and its total. The cart never rounds; these add up to the cent as printed. */
export function receiptSumsOf(lines: readonly TaxedLine[], total: number, cartDiscount = 0): ReceiptSums {
  const exactSubtotal = lines.reduce((sum, { totalPrice = 0 }) => sum + totalPrice, 0)
  const exactTaxes = taxesOf(lines, 'additive')
  const takenOff = exactSubtotal + sumOf(exactTaxes) - total
  // Not every caller passes the discount.
  const exactDiscount = takenOff - cartDiscount >= 0.01 ? takenOff : Math.min(cartDiscount, exactSubtotal)

  const subtotal = toCents(exactSubtotal)
  let discount = toCents(exactDiscount)
  const taxes = exactTaxes.map(({ name, amount }) => ({ name, amount: toCents(amount) }))
  const rest = toCents(total) - (subtotal - discount + sumOf(taxes))
  const lastTax = taxes.at(-1)
  if (lastTax) lastTax.amount += rest
  // Some lines do not name their taxes.
  else if (rest > 1) taxes.push({ name: 'Tax', amount: rest })
  else if (discount > 0) discount -= rest
  return {
    subtotal: subtotal / 100,
    discount: discount / 100,
    addedTaxes: taxes.map(({ name, amount }) => ({ name, amount: amount / 100 })),
  }
}
