import '@test/register-settings'

import { read } from '@e965/xlsx'

import type { ReportFigures } from '@/types/report'
import { lastSharedFile, openSharedWorkbook, readSharedSheets } from '@test/report-files'
import { aReportBill, aReportSale, reportNoon, someReportRows } from '@test/reports'

import { emptyFigures, processDataForFilters } from './aggregate'
import { exportReport, shareReport } from './export'
import { filterFromPreset } from './filter'

const today = filterFromPreset('today', reportNoon)
const figures = (over: Partial<ReportFigures>) => ({ ...emptyFigures(today), ...over })

test('an empty period gives its description and the summary alone', async () => {
  await shareReport(figures({}), 'sales', 'csv', reportNoon)
  const { content, ...file } = lastSharedFile()
  const name = 'sales-report_2025-12-17_1200.csv'
  expect(file).toEqual({ name, title: name, mimeType: 'text/csv' })
  expect(String(content).split('\r\n')).toEqual([
    '\ufeffReport Info',
    'Report,Sales Report',
    'Period,Today',
    'Device filter,All Devices',
    'Sales filter,All Sales',
    'Generated,2025-12-17 12:00',
    '',
    'Sales Summary',
    'Metric,Value',
    'Gross sales,0',
    'Net sales,0',
    'Discounts,0',
    'Taxes,0',
    'COGS,0',
    'Complimentary,0',
    'Sales count,0',
    'Average sale,0',
  ])
})

test('a file says what it is narrowed to, and what its details cover', async () => {
  const filter = { ...today, deviceFilter: 'thisDevice', salesScopeType: 'category' } as const
  const narrowed = figures({ filter, locationName: 'Beach bar', coverageNote: 'The newest only.' })
  await shareReport(narrowed, 'sales', 'xlsx', reportNoon)
  expect(readSharedSheets()['Report Info']).toEqual([
    ['Report', 'Sales Report'],
    ['Location', 'Beach bar'],
    ['Period', 'Today'],
    ['Device filter', 'This Device'],
    ['Sales filter', 'Filtered Sales'],
    ['Generated', expect.any(Number)],
    ['Note', 'The newest only.'],
  ])
})

test('a workbook shows amounts, counts and times as such, in columns that are wide enough', async () => {
  const name = 'Chicken pilau with kachumbari'
  const report = figures({
    topItems: [{ name, amount: 1031.902706756756753, count: 0.1 + 0.2 }],
    teamMemberSales: [{ id: 'a', name: 'Ada', salesCount: 1200, totalSales: 5, averageSale: 5 }],
  })
  await shareReport(report, 'sales', 'xlsx', reportNoon)
  const { Sheets } = read(lastSharedFile().content, { type: 'array', cellStyles: true })
  const shown = (sheet: string, ...cells: string[]) => cells.map((cell) => Sheets[sheet]![cell].w)
  expect(shown('Top Items', 'B2', 'C2')).toEqual(['1,031.90', '0.3'])
  expect(Sheets['Top Items']!.B2.v).toBe(1031.902706756756753)
  expect(shown('Team Member Sales', 'B2', 'C2')).toEqual(['1,200', '5.00'])
  expect(shown('Sales Summary', 'B2', 'B8')).toEqual(['0.00', '0'])
  expect(shown('Report Info', 'B5')).toEqual(['2025-12-17 12:00'])
  const [names, amounts] = Sheets['Top Items']!['!cols']!
  expect(names!.wch).toBeGreaterThanOrEqual(name.length)
  expect(amounts!.wch).toBeGreaterThanOrEqual('1,031.90'.length)
})

test('a text file has amounts in whole cents, and what was weighed as it was', async () => {
  const topItems = [
    { name: 'Rice', amount: 580.8900000000001, count: 1.125 },
    { name: 'Salt', amount: 3, count: 0.1 + 0.2 },
  ]
  await shareReport(figures({ topItems }), 'sales', 'csv')
  expect(lastSharedFile().content).toMatch(/\r\nRice,580\.89,1\.125\r\nSalt,3,0\.3$/)
})

test('a customer named like a formula is text in both formats, and his amount a number', async () => {
  const report = figures({ topCustomers: [{ name: '=1+1', amount: -12.5 }] })
  await shareReport(report, 'sales', 'csv')
  expect(lastSharedFile().content).toMatch(/\r\n'=1\+1,-12\.5$/)

  await shareReport(report, 'sales', 'xlsx')
  const { A2, B2 } = openSharedWorkbook().Sheets['Top Customers']!
  expect([A2.t, A2.v, A2.f, B2.t, B2.v]).toEqual(['s', '=1+1', undefined, 'n', -12.5])
})

test('an expenses file holds no sales', async () => {
  const expenses = [
    aReportBill({ amount: 1000, paid_amount: 1000, status: 'paid' }),
    aReportBill({ amount: 200 }),
    aReportBill({ amount: 30, status: 'overdue' }),
  ]
  const place = { locationId: 'here', onlyMemberId: null, cutoff: '00:00', timezone: 'UTC' }
  const report = await processDataForFilters(today, [aReportSale()], someReportRows({ expenses }), place)
  await shareReport(report, 'expenses', 'xlsx', reportNoon)

  expect(lastSharedFile().name).toBe('expenses-report_2025-12-17_1200.xlsx')
  expect(readSharedSheets()).toEqual({
    'Report Info': expect.arrayContaining([['Report', 'Expenses Report']]),
    'Expense Summary': [
      ['Metric', 'Value'],
      ['Total expenses', 1230],
      ['Paid', 1000],
      ['Outstanding', 200],
      ['Overdue', 30],
      ['Partially paid', 0],
      ['Unpaid', 230],
      ['Expense count', 3],
    ],
    'Expenses by Category': [
      ['Category', 'Amount', 'Count'],
      ['Rent', 1230, 3],
    ],
  })
})

test('any stem and no section still give a workbook', async () => {
  await exportReport('sales _report 2024/03', [], 'xlsx')
  expect(lastSharedFile()).toMatchObject({
    name: 'sales_report_2024_03.xlsx',
    title: 'sales _report 2024/03.xlsx',
  })
  expect(readSharedSheets()).toEqual({ Report: [] })
})
