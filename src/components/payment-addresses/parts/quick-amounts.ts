/** The sums that a customer is likely to hand over. */
export function quickAmounts(amount: number): number[] {
  const base = Math.max(0, Math.floor(amount))
  return [base, ...[1000, 3000, 7000].map((more) => Math.round((base + more) / 1000) * 1000)]
}
