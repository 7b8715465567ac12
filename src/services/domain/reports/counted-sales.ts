import type {
  ReportCatalog,
  ReportFilter,
  ReportLine,
  ReportPayment,
  ReportSale,
  SalesTotals,
} from '@/types/report'
import { forEachInSlices } from '@/utils/in-slices'
import { roundToCents } from '@/utils/money'
import { toNumeric } from '@/utils/numbers'

import { findItemOf, netShareOf } from './line-breakdowns'
import { beforeDiscount, givenAwayShareOf, isSuccessfulPayment, sumOf } from './values'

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
  const column = filter.salesScopeType === 'category' ? 'category_id' : 'department_id'
  return (
    (findItemOf(line, catalog.items, catalog.variations)?.[column] ?? line[column]) === filter.salesScopeId
  )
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
function addSale(totals: SalesTotals, sale: ReportSale, lines: ReportLine[], isFocused: boolean): void {
  const total =
    lines.length > 0 ? calculateSalesFromPaymentItems(lines) : toNumeric(beforeDiscount(sale).amount)
  const lineDiscounts = sumOf(lines, (line) => line.discount_amount)
  // The lines in focus bear the whole cart discount, but never more than they came to.
  const cartDiscount = Math.min(toNumeric(sale.discount_amount), isFocused ? total : Infinity)
  const givenAway = givenAwayShareOf(sale)
  const takenOff = cartDiscount + roundToCents((total - cartDiscount) * givenAway)
  const taxes = sumOf(lines, (line) => line.tax_amount)
  totals.grossSales += total + lineDiscounts
  totals.netSales += total - takenOff
  totals.discounts += lineDiscounts + takenOff
  totals.taxes += taxes - roundToCents(taxes * givenAway)
  totals.salesCount += 1
  totals.complimentary += roundToCents(toNumeric(sale.amount) * givenAway)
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

/** The one pass over all sales and their lines. It leaves the screen alive. */
export async function countSales(sales: readonly ReportSale[], filter: ReportFilter, catalog: ReportCatalog) {
  const isFocused = narrowsLines(filter)
  const totals = { ...noSales }
  const countedPayments: ReportPayment[] = []
  const grossPayments: ReportPayment[] = []
  const folded = new Map<string, ReportLine>()
  let itemGross = 0
  await forEachInSlices(sales, (sale) => {
    if (!isCounted(sale, filter)) return
    const lines = sale.lines.filter((line) => itemMatchesSalesScope(line, filter, catalog))
    if (isFocused && lines.length === 0) return
    const gross = beforeDiscount(sale)
    countedPayments.push(sale)
    grossPayments.push(gross)
    itemGross += calculateSalesFromPaymentItems(lines)
    addSale(totals, sale, lines, isFocused)
    // The stored amount includes tax that came on top, and that bears none of the cart discount.
    const goods = { ...gross, amount: calculateSalesFromPaymentItems(sale.lines) }
    for (const line of lines) fold(folded, line, goods)
  })
  return {
    totals,
    itemGross,
    countedPayments,
    /** The same, as the breakdowns take them. */
    grossPayments,
    /** One for each variation, already net: the breakdowns then cost as much as the menu, not as the year. */
    netLines: [...folded.values()],
  }
}
