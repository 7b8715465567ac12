import { toCents } from '@/utils/money'

/** 2 to 10 parts; the last one takes what does not divide. */
export function equalParts(total: number, wantedCount = 2): number[] {
  const count = Math.max(2, Math.min(10, Math.floor(wantedCount || 2)))
  const cents = toCents(total)
  const each = Math.floor(cents / count)
  const last = cents - each * (count - 1)
  return Array.from({ length: count }, (_, index) => (index < count - 1 ? each : last) / 100)
}

/**
 * A part is paid with less than was planned: the last part takes the rest. The last part itself is paid with less: a
 * further part is added, unless only the fractions are left that phones cannot pay.
 */
export function withPaidPart(parts: readonly number[], index: number, paid: number): number[] {
  const rest = toCents(parts[index] ?? 0) - toCents(paid)
  const later = parts.slice(index + 1)
  const last = later.pop() ?? 0
  const isDue = index < parts.length - 1 || rest >= 100 * parts.length
  return [...parts.slice(0, index), paid, ...later, ...(isDue ? [(toCents(last) + rest) / 100] : [])]
}

/** A first payment and the rest; the total alone when that leaves nothing to split. */
export function partsByAmount(total: number, firstAmount: number): number[] {
  const cents = toCents(total)
  const first = Math.min(Math.max(toCents(firstAmount), 0), cents) || cents
  return first < cents ? [first / 100, (cents - first) / 100] : [first / 100]
}
