import { z } from 'zod'

import { backendNow } from '@/services/platform/backend-clock'
import type {
  ExpenseReportSummary,
  ReportAudience,
  ReportFigures,
  ReportFilter,
  ReportRows,
  ReportSale,
  SalesReportSummary,
  SalesTotals,
  UnifiedSalesReport,
} from '@/types/report'
import { yieldToTouches } from '@/utils/in-slices'
import { toNumeric } from '@/utils/numbers'

import { countSales, noSales } from './counted-sales'
import { calculateExpensesByCategory, calculateExpenseSummary } from './expense-summary'
import { calculatePreviousPeriodDates } from './filter'
import {
  buildInvoicePaymentItems,
  listCountedInvoicePayments,
  summarizeInvoicePayments,
} from './invoice-sales'
import {
  calculateAllSoldItems,
  calculateDepartmentSales,
  calculateTopCategories,
  calculateTopItems,
} from './line-breakdowns'
import { createNetChartDataFromPayments, getNetSalesChartPeriod } from './net-sales-series'
import {
  calculateNetSalesByProvider,
  calculateTeamMemberSales,
  calculateTopCustomers,
} from './payment-breakdowns'

/** Shown until the first load has ended. */
export const emptyFigures = (filter: ReportFilter): ReportFigures => ({
  filter,
  summary: { ...noSales, averageSale: 0 },
  countedPayments: [],
  itemGross: 0,
  netSalesByProvider: {},
  topItems: [],
  topCategories: [],
  topCustomers: [],
  allSoldItems: [],
  departmentSales: [],
  teamMemberSales: [],
  netSalesChart: [],
  expenseSummary: calculateExpenseSummary([], filter, {}),
  expensesByCategory: [],
  coverageNote: null,
})

const withAverage = (totals: SalesTotals) => ({
  ...totals,
  averageSale: totals.salesCount > 0 ? totals.netSales / totals.salesCount : 0,
})

function summaryOf(totals: SalesTotals, expenses: ExpenseReportSummary): SalesReportSummary {
  const { netSales, cogs } = totals
  const netProfit = netSales - cogs - expenses.totalExpenses
  // The profit of the comparison window counts its expenses alone: its sales are not read.
  const previous = -expenses.previousTotalExpenses
  return {
    ...withAverage(totals),
    netProfit,
    netProfitChange: previous === 0 ? NaN : ((netProfit - previous) / Math.abs(previous)) * 100,
  }
}

const afterTouches = <Result>(work: () => Result): Promise<Result> => yieldToTouches().then(work)

/** Works out the report on this device. The sales come newest first. */
export async function processDataForFilters(
  filter: ReportFilter,
  sales: readonly ReportSale[],
  rows: ReportRows,
  audience: Omit<ReportAudience, 'userId'>,
  { now = backendNow(), chartStart = filter.startDate } = {},
): Promise<ReportFigures> {
  const { items, variations, expenses } = rows
  const { totals, itemGross, countedPayments, grossPayments, netLines } = await countSales(
    sales,
    filter,
    rows,
  )
  const invoicePayments = listCountedInvoicePayments(rows.invoicePayments, filter)
  const invoiced = summarizeInvoicePayments(invoicePayments)
  totals.grossSales += invoiced.netSales + invoiced.discounts
  totals.netSales += invoiced.netSales
  totals.discounts += invoiced.discounts
  totals.taxes += invoiced.taxes
  totals.salesCount += invoiced.transactions

  const lines = [...netLines, ...buildInvoicePaymentItems(invoicePayments)]
  const expenseSummary = calculateExpenseSummary(
    expenses,
    filter,
    calculatePreviousPeriodDates(audience, now),
  )
  const period = getNetSalesChartPeriod(filter)
  const isPart = filter.salesScopeType !== 'all' || audience.onlyMemberId !== null
  // Cashiers are not shown what the goods have cost.
  if (audience.onlyMemberId) totals.cogs = 0
  return {
    filter,
    locationName: audience.locationName,
    summary: isPart ? withAverage(totals) : summaryOf(totals, expenseSummary),
    countedPayments,
    itemGross,
    netSalesByProvider: await afterTouches(() => calculateNetSalesByProvider(grossPayments)),
    topItems: await afterTouches(() => calculateTopItems(lines, items, variations)),
    topCategories: await afterTouches(() =>
      calculateTopCategories(lines, items, variations, rows.categoryNames),
    ),
    topCustomers: await afterTouches(() => calculateTopCustomers(grossPayments, rows.customerNames)),
    allSoldItems: await afterTouches(() => calculateAllSoldItems(lines, items, variations)),
    departmentSales: await afterTouches(() =>
      calculateDepartmentSales(lines, items, variations, rows.departmentNames),
    ),
    teamMemberSales: await afterTouches(() =>
      calculateTeamMemberSales(grossPayments, rows.teamMembers, audience.locationId),
    ),
    netSalesChart: await afterTouches(() =>
      createNetChartDataFromPayments(grossPayments, period, chartStart, filter.endDate),
    ),
    expenseSummary,
    expensesByCategory: calculateExpensesByCategory(expenses, filter),
    coverageNote: null,
  }
}

const channelList = z.array(z.object({ name: z.string().nullish(), netSales: z.unknown().optional() }))

function findChannels(row: UnifiedSalesReport): Record<string, number> | undefined {
  const { data } = channelList.safeParse(row.payment_channels)
  return (
    data &&
    Object.fromEntries(data.flatMap(({ name, netSales }) => (name ? [[name, toNumeric(netSales)]] : [])))
  )
}

const totalsOf = (row: UnifiedSalesReport, local: SalesTotals): SalesTotals => ({
  grossSales: toNumeric(row.gross_sales),
  netSales: toNumeric(row.net_sales),
  salesCount: row.transaction_count ?? local.salesCount,
  discounts: toNumeric(row.discounts),
  complimentary: local.complimentary,
  taxes: toNumeric(row.tax_collected),
  cogs: toNumeric(row.cogs),
})

/** The backend's totals alone. Without the expenses there is no profit yet. */
export const summaryOfBackend = (row: UnifiedSalesReport): SalesReportSummary =>
  withAverage(totalsOf(row, noSales))

/** Replaces this device's totals by the backend's, which always cover the whole period. */
export function withBackendTotals(local: ReportFigures, row: UnifiedSalesReport): ReportFigures {
  const { summary, itemGross, countedPayments } = local
  const totals = totalsOf(row, summary)
  const overlooked = totals.grossSales === 0 &&
    itemGross > 0 && {
      grossSales: itemGross,
      netSales: itemGross,
      salesCount: countedPayments.length,
    }
  return {
    ...local,
    summary: summaryOf({ ...totals, ...overlooked }, local.expenseSummary),
    netSalesByProvider: findChannels(row) ?? local.netSalesByProvider,
  }
}
