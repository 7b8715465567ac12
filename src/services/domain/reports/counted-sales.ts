import type {
  ReportCatalog,
  ReportFilter,
  ReportLine,
  ReportPayment,
  ReportSale,
  ReportVariation,
  SalesTotals,
} from '@/types/report'
import { forEachInSlices } from '@/utils/in-slices'
import { roundToCents } from '@/utils/money'
import { toNumeric } from '@/utils/numbers'

import { findItemOf, netShareOf } from './line-breakdowns'
import { beforeDiscount, freeShareOf, isSuccessfulPayment, sumOf } from './values'

export const calculateSalesFromPaymentItems = (lines: readonly ReportLine[]): number =>
  sumOf(lines, (line) => line.total_price)

const narrowsLines = ({ salesScopeType, salesScopeId }: ReportFilter): boolean =>
  !!salesScopeId && (salesScopeType === 'category' || salesScopeType === 'department')

export function itemMatchesSalesScope(
  line: ReportLine,
  filter: ReportFilter,
  catalog: ReportCatalog,
): boolean {
  if (!narrowsLines(filter)) return true
  const idOf = (column: 'category_id' | 'department_id') =>
    findItemOf(line, catalog.items, catalog.variations)?.[column] ?? line[column]
  return filter.salesScopeType === 'category'
    ? isWithin(idOf('category_id'), filter.salesScopeId!, catalog)
    : idOf('department_id') === filter.salesScopeId
}

/** A category contains its subcategories: most drinks are in one below "Drinks". */
function isWithin(
  id: string | null | undefined,
  wanted: string,
  { categoryParents }: ReportCatalog,
): boolean {
  // Two people may have moved two categories into each other.
  const seen = new Set<string>()
  for (let next = id; next && !seen.has(next); next = categoryParents.get(next)) {
    if (next === wanted) return true
    seen.add(next)
  }
  return false
}

/** The sale reduced to these of its lines, with their share of its discount and payments. */
function withLines(sale: ReportSale, lines: ReportLine[]): ReportSale {
  if (lines.length === sale.lines.length) return sale
  const share = toNumeric(calculateSalesFromPaymentItems(lines) / calculateSalesFromPaymentItems(sale.lines))
  const shareOf = (amount: unknown) => toNumeric(amount) * share
  return {
    ...sale,
    lines,
    amount: shareOf(sale.amount),
    discount_amount: shareOf(sale.discount_amount),
    parts: sale.parts.map((part) => ({ ...part, amount: shareOf(part.amount) })),
  }
}

function isCounted(
  sale: ReportSale,
  { startDate, endDate, salesScopeType, salesScopeId }: ReportFilter,
): boolean {
  if (salesScopeType === 'teamMember' && salesScopeId && sale.team_member_id !== salesScopeId) return false
  const time = Date.parse(sale.created_at)
  return time >= startDate.getTime() && time <= endDate.getTime() && isSuccessfulPayment(sale)
}

/** By the same rule as the backend's `get_unified_sales_report`. */
function addSale(totals: SalesTotals, sale: ReportSale): void {
  const { lines } = sale
  const total =
    lines.length > 0 ? calculateSalesFromPaymentItems(lines) : toNumeric(beforeDiscount(sale).amount)
  const lineDiscounts = sumOf(lines, (line) => line.discount_amount)
  const cartDiscount = toNumeric(sale.discount_amount)
  const freeShare = freeShareOf(sale)
  const takenOff = cartDiscount + roundToCents((total - cartDiscount) * freeShare)
  const taxes = sumOf(lines, (line) => line.tax_amount)
  totals.grossSales += total + lineDiscounts
  totals.netSales += total - takenOff
  totals.discounts += lineDiscounts + takenOff
  totals.taxes += taxes - roundToCents(taxes * freeShare)
  totals.salesCount += 1
  totals.complimentary += roundToCents(toNumeric(sale.amount) * freeShare)
}

export const noSales: SalesTotals = {
  grossSales: 0,
  netSales: 0,
  salesCount: 0,
  discounts: 0,
  complimentary: 0,
  taxes: 0,
  cogs: 0,
}

/** Adds a line, at its net share, to the one of its variation. */
function fold(folded: Map<string, ReportLine>, line: ReportLine, payment: ReportPayment): void {
  const key = line.variation_id || line.id
  const sum = folded.get(key) ?? { ...line, quantity: 0, total_price: 0 }
  sum.quantity += toNumeric(line.quantity)
  sum.total_price += netShareOf(line, payment)
  folded.set(key, sum)
}

/**
 * What a piece has cost when it was sold, or the first cost recorded since. By the same rule as the backend's
 * `cost_at`.
 */
function costAt(time: string, { cost_price, past_costs }: Partial<ReportVariation> = {}): number {
  if (!past_costs?.length) return toNumeric(cost_price)
  const soldAt = Date.parse(time)
  const past = past_costs.find(({ until }) => Date.parse(until) > soldAt)
  return toNumeric(past ? past.cost : cost_price)
}

/** Passes once over all sales and their lines, in slices, so that the screen still reacts. */
export async function countSales(sales: readonly ReportSale[], filter: ReportFilter, catalog: ReportCatalog) {
  const isFocused = narrowsLines(filter)
  const totals = { ...noSales }
  const countedPayments: ReportPayment[] = []
  const grossPayments: ReportPayment[] = []
  const folded = new Map<string, ReportLine>()
  let itemGross = 0
  await forEachInSlices(sales, (stored) => {
    if (!isCounted(stored, filter)) return
    const lines = stored.lines.filter((line) => itemMatchesSalesScope(line, filter, catalog))
    if (isFocused && lines.length === 0) return
    const sale = withLines(stored, lines)
    const gross = beforeDiscount(sale)
    const soldFor = calculateSalesFromPaymentItems(lines)
    countedPayments.push(stored)
    grossPayments.push(gross)
    itemGross += soldFor
    addSale(totals, sale)
    // Not the stored amount: it includes additive tax, which bears none of the cart discount.
    const goods = { ...gross, amount: soldFor }
    for (const line of lines) {
      fold(folded, line, goods)
      const variation = catalog.variations.get(line.variation_id ?? '')
      totals.cogs += toNumeric(line.quantity) * costAt(sale.created_at, variation)
    }
  })
  return {
    totals,
    itemGross,
    countedPayments,
    /** The same payments before their cart discount, as the breakdowns take them. */
    grossPayments,
    /** One for each variation, already net: the breakdowns then need not go through a year's lines. */
    netLines: [...folded.values()],
  }
}
