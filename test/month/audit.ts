/*
 * Compares what a report shows with what the ledger makes of the same sales. Figures seen are
 * turned into cents by name, the expected ones come from sumUp, and compare puts a sentence into
 * wrongs for each name that differs. Both kinds of file go through the same table of sections; the
 * chart is checked once, against bars built here from the sales.
 */
import { type Sale, sumUp } from './ledger'
import type { Period, SeenReport } from './orders'

/**
 * Takes the text of a csv cell as well as a number. What is no number becomes NaN, which equals
 * nothing and so is reported.
 */
const cents = (amount: unknown) => Math.round(Number(amount) * 100)
const money = (amount = 0) => (amount / 100).toFixed(2)

type Amounts = Record<string, number>

const months = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ')
const dayOf = (date: string) => `${months[Number(date.slice(5, 7)) - 1]} ${Number(date.slice(8))}`

/** A bar holds what came in from the day or hour below it until that of the next one. */
function barsOf(labels: readonly string[], sales: readonly Sale[], { first, isToday }: Period): Amounts {
  // Four hours to a bar: hour 15 gives index 3, "12pm".
  const hours = ['12am', '4am', '8am', '12pm', '4pm', '8pm']
  const place = ({ date, hour }: Pick<Sale, 'date' | 'hour'>) =>
    isToday ? hours[Math.floor(hour / 4)]! : dayOf(date)
  const bars: Amounts = Object.fromEntries(labels.map((label) => [label, 0]))
  for (const sale of sales) {
    let date = sale.date
    // Steps back a day at a time to a labelled one, but not past the first day of the period. With
    // bars for the 20th and 25th, a sale of the 26th lands on the 25th.
    while (!(place({ ...sale, date }) in bars) && date > first)
      date = new Date(Date.parse(date) - 86_400_000).toISOString().slice(0, 10)
    const bar = place({ ...sale, date })
    // A sale without any bar gets one of its own here, which compare then finds missing from the
    // chart.
    bars[bar] = (bars[bar] ?? 0) + sumUp([sale]).byMember[sale.member ?? 'Unassigned']!
  }
  return bars
}

/** All that differs between a report and the sums of its sales, each in words that begin with its class. */
export function auditReport({ chart, files }: SeenReport, sales: readonly Sale[], period: Period): string[] {
  const wrongs: string[] = []
  function compare(what: string, seen: Amounts, right: Amounts) {
    // Names of both sides are needed, to find rows too many as well as rows too few. A missing
    // name equals zero.
    for (const name of new Set([...Object.keys(seen), ...Object.keys(right)]))
      if ((seen[name] ?? 0) !== (right[name] ?? 0))
        wrongs.push(`WRONG ${what}: ${name} ${money(seen[name])} in place of ${money(right[name])}.`)
  }

  const { totals, received, sold, byMember, byCustomer } = sumUp(sales)
  /** Of customers who have spent the same, either may have the last place. */
  function bestAsIn(rows: readonly unknown[][] = []): Amounts {
    const isListed = (name: string) => Number(rows.some(([label]) => label === name))
    const best = Object.entries(byCustomer).sort(
      ([one, spent], [other, more]) => more - spent || isListed(other) - isListed(one),
    )
    return Object.fromEntries(best.slice(0, 5))
  }
  // Counts seen pass through cents like money, so 2 sold is read as 200 and the expected count
  // must be scaled alike.
  const hundredfold = (counts: Amounts) =>
    Object.fromEntries(Object.entries(counts).map(([name, count]) => [name, count * 100]))
  for (const [kind, sections] of Object.entries(files)) {
    /** By section of the files, with the column that says it. */
    const expected: Record<string, [column: number, right: Amounts]> = {
      'Sales Summary': [
        1,
        {
          'Gross sales': totals.gross,
          'Net sales': totals.net,
          Discounts: totals.discounts,
          Taxes: totals.taxes,
          COGS: totals.cost,
          Complimentary: totals.complimentary,
          ...hundredfold({ 'Sales count': sales.length }),
        },
      ],
      'Sales by Payment Method': [1, received],
      'Top Customers': [1, bestAsIn(sections['Top Customers'])],
      'Items Sold': [1, hundredfold(sold)],
      'Team Member Sales': [2, byMember],
    }
    for (const [name, [column, right]] of Object.entries(expected)) {
      // The first row holds the headings. The average is left out because the expected figures
      // have none.
      const rows = (sections[name] ?? []).slice(1).filter(([label]) => label !== 'Average sale')
      const seen = rows.map((row) => [String(row[0]), cents(row[column])])
      compare(`${name.toUpperCase()} in the ${kind} file`, Object.fromEntries(seen), right)
    }
  }
  const bars = Object.fromEntries(chart.map(({ label, value }) => [label, cents(value)]))
  compare('CHART', bars, barsOf(Object.keys(bars), sales, period))
  return wrongs
}
