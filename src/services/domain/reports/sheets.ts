import type { ReportFigures, ReportSheet, ReportTab } from '@/types/report'
import { toNumeric } from '@/utils/numbers'

import { captionsOf } from './captions'

type Row = ReportSheet['rows'][number]

const COUNTS = ['Count', 'Quantity', 'Sales count', 'Expense count']

/** A table without entries is left out. */
const table = (name: string, titles: string[], rows: Row[]): ReportSheet[] =>
  rows.length > 0 ? [{ name, rows: [titles, ...rows], counts: COUNTS }] : []

function infoSheet(
  { filter, locationName, coverageNote }: ReportFigures,
  tab: ReportTab,
  now: Date,
): ReportSheet {
  const { title, period, devices, salesFocus } = captionsOf(filter, tab, now)
  const rows: Row[] = [
    ['Report', title],
    ['Period', period],
    ['Device filter', devices],
    ['Sales filter', salesFocus],
    ['Generated', now],
  ]
  if (locationName) rows.splice(1, 0, ['Location', locationName])
  if (tab === 'sales' && coverageNote) rows.push(['Note', coverageNote])
  return { name: 'Report Info', rows }
}

const expenseSheets = ({ expenseSummary: summary, expensesByCategory }: ReportFigures): ReportSheet[] => [
  ...table(
    'Expense Summary',
    ['Metric', 'Value'],
    [
      ['Total expenses', summary.totalExpenses],
      ['Paid', summary.paidExpenses],
      ['Outstanding', summary.outstandingExpenses],
      ['Overdue', summary.overdueExpenses],
      ['Partially paid', summary.partialPaidExpenses],
      ['Unpaid', summary.unpaidExpenses],
      ['Expense count', summary.expenseCount],
    ],
  ),
  ...table(
    'Expenses by Category',
    ['Category', 'Amount', 'Count'],
    expensesByCategory.map(({ categoryName, amount, count }) => [categoryName, amount, count]),
  ),
]

const salesSheets = ({ summary, ...lists }: ReportFigures): ReportSheet[] => [
  ...table(
    'Sales Summary',
    ['Metric', 'Value'],
    [
      ['Gross sales', summary.grossSales],
      ['Net sales', summary.netSales],
      ['Discounts', summary.discounts],
      ['Taxes', summary.taxes],
      ['COGS', summary.cogs],
      ['Complimentary', summary.complimentary],
      ['Sales count', summary.salesCount],
      ['Average sale', summary.averageSale],
    ],
  ),
  ...table(
    'Sales by Payment Method',
    ['Method', 'Net sales'],
    Object.entries(lists.netSalesByProvider).map(([method, amount]) => [method, toNumeric(amount)]),
  ),
  ...table(
    'Top Items',
    ['Item', 'Amount', 'Count'],
    lists.topItems.map(({ name, amount, count }) => [name, amount, count]),
  ),
  ...table(
    'Top Categories',
    ['Category', 'Amount'],
    lists.topCategories.map(({ name, amount }) => [name, amount]),
  ),
  ...table(
    'Top Customers',
    ['Customer', 'Amount'],
    lists.topCustomers.map(({ name, amount }) => [name, amount]),
  ),
  ...table(
    'Items Sold',
    ['Item', 'Quantity', 'Total sales'],
    lists.allSoldItems.map(({ name, quantity, totalSales }) => [name, quantity, totalSales]),
  ),
  ...table(
    'Team Member Sales',
    ['Team member', 'Sales count', 'Total sales'],
    lists.teamMemberSales.map(({ name, salesCount, totalSales }) => [name, salesCount, totalSales]),
  ),
]

export const buildReportSheets = (figures: ReportFigures, tab: ReportTab, now: Date): ReportSheet[] => [
  infoSheet(figures, tab, now),
  ...(tab === 'expenses' ? expenseSheets(figures) : salesSheets(figures)),
]
