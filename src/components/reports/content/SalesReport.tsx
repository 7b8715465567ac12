/*
 * Lays out the sales report from figures that are already worked out: overview cards, the net
 * sales chart, payments, and the top items, categories and customers. It only reshapes and formats
 * them. Sold items and team members become Table props through two helpers and go to ReportPage as
 * its long table and its footer. The chart style belongs to the caller and passes through together
 * with its setter.
 */
import { AmountRow } from '@/components/ui/AmountRow'
import { Label } from '@/components/ui/Label'
import { Card, Column, Divider, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import type { ReportFigures } from '@/types/report'

import { CategoryBarChart } from '../charts/CategoryBarChart'
import { slicesOf } from '../charts/chart-data'
import { PaymentDonut } from '../charts/PaymentDonut'
import { type ChartStyleProps, ChartStyleToggle, SimpleBarChart } from '../charts/SimpleBarChart'
import { useReportMoney } from '../charts/useReportMoney'
import { type PageFrame, ReportPage } from './ReportPage'
import { ReportTable, type Table } from './ReportTable'
import { SalesOverview } from './SalesOverview'

/**
 * Gives plain props and not an element, because ReportPage takes its long table in that form.
 * Quantity and totalSales are renamed to the count and amount that a TableLine reads.
 */
const soldItemsTable = ({ allSoldItems }: ReportFigures): Table => ({
  title: 'ALL SOLD ITEMS',
  columns: { name: 'Item (Variation)', count: 'Qty Sold', amount: 'Total Sales' },
  empty: 'No items sold in this period.',
  rows: allSoldItems.map(({ name, quantity, totalSales }) => ({ name, count: quantity, amount: totalSales })),
})

/**
 * The id goes under the name, so two members who share a name can still be told apart.
 */
const teamTable = ({ teamMemberSales }: ReportFigures): Table => ({
  title: 'TEAM MEMBER SALES',
  columns: { name: 'Team Member', count: 'Sales Count', amount: 'Total Sales' },
  empty: 'No team member sales in this period.',
  rows: teamMemberSales.map(({ id, name, salesCount, totalSales }) => ({
    name,
    detail: `ID: ${id}`,
    count: salesCount,
    amount: totalSales,
  })),
})

interface SalesReportProps extends PageFrame, ChartStyleProps {
  figures: ReportFigures
  isWide: boolean
}

/**
 * What remains in frame goes on to ReportPage unchanged. A prop added to SalesReportProps but not
 * taken out here would travel along with it.
 */
export function SalesReport({ figures, isWide, chartStyle, onChartStyle, ...frame }: SalesReportProps) {
  const formatCurrency = useReportMoney()
  const { summary, netSalesChart } = figures
  const netSales = formatCurrency(summary.netSales, !isWide)
  // One test guards both the style toggle and the chart, so without points the card keeps just its
  // heading and total.
  const hasChart = netSalesChart.length > 0
  // Includes the tax added to the prices, which is in the drawer too.
  const collected = slicesOf(figures.netSalesByProvider).reduce((sum, { value }) => sum + value, 0)

  // The collected sum is shown twice: the first row asks for the short form on a narrow screen,
  // the last leaves the form to the formatter's default. Top customers are cut down to name and
  // amount, so that no line draws a count under a head that has no title for one.
  return (
    <ReportPage
      {...frame}
      longTable={soldItemsTable(figures)}
      footer={<ReportTable {...teamTable(figures)} />}
    >
      <SalesOverview summary={summary} isWide={isWide} />
      <Section title="NET SALES">
        <Card>
          <Row>
            <Column fill gap={0}>
              <Label kind="overline" tone="muted" style={{ textTransform: 'uppercase' }}>
                This Period
              </Label>
              <Label kind="title" tone="primary" figure>
                {netSales}
              </Label>
            </Column>
            {hasChart && <ChartStyleToggle chartStyle={chartStyle} onChartStyle={onChartStyle} />}
          </Row>
          {hasChart && <SimpleBarChart series={netSalesChart} chartStyle={chartStyle} />}
        </Card>
      </Section>
      <Section title="SALES BY PAYMENT TYPES">
        <Card>
          <AmountRow label="Total Collected (Net)" amount={formatCurrency(collected, !isWide)} />
          <PaymentDonut netSalesByProvider={figures.netSalesByProvider} netSales={summary.netSales} />
          <Divider />
          <AmountRow label="Net Total" amount={formatCurrency(collected)} />
        </Card>
      </Section>
      <ReportTable
        title="TOP ITEMS"
        columns={{ name: 'Item', count: 'Sold', amount: 'Net' }}
        rows={figures.topItems}
      />
      <Section title="TOP CATEGORIES">
        <CategoryBarChart categories={figures.topCategories} />
      </Section>
      <ReportTable
        title="TOP CUSTOMERS"
        columns={{ name: 'Customer', amount: 'Net' }}
        rows={figures.topCustomers.map(({ name, amount }) => ({ name, amount }))}
      />
    </ReportPage>
  )
}
