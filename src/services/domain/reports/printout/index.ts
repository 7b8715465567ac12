import { type PrintText, ThermalPrinterService } from '@/services/domain/printing'
import { ESCPOSCommands } from '@/services/domain/printing/escpos-commands'
import type { CustomerSalesRow, ReportFigures, ReportTab } from '@/types/report'
import { roundToCents } from '@/utils/money'
import { formatCount } from '@/utils/number-format'

import { captionsOf } from '../captions'
import { sumOf } from '../values'
import { type Lines, linesOf, type Money, moneyIn } from './lines'

const CUT = '\x1dV\x01'
const TRAILER = `\n${ESCPOSCommands.feed(4).repeat(2)}${CUT}`

/** A block without entries is left out. */
const block = (heading: string, lines: string[], ...end: string[]): string[] =>
  lines.length > 0 ? [heading, ...lines, ...end] : []

/** The first rows, and one more with the sum of the others: so a block adds up to all that was sold or spent. */
function firstOf(
  rows: readonly CustomerSalesRow[],
  most: number,
  total = sumOf(rows, (row) => row.amount),
): CustomerSalesRow[] {
  const named = rows.slice(0, most)
  const amount = roundToCents(total - sumOf(named, (row) => row.amount))
  return amount > 0 ? [...named, { name: 'All others', amount }] : named
}

const expenseLines = (
  { expenseSummary: summary, expensesByCategory }: ReportFigures,
  money: Money,
  { pair, separator }: Lines,
) => [
  'SUMMARY',
  pair('Total expenses', money(summary.totalExpenses)),
  pair('Paid expenses', money(summary.paidExpenses)),
  pair('Outstanding', money(summary.outstandingExpenses)),
  pair('Expense count', summary.expenseCount),
  separator,
  ...block(
    'BY CATEGORY',
    firstOf(
      expensesByCategory.map(({ categoryName: name, amount }) => ({ name, amount })),
      10,
    ).map(({ name, amount }) => pair(name, money(amount))),
  ),
]

const salesLines = (
  { summary, coverageNote, ...lists }: ReportFigures,
  money: Money,
  { pair, separator, wrap }: Lines,
) => {
  const soldFor = sumOf(lists.allSoldItems, ({ totalSales }) => totalSales)
  const received = Object.entries(lists.netSalesByProvider).map(([name, amount]) => ({ name, amount }))
  return [
    ...(coverageNote ? [...wrap(coverageNote), separator] : []),
    'SUMMARY',
    pair('Gross sales', money(summary.grossSales)),
    pair('Net sales', money(summary.netSales)),
    pair('Discounts', money(summary.discounts)),
    pair('Taxes', money(summary.taxes)),
    pair('Transactions', summary.salesCount),
    pair('Average sale', money(summary.averageSale)),
    separator,
    ...block(
      'PAYMENT METHODS',
      firstOf(received, 8).map(({ name, amount }) => pair(name, money(amount))),
      separator,
    ),
    ...block(
      'CATEGORIES',
      firstOf(lists.topCategories, 8, soldFor).map(({ name, amount }) => pair(name, money(amount))),
      separator,
    ),
    ...block(
      'DEPARTMENT SALES',
      lists.departmentSales.map(({ name, quantity, totalSales }) =>
        pair(`${name} x${formatCount(quantity)}`, money(totalSales)),
      ),
      separator,
    ),
    ...block(
      'TEAM MEMBER SALES',
      lists.teamMemberSales.map(({ name, salesCount, totalSales }) =>
        pair(`${name} (${salesCount})`, money(totalSales)),
      ),
    ),
  ]
}

/** Plain text, which ends with its own feed and cut. */
export function buildReportPrintout(
  figures: ReportFigures,
  tab: ReportTab,
  currencyCode: string,
  now: Date,
  charactersPerLine?: number,
): string {
  const layout = linesOf(charactersPerLine)
  const { center, pair, separator } = layout
  const { title, period, salesFocus, generated } = captionsOf(figures.filter, tab, now)
  const bodyOf = tab === 'expenses' ? expenseLines : salesLines
  const lines = [
    center(title.toUpperCase()),
    center(period),
    separator,
    ...(figures.locationName ? [pair('Location', figures.locationName)] : []),
    pair('Sales Filter', salesFocus),
    pair('Generated', generated),
    separator,
    ...bodyOf(figures, moneyIn(currencyCode), layout),
  ]
  return lines.join('\n') + TRAILER
}

/** On the printer for receipts or, when that fails for any reason, on the first saved one. */
export async function sendReportPrintout(text: PrintText): Promise<void> {
  await ThermalPrinterService.printRawTextByFunction('receipt', text).catch(() =>
    ThermalPrinterService.printRawText(text),
  )
}
