/*
 * Turns a sales summary into a grid of labelled cards. The width decides the order of the cards
 * and whether COGS and discounts are abbreviated.
 */
import { Section } from '@/components/ui/screen/Section'
import type { SalesReportSummary } from '@/types/report'

import { SummaryCard, type SummaryCardProps, SummaryGrid } from '../charts/SummaryCard'
import { useReportMoney } from '../charts/useReportMoney'

export function SalesOverview({ summary, isWide }: { summary: SalesReportSummary; isWide: boolean }) {
  const formatCurrency = useReportMoney()
  const card = (label: string, amount: number, abbreviate = true) => ({
    label,
    value: formatCurrency(amount, abbreviate),
  })
  const gross = card('Gross Sales', summary.grossSales)
  const net = card('Net Sales', summary.netSales)
  const sales = { label: 'Sales', value: summary.salesCount }
  const average = card('Average Sale', summary.averageSale)
  const { netProfit, netProfitChange } = summary
  // A list of none or one, so that it can be spread into the cards. Only undefined leaves the card
  // out; a profit of 0 still gets one.
  const profit =
    netProfit === undefined ? [] : [{ ...card('Net Profit', netProfit), change: netProfitChange }]
  const cogs = { ...card('COGS', summary.cogs, !isWide), invert: true }
  const discounts = { ...card('Discounts & Comps', summary.discounts, !isWide), invert: true }
  // The profit card belongs to the narrow order alone, which has seven cards with it and six
  // without. Labels are the keys below, so they must differ.
  const cards: SummaryCardProps[] = isWide
    ? [gross, sales, average, net, discounts, cogs]
    : [gross, net, sales, average, ...profit, cogs, discounts]

  return (
    <Section title="Sales Overview">
      <SummaryGrid>
        {cards.map((figure) => (
          <SummaryCard key={figure.label} {...figure} />
        ))}
      </SummaryGrid>
    </Section>
  )
}
