import type { ReportPayment } from '@/types/report'
import { toNumeric } from '@/utils/numbers'

export const sumOf = <Row>(rows: readonly Row[], valueOf: (row: Row) => unknown): number =>
  rows.reduce((sum, row) => sum + toNumeric(valueOf(row)), 0)

/** Stable: equal rows keep their order. */
export const largestFirst = <Row>(rows: Iterable<Row>, figureOf: (row: Row) => number): Row[] =>
  [...rows].sort((a, b) => figureOf(b) - figureOf(a))

/** In the order in which their keys first occur. No group is empty. */
export function groupsOf<Row>(rows: readonly Row[], keyOf: (row: Row) => string): Map<string, Row[]> {
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    const key = keyOf(row)
    const group = groups.get(key)
    if (group) group.push(row)
    else groups.set(key, [row])
  }
  return groups
}

/** One row for each group of sales. Keys that are whole numbers come first, as in any record. */
export const mapGroups = <Row, Made>(
  rows: readonly Row[],
  keyOf: (row: Row) => string,
  make: (key: string, group: Row[]) => Made,
): Made[] => Object.entries(Object.fromEntries(groupsOf(rows, keyOf))).map(([key, group]) => make(key, group))

const RECEIVED = new Set(['paid', 'success', 'completed'])

/** Whether the money is in. Older rows have no status. */
export const isSuccessfulPayment = ({ payment_status }: { payment_status?: string | null }): boolean =>
  !payment_status || RECEIVED.has(payment_status.toLowerCase())

export const saysComplimentary = (text?: string | null): boolean =>
  text?.trim().toLowerCase() === 'complimentary'

export const isComplimentary = (payment: ReportPayment): boolean =>
  saysComplimentary(payment.payment_method) || saysComplimentary(payment.api_source)

/** How much of a stored payment was complimentary: 1 is all of it, less when only parts of a split were. */
export function freeShareOf(payment: ReportPayment): number {
  if (isComplimentary(payment)) return 1
  const free = payment.parts?.filter((part) => saysComplimentary(part.payment_method)) ?? []
  return Math.min(1, toNumeric(sumOf(free, (part) => part.amount) / toNumeric(payment.amount)))
}

/**
 * The breakdowns and the chart need an `amount` before the cart discount, but it is stored after it. This converts a
 * stored payment.
 */
export const beforeDiscount = (stored: ReportPayment): ReportPayment => {
  const discount = toNumeric(stored.discount_amount)
  return discount ? { ...stored, amount: toNumeric(stored.amount) + discount } : stored
}

/** Of a payment as `beforeDiscount` gives it. */
export const netOf = (payment: ReportPayment): number =>
  toNumeric(payment.amount) - toNumeric(payment.discount_amount)
