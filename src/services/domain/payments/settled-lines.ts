import type { CartLineTax } from '@/types/cart'
import { roundToCents, shareOutCents, toCents } from '@/utils/money'
import { withoutNoise } from '@/utils/numbers'

import type { NormalizedSaleLine, SaleLine } from './payment-lines'

type SoldLine = SaleLine & NormalizedSaleLine & { taxDetails?: readonly CartLineTax[] | null }

const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => total + amount, 0)

/** The taxes of one kind, over all lines. */
function roundTaxes(lines: readonly SoldLine[], isAdditive: boolean): Map<CartLineTax, number> {
  const taxes = lines
    .flatMap(({ taxDetails }) => taxDetails ?? [])
    .filter(({ method }) => (method === 'additive') === isAdditive)
  const amounts = taxes.map(({ amount }) => amount)
  const rounded = shareOutCents(amounts, sum(amounts))
  return new Map(taxes.map((tax, index) => [tax, rounded[index]!]))
}

interface Amounts {
  amount: number
  /** Taken off the whole. */
  discountAmount?: number
}

const totalsOf = (lines: readonly SoldLine[]) => lines.map((line) => line.total_price)

/** A percentage may come to half a cent. Rounded by itself it would go up like the total, and a price with them. */
export function settledDiscountOf(
  lines: readonly SoldLine[],
  { amount, discountAmount = 0 }: Amounts,
): number {
  const discount = roundToCents(discountAmount)
  if (discount === withoutNoise(discountAmount)) return discount
  const additive = sum([...roundTaxes(lines, true).values()])
  const missing = roundToCents(roundToCents(sum(totalsOf(lines))) + additive - roundToCents(amount))
  return Math.abs(toCents(missing - discount)) <= 2 ? missing : discount
}

/**
 * Rounds the lines to whole cents that add up to what was paid. Lines that do not come to that amount at all stay as
 * they are.
 */
export function settleLines<Line extends SoldLine>(lines: readonly Line[], sale: Amounts): Line[] {
  const additive = roundTaxes(lines, true)
  const taxes = new Map([...roundTaxes(lines, false), ...additive])
  const due = roundToCents(sale.amount) + settledDiscountOf(lines, sale) - sum([...additive.values()])
  const totals = totalsOf(lines)
  if (Math.abs(toCents(sum(totals)) - toCents(due)) > 2) return [...lines]
  const settled = shareOutCents(totals, due)
  return lines.map((line, index) => {
    const taxDetails = line.taxDetails?.map((tax) => ({ ...tax, amount: taxes.get(tax)! }))
    return {
      ...line,
      // Both names: whoever stores the line reads the cart's first.
      total_price: settled[index]!,
      totalPrice: settled[index]!,
      ...(taxDetails && { taxDetails, taxAmount: roundToCents(sum(taxDetails.map((tax) => tax.amount))) }),
    }
  })
}
