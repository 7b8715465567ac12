/** What is missing, unreadable or infinite counts 0. */
export function toNumeric(value: unknown): number {
  const number = Number(value)
  return Number.isFinite(number) ? number : 0
}

/** Sums and products of fractions leave residues, which would be shown and stored: 0.1 + 0.2 must be 0.3. */
export const withoutNoise = (value: number): number => Number(value.toFixed(6))
