import { toCents } from '@/utils/money'

/** 2 to 10 parts; the last one takes what does not divide. */
export function equalParts(total: number, wantedCount = 2): number[] {
  const count = Math.max(2, Math.min(10, Math.floor(wantedCount || 2)))
  const cents = toCents(total)
  const each = Math.floor(cents / count)
  const last = cents - each * (count - 1)
  return Array.from({ length: count }, (_, index) => (index < count - 1 ? each : last) / 100)
}

/** A part may be paid with less than was planned, such as whole shillings. The last one takes the rest. */
export function withPaidPart(parts: readonly number[], index: number, paid: number): number[] {
  const rest = toCents(parts[index] ?? 0) - toCents(paid)
  const last = parts.length - 1
  return parts.map((part, place) =>
    place === index ? paid : place === last ? (toCents(part) + rest) / 100 : part,
  )
}

/** A first payment and the rest; the total alone when that leaves nothing to split. */
export function partsByAmount(total: number, firstAmount: number): number[] {
  const cents = toCents(total)
  const first = Math.min(Math.max(toCents(firstAmount), 0), cents) || cents
  return first < cents ? [first / 100, (cents - first) / 100] : [first / 100]
}
