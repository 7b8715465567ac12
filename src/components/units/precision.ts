export const DEFAULT_PRECISION = 3

/** Decimal places, each written as a quantity would end. */
export const PRECISIONS = ['1', '.0', '.00', '.000', '.0000', '.00000'].map((label, value) => ({
  value,
  label,
}))

/** Whole units have none. */
export const precisionSuffix = (precision: number): string =>
  precision === 0 ? '' : (PRECISIONS[precision]?.label ?? '.000')
