import { Section } from '@/components/ui/screen/Section'
import type { ReportFigures } from '@/types/report'

import { SummaryCard, SummaryGrid } from '../charts/SummaryCard'
import { useReportMoney } from '../charts/useReportMoney'
import { ReportTable } from './ReportTable'

export function ExpenseSections({ figures }: { figures: ReportFigures }) {
  const formatCurrency = useReportMoney()
  const { expenseSummary: sums, expensesByCategory } = figures
  const card = (label: string, amount: number, change?: number) => (
    <SummaryCard label={label} value={formatCurrency(amount, true)} change={change} />
  )
  return (
    <>
      <Section title="EXPENSES SUMMARY: OVERVIEW">
        <SummaryGrid>
          {card('Total Expenses', sums.totalExpenses, sums.totalExpensesChange)}
          {card('Paid Expenses', sums.paidExpenses, sums.paidExpensesChange)}
          {card('Outstanding', sums.outstandingExpenses, sums.outstandingExpensesChange)}
          {card('Overdue', sums.overdueExpenses)}
          {card('Partial Paid', sums.partialPaidExpenses)}
          <SummaryCard label="Total Bills" value={sums.expenseCount} change={sums.expenseCountChange} />
        </SummaryGrid>
      </Section>
      <ReportTable
        title="EXPENSES BY CATEGORY"
        columns={{ name: 'Category', count: 'Count', amount: 'Amount' }}
        empty="No expenses in this period."
        rows={expensesByCategory.map(({ icon, categoryName, count, amount }) => ({
          name: `${icon} ${categoryName}`,
          count,
          amount,
        }))}
      />
    </>
  )
}
