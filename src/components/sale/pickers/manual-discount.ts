import { parseAmount } from '@/utils/amount'

/** Totals carry residues such as 434.99999999999994, where the cashier sees and types 435. */
const HALF_A_CENT = 0.005

/** The amount that was typed, `null` when it is none, and 'too-much' above `most`. */
export function readManualDiscount(text: string, most: number): number | 'too-much' | null {
  const amount = parseAmount(text)
  if (amount === null || amount < 0) return null
  return amount > most + HALF_A_CENT ? 'too-much' : Math.min(amount, most)
}
