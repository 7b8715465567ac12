/*
 * Tests auditReport with one sale and a report that fits it to the cent, then spoils one thing at
 * a time and expects just that to be named. A second table covers a tie for the last of the five
 * best customers.
 */
import { auditReport } from './audit'
import type { Sale } from './ledger'
import type { SeenReport, Ware } from './orders'

const soda: Ware = {
  id: '',
  variationId: '',
  name: 'Soda',
  price: 1000,
  taxes: ['VAT', 'Levy'],
  cost: 40_000,
}

/** 2,000 less 100, less 190, and 42.75 of levy; half of it was given away. */
const sale: Sale = {
  date: '2025-10-26',
  hour: 3,
  member: null,
  customer: 'Grace',
  lines: [{ dish: soda, quantity: 2, discount: 10_000 }],
  discount: 19_000,
  parts: [
    { way: 'Cash', amount: 87_638 },
    { way: 'Complimentary', amount: 87_637 },
  ],
  letGo: 0,
}

/**
 * Half of the sale was given away, so net is 1,710 less 855, and discounts are 100 + 190 + 855 =
 * 1,145. The customer and the member still count the full 1,752.75.
 */
const files = {
  'Sales Summary': [
    ['Metric', 'Value'],
    ['Gross sales', 2000],
    ['Net sales', 855],
    ['Discounts', 1145],
    ['Taxes', 151.8],
    ['COGS', 800],
    ['Complimentary', 876.37],
    ['Sales count', 1],
    ['Average sale', 855],
  ],
  'Sales by Payment Method': [['Method'], ['Cash', 876.38], ['Complimentary', 0]],
  'Top Customers': [['Customer'], ['Grace', 1752.75]],
  'Items Sold': [['Item'], ['Soda', 2, 1710]],
  'Team Member Sales': [['Team member'], ['Unassigned', 1, 1752.75]],
}
/**
 * No bar is labelled Oct 26, the day of the sale, so its money belongs to the bar before it, Oct
 * 25.
 */
const chart = [
  { label: 'Oct 20', value: 0 },
  { label: 'Oct 25', value: 1752.75 },
]
const period = { first: '2025-10-20', last: '2025-10-29' }

// Swapping the two values spoils both bars, hence CHART twice. The empty section counts as zero
// sodas against two.
test.each([
  { why: 'a report that is right', seen: {}, wrongs: [] },
  {
    why: 'a bar that holds the sales of another day',
    seen: { chart: [...chart].reverse().map(({ value }, index) => ({ ...chart[index]!, value })) },
    wrongs: ['CHART', 'CHART'],
  },
  {
    why: 'a cent that only the workbook lacks',
    seen: { files: { csv: files, xlsx: { ...files, 'Top Customers': [['Customer'], ['Grace', 1752.74]] } } },
    wrongs: ['TOP CUSTOMERS in the xlsx file'],
  },
  {
    why: 'a missing section',
    seen: { files: { csv: { ...files, 'Items Sold': [] }, xlsx: files } },
    wrongs: ['ITEMS SOLD in the csv file'],
  },
])('$why', ({ seen, wrongs }) => {
  const found = auditReport({ chart, files: { csv: files, xlsx: files }, ...seen }, [sale], period)
  // What stands before the colon names the place; the amounts after it are not compared.
  expect(found.map((wrong) => wrong.split(':')[0])).toEqual(wrongs.map((name) => `WRONG ${name}`))
})

test.each([
  { why: 'either of two who have spent the same may be fifth', fifth: 'Eve', wrongs: 0 },
  { why: 'the other one as well', fifth: 'Finn', wrongs: 0 },
  { why: 'nobody who has spent less', fifth: 'Gus', wrongs: 2 },
])('$why', ({ fifth, wrongs }) => {
  // Eve and Finn tie for fifth with two sales each. Listing Gus gives two wrongs: he should not be
  // there, and Eve is absent.
  const customers = { Ann: 6, Ben: 5, Cid: 4, Dan: 3, Eve: 2, Finn: 2, Gus: 1 }
  const sales = Object.entries(customers).flatMap(([customer, count]) =>
    Array.from({ length: count }, () => ({ ...sale, customer })),
  )
  const listed = ['Ann', 'Ben', 'Cid', 'Dan', fifth] as (keyof typeof customers)[]
  const rows = listed.map((name) => [name, customers[name] * 1752.75])
  const report = { chart, files: { csv: { 'Top Customers': [['Customer'], ...rows] } } }
  // This report lacks the other sections, which the audit reports as well, so the next line keeps
  // those on customers.
  const found = auditReport(report as unknown as SeenReport, sales, period)
  expect(found.filter((wrong) => wrong.startsWith('WRONG TOP CUSTOMERS'))).toHaveLength(wrongs)
})
