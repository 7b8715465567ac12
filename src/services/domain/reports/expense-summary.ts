import { endOfDay } from 'date-fns/endOfDay'
import { startOfDay } from 'date-fns/startOfDay'

import type { ExpenseCategoryRow, ExpenseReportSummary, ReportExpense, ReportFilter } from '@/types/report'
import { toNumeric } from '@/utils/numbers'

import { getExpenseCategoryInfo, normalizeExpenseCategoryId } from '../expense-service/categories'
import type { ComparisonWindow } from './filter'
import { groupsOf, largestFirst, sumOf } from './values'

type Bills = readonly ReportExpense[]
type Period = Partial<Pick<ReportFilter, 'startDate' | 'endDate'>>

/** By whole days: a bill counts at any hour of its day. */
function billsBetween(bills: Bills, start?: Date, end?: Date): Bills {
  if (!start || !end) return bills
  const [from, to] = [startOfDay(start).getTime(), endOfDay(end).getTime()]
  return bills.filter((bill) => {
    const time = Date.parse(bill.created_at)
    return time >= from && time <= to
  })
}

const billed = (bills: Bills) => sumOf(bills, (bill) => bill.amount)
const paid = (bills: Bills) => sumOf(bills, (bill) => bill.paid_amount)
const owed = (bills: Bills, counts: (status: string) => boolean) =>
  sumOf(bills, (bill) => (counts(bill.status) ? toNumeric(bill.amount) - toNumeric(bill.paid_amount) : 0))

const changeOf = (current: number, previous: number) =>
  previous > 0 ? ((current - previous) / previous) * 100 : 0

export function calculateExpenseSummary(
  expenses: Bills,
  { startDate, endDate }: Period,
  { rawStart, rawEnd }: Partial<ComparisonWindow>,
): ExpenseReportSummary {
  const current = billsBetween(expenses, startDate, endDate)
  const previous = billsBetween(expenses, rawStart, rawEnd)
  const outstandingExpenses = owed(current, (status) => status === 'outstanding' || status === 'partial')
  const overdueExpenses = owed(current, (status) => status === 'overdue')
  const previousOutstandingExpenses = owed(previous, (status) => status !== 'paid')
  return {
    totalExpenses: billed(current),
    paidExpenses: paid(current),
    outstandingExpenses,
    overdueExpenses,
    partialPaidExpenses: owed(current, (status) => status === 'partial'),
    unpaidExpenses: outstandingExpenses + overdueExpenses,
    expenseCount: current.length,
    previousTotalExpenses: billed(previous),
    previousPaidExpenses: paid(previous),
    previousOutstandingExpenses,
    previousExpenseCount: previous.length,
    totalExpensesChange: changeOf(billed(current), billed(previous)),
    paidExpensesChange: changeOf(paid(current), paid(previous)),
    outstandingExpensesChange: changeOf(outstandingExpenses, previousOutstandingExpenses),
    expenseCountChange: changeOf(current.length, previous.length),
  }
}

export function calculateExpensesByCategory(
  expenses: Bills,
  { startDate, endDate }: Period,
): ExpenseCategoryRow[] {
  const groups = groupsOf(billsBetween(expenses, startDate, endDate), (bill) =>
    normalizeExpenseCategoryId(bill.category),
  )
  const rows = [...groups].map(([category, bills]) => {
    const { name, icon } = getExpenseCategoryInfo(category)
    return { category, categoryName: name, amount: billed(bills), count: bills.length, icon }
  })
  return largestFirst(rows, (row) => row.amount)
}
