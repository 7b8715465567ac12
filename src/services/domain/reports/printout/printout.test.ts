import '@test/register-settings'

import { ThermalPrinterService } from '@/services/domain/printing'
import type { ReportFigures, ReportTab } from '@/types/report'
import { assignPrinter } from '@test/assign-printer'
import { startPrinter } from '@test/printer'
import { reportNoon } from '@test/reports'

import { emptyFigures } from '../aggregate'
import { filterFromPreset } from '../filter'
import { buildReportPrintout, sendReportPrintout } from '.'
import { linesOf as layoutOf, moneyIn } from './lines'

const { center, pair, separator: SEPARATOR } = layoutOf()
const TRAILER = '\n\x1bd\x04\x1bd\x04\x1dV\x01'
const empty = emptyFigures(filterFromPreset('today', reportNoon))

function linesOf(over: Partial<ReportFigures>, tab: ReportTab = 'sales'): string[] {
  const text = buildReportPrintout({ ...empty, ...over }, tab, 'TZS', reportNoon)
  expect(text.slice(-10)).toBe(TRAILER)
  return text.slice(0, -10).split('\n')
}

test('a sales report', () => {
  expect(
    linesOf({
      locationName: 'Beach bar',
      coverageNote: 'The details cover only the newest 20,000 sales of this period.',
      summary: { ...empty.summary, grossSales: 1300, netSales: 1234.567, salesCount: 1200 },
      netSalesByProvider: { Cash: 12 },
      topCategories: [{ name: 'Café  Crème', amount: 5, count: 1 }],
      departmentSales: [{ id: 'k', name: 'Kitchen', quantity: 0.1 + 0.2, totalSales: 6 }],
      teamMemberSales: [{ id: 'a', name: 'Ada', salesCount: 7, totalSales: 8, averageSale: 1 }],
    }),
  ).toEqual([
    '               SALES REPORT',
    '                  Today',
    '------------------------------------------',
    'Location                         Beach bar',
    'Sales Filter                     All Sales',
    'Generated                 2025-12-17 12:00',
    '------------------------------------------',
    'The details cover only the newest 20,000',
    'sales of this period.',
    '------------------------------------------',
    'SUMMARY',
    'Gross sales                      TZS 1,300',
    'Net sales                     TZS 1,234.57',
    'Discounts                            TZS 0',
    'Taxes                                TZS 0',
    'Transactions                          1200',
    'Average sale                         TZS 0',
    '------------------------------------------',
    'PAYMENT METHODS',
    'Cash                                TZS 12',
    '------------------------------------------',
    'CATEGORIES',
    'Cafe Creme                           TZS 5',
    '------------------------------------------',
    'DEPARTMENT SALES',
    'Kitchen x0.3                         TZS 6',
    '------------------------------------------',
    'TEAM MEMBER SALES',
    'Ada (7)                              TZS 8',
  ])
})

const twelve = Array.from({ length: 12 }, (_, n) => ({ name: `Entry ${n}`, amount: n, count: 1 }))

test('an expenses report names its first ten categories', () => {
  const expensesByCategory = twelve.map((row) => ({ ...row, category: '', categoryName: row.name, icon: '' }))
  const sums = { totalExpenses: 66, paidExpenses: 60, outstandingExpenses: 6, expenseCount: 12 }
  const lines = linesOf(
    { expensesByCategory, expenseSummary: { ...empty.expenseSummary, ...sums } },
    'expenses',
  )
  expect(lines[0]?.trim()).toBe('EXPENSES REPORT')
  expect(lines.slice(6).map((line) => line.replace(/ +/g, ' '))).toEqual([
    'SUMMARY',
    'Total expenses TZS 66',
    'Paid expenses TZS 60',
    'Outstanding TZS 6',
    'Expense count 12',
    SEPARATOR,
    'BY CATEGORY',
    ...twelve.slice(0, 10).map(({ name, amount }) => `${name} TZS ${amount}`),
    'All others TZS 21',
  ])
})

test('eight payment methods are named, and all that was sold is in some category; empty lists have no heading', () => {
  const netSalesByProvider = Object.fromEntries(twelve.map(({ name, amount }) => [name, amount]))
  const allSoldItems = [
    { id: 'tea', name: 'Tea', quantity: 1, totalSales: 30 },
    { id: 'cake', name: 'Cake', quantity: 2, totalSales: 12.5 },
  ]
  const lines = linesOf({ netSalesByProvider, topCategories: twelve.slice(0, 5), allSoldItems })
  expect(lines.filter((line) => line.startsWith('Entry'))).toHaveLength(13)
  expect(lines.filter((line) => line.startsWith('All others'))).toEqual([
    pair('All others', 'TZS 38'),
    pair('All others', 'TZS 32.5'),
  ])
  expect(linesOf({}).slice(-2)).toEqual([pair('Average sale', 'TZS 0'), SEPARATOR])
})

const x = (length: number) => 'x'.repeat(length)

test.each([
  { why: 'a long title', line: center(`${x(40)} and more`), text: `${x(40)}.` },
  { why: 'a long label', line: pair(x(50), 'USD 1,200'), text: `${x(31)}. USD 1,200` },
  { why: 'a long value', line: pair('Sales Filter', x(34)), text: `Sales F. ${x(34)}` },
  { why: 'a script that the printer lacks', line: pair('寿司', 'USD\u00a01'), text: 'USD 1'.padStart(42) },
  { why: 'commands and markup', line: pair('[C]<b>\x1bp\x00', 1), text: `${'(C)(b)p'.padEnd(41)}1` },
  { why: 'a code in small letters', line: moneyIn('t-zs')(12), text: 'TZS 12' },
  { why: 'no code and no number', line: moneyIn('€')(NaN), text: 'USD 0' },
  { why: 'other digits', line: center(moneyIn('EGP', 'ar-EG')(125)).trim(), text: 'EGP 125' },
  { why: 'another minus sign', line: center(moneyIn('SEK', 'sv')(-1250)).trim(), text: 'SEK -1 250' },
])('a line with $why', ({ line, text }) => {
  expect(line).toBe(text)
})

test('it goes to the printer for receipts, and to the first saved one when that is off', async () => {
  const [first, counter] = [await startPrinter('Office'), await startPrinter('Counter')]
  await ThermalPrinterService.savePrinterConnection(first.record)
  await assignPrinter(counter.record, 'receipts')
  await sendReportPrintout(`one${TRAILER}`)
  await counter.switchOff()
  await sendReportPrintout(`two${TRAILER}`)
  await first.switchOff()

  expect(counter.jobs).toEqual([expect.stringContaining(`one${TRAILER}`)])
  expect(first.jobs).toEqual([expect.stringContaining(`two${TRAILER}`)])
})
