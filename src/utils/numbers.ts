/** 0 for a value that is missing, unreadable or infinite. */
export function toNumeric(value: unknown): number {
  const number = Number(value)
  return Number.isFinite(number) ? number : 0
}

/** 0.1 + 0.2 is a little more than 0.3. This removes the excess, so that it is neither shown nor stored. */
export const withoutNoise = (value: number): number => Number(value.toFixed(6))
