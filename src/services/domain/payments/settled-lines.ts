import type { CartLineTax } from '@/types/cart'
import { roundToCents, shareOutCents, toCents } from '@/utils/money'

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

/**
 * Rounds the lines to whole cents that add up to what was paid. Lines that do not come to that amount at all stay as
 * they are.
 */
export function settleLines<Line extends SoldLine>(
  lines: readonly Line[],
  { amount, discountAmount = 0 }: { amount: number; discountAmount?: number },
): Line[] {
  const additive = roundTaxes(lines, true)
  const taxes = new Map([...roundTaxes(lines, false), ...additive])
  const due = roundToCents(amount) + roundToCents(discountAmount) - sum([...additive.values()])
  const totals = lines.map((line) => line.total_price)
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
