import type {
  ItemsById,
  NamesById,
  RankedSalesRow,
  ReportLine,
  ReportPayment,
  SoldItemRow,
  VariationsById,
} from '@/types/report'
import { toNumeric } from '@/utils/numbers'

import { largestFirst, mapGroups, sumOf } from './values'

// All of these take payments as `beforeDiscount` gives them. Without payments, a line's net share is its total.

type Lines = readonly ReportLine[]
type Payments = readonly ReportPayment[]
type NetLine = ReportLine & { netAmount: number }

/** The cart discount is spread over the lines that have no discount of their own. */
export function netShareOf(line: ReportLine, payment?: ReportPayment): number {
  const total = toNumeric(line.total_price)
  if (!payment || toNumeric(line.discount_amount) > 0) return total
  const [gross, discount] = [toNumeric(payment.amount), toNumeric(payment.discount_amount)]
  return discount > 0 && gross > 0 ? total - (total * discount) / gross : total
}

export function calculateNetSalesForPaymentItems(lines: Lines, payments: Payments = []): NetLine[] {
  const byId = new Map(payments.map((payment) => [String(payment.id), payment]))
  return lines.map((line) => ({ ...line, netAmount: netShareOf(line, byId.get(String(line.payment_id))) }))
}

const itemIdOf = (line: ReportLine, variations: VariationsById) =>
  variations.get(line.variation_id ?? '')?.item_id ?? line.item_id

export const findItemOf = (line: ReportLine, items: ItemsById, variations: VariationsById) =>
  items.get(itemIdOf(line, variations) ?? '')

/** "Burger - Large"; the usual variation is not named. Of a deleted one, only the name may tell that it was. */
function nameOf(line: ReportLine, items: ItemsById, variations: VariationsById): string {
  const item = findItemOf(line, items, variations)
  const itemName = item?.name || line.item?.name || line.item_name || line.name || 'Unknown Item'
  const variation = variations.get(line.variation_id ?? '')
  const name = variation?.name || line.variation_name
  const isUsual = variation ? variation.is_default : name === 'Regular'
  return !name || isUsual ? itemName : `${itemName} - ${name}`
}

/** One row for each key, named after its first line. */
const soldRows = (
  lines: Lines,
  payments: Payments | undefined,
  keyOf: (line: ReportLine) => string,
  nameFor: (first: ReportLine, key: string) => string,
): SoldItemRow[] =>
  mapGroups(calculateNetSalesForPaymentItems(lines, payments), keyOf, (id, group) => ({
    id,
    name: nameFor(group[0]!, id),
    quantity: sumOf(group, (line) => line.quantity),
    totalSales: sumOf(group, (line) => line.netAmount),
  }))

const topFive = (rows: SoldItemRow[]): RankedSalesRow[] =>
  largestFirst(rows, (row) => row.totalSales)
    .slice(0, 5)
    .map(({ name, totalSales, quantity }) => ({ name, amount: totalSales, count: quantity }))

export function calculateTopItems(
  lines: Lines,
  items: ItemsById,
  variations: VariationsById,
  payments?: Payments,
): RankedSalesRow[] {
  const keyOf = (line: ReportLine) => line.variation_id || `item-${line.item_id || line.id}`
  return topFive(soldRows(lines, payments, keyOf, (line) => nameOf(line, items, variations)))
}

/** By name: two categories of one name share a row. */
export function calculateTopCategories(
  lines: Lines,
  items: ItemsById,
  variations: VariationsById,
  categoryNames: NamesById,
  payments?: Payments,
): RankedSalesRow[] {
  function categoryOf(line: ReportLine): string {
    const id = findItemOf(line, items, variations)?.category_id
    return (id ? categoryNames.get(id) : line.category_name) || 'Uncategorized'
  }
  return topFive(soldRows(lines, payments, categoryOf, categoryOf))
}

export function calculateAllSoldItems(
  lines: Lines,
  items: ItemsById,
  variations: VariationsById,
  payments?: Payments,
): SoldItemRow[] {
  const keyOf = (line: ReportLine) => line.variation_id || `unknown-${line.id}`
  const rows = soldRows(lines, payments, keyOf, (line) => nameOf(line, items, variations))
  return largestFirst(rows, (row) => row.quantity)
}

/** By id: a department that is gone keeps a row of its own. */
export function calculateDepartmentSales(
  lines: Lines,
  items: ItemsById,
  variations: VariationsById,
  departmentNames: NamesById,
  payments?: Payments,
): SoldItemRow[] {
  const rows = soldRows(
    lines,
    payments,
    (line) => findItemOf(line, items, variations)?.department_id || line.department_id || 'unassigned',
    (line, id) => departmentNames.get(id) || line.department_name || 'Unassigned',
  )
  return largestFirst(rows, (row) => row.totalSales)
}
