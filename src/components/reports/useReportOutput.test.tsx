import { act, screen, waitFor } from '@testing-library/react-native'
import { format } from 'date-fns/format'

import { storeCardPaymentInfo } from '@/services/domain/payments/record-sale'
import { sendEarlierSales } from '@/services/domain/payments/send-sale'
import { emptyFigures } from '@/services/domain/reports/aggregate'
import { filterFromPreset } from '@/services/domain/reports/filter'
import { fetchUnifiedSalesReport } from '@/services/domain/reports/reads'
import { Button } from '@/components/ui/Button'
import { sharedFiles } from '@/services/platform/device/files.node'
import { assignPrinter } from '@test/assign-printer'
import { answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { startPrinter } from '@test/printer'
import { press, renderScreen, TABLET } from '@test/render-screen'
import { lastSharedFile, readSharedSheets } from '@test/report-files'
import { signInToShop } from '@test/shop'
import { ownerAudience, ringUpTradingDay, tradingDay } from '@test/trading-day'
import { setClockAhead } from '@test/wrong-clock'

import { ReportsScreen } from './ReportsScreen'
import { useReportOutput } from './useReportOutput'

const today = filterFromPreset('today')

afterEach(async () => {
  await goOnline()
  sharedFiles.length = 0
})

async function exportAs(format: string) {
  await press('Export report')
  expect((await answerAlert(format)).title).toBe('Export Report')
}

function Buttons({ filter = today, ...state }) {
  const shown = { figures: emptyFigures(filter), isLoading: false, isUpdating: false, isLoaded: true }
  const output = useReportOutput({ ...shown, error: null, ...state }, 'sales')
  return (
    <>
      <Button label="Export report" onPress={output.handleExportReport} />
      <Button label="Print report" onPress={output.printReport} />
    </>
  )
}

describe('without a printer', () => {
  beforeEach(() => signInToShop())

  test.each([
    { state: { isLoading: true }, title: 'Please wait' },
    { state: { isUpdating: true }, title: 'Please wait' },
    { state: { isLoaded: false }, title: 'Report not loaded' },
    // The figures are those of before, and sales came since.
    { state: { error: 'No answer' }, title: 'Report not loaded' },
    { state: {}, isOffline: true, title: 'Report not loaded' },
  ])('$title, %#: nothing is exported or printed', async ({ state, isOffline, title }) => {
    if (isOffline) goOffline()
    await renderScreen(<Buttons {...state} />)
    for (const button of ['Export report', 'Print report']) {
      await press(button)
      expect((await answerAlert()).title).toBe(title)
    }
    expect(sharedFiles).toEqual([])
  })

  test('the file has the figures of the moment when the format is chosen', async () => {
    const { rerender } = await renderScreen(<Buttons />)
    await press('Export report')
    await rerender(<Buttons filter={filterFromPreset('yesterday')} />)
    await answerAlert('CSV (.csv)')
    expect(lastSharedFile().content).toContain('Period,Yesterday')
  })

  test('screen and file tell of sales that wait on this register, until the figures have them', async () => {
    await storeCardPaymentInfo({ reference: 'WAITS', amount: 4321, isOnline: false, isMoneyTaken: true })
    await renderScreen(<ReportsScreen />)
    await screen.findByText(/^Not in these figures yet: 1 sale /)
    screen.getByText('No transactions found')
    await exportAs('CSV (.csv)')
    await waitFor(() => expect(lastSharedFile()?.content).toContain('Note,Not in these figures yet: 1 sale'))

    await act(sendEarlierSales)
    await screen.findByRole('group', { name: 'Net Sales, 4.3K' })
    expect(screen.queryByText(/^Not in these figures yet/)).toBeNull()
    await exportAs('CSV (.csv)')
    await waitFor(() => expect(sharedFiles).toHaveLength(2))
    expect(lastSharedFile().content).not.toContain('Note')
  })

  test('a file that cannot be shared and a print that fails are told', async () => {
    await renderScreen(<Buttons />)
    jest.spyOn(sharedFiles, 'push').mockImplementation(() => {
      throw new Error('No space left on device')
    })
    await exportAs('CSV (.csv)')
    expect((await answerAlert()).title).toBe('Export failed')
    await press('Print report')
    expect((await answerAlert()).title).toBe('Print failed')
  })
})

test('on a tablet whose clock is a day behind, file and printout bear the day that they tell of', async () => {
  const shop = await signInToShop()
  const printer = await startPrinter()
  await assignPrinter(printer.record, 'receipts')
  const day = format(new Date(), 'yyyy-MM-dd')
  setClockAhead(-86_400_000)
  await shop.loadCatalog()

  await renderScreen(<Buttons />)
  await exportAs('CSV (.csv)')
  await waitFor(() => expect(sharedFiles).toHaveLength(1))
  expect(lastSharedFile().name).toMatch(`sales-report_${day}`)
  expect(lastSharedFile().content).toContain(`Generated,${day}`)
  await press('Print report')
  expect((await answerAlert()).title).toBe('Print sent')
  await printer.switchOff()
  expect(printer.jobs.join()).toContain(day)
})

test('procedure, screen, workbook, CSV file and printout agree on a day of trading', async () => {
  const { summary, netSalesByProvider, moneyReceived, addedTax } = tradingDay
  const shop = await signInToShop()
  await ringUpTradingDay(shop)
  const printer = await startPrinter()
  await assignPrinter(printer.record, 'receipts')

  expect(await fetchUnifiedSalesReport(ownerAudience(shop), today.startDate, today.endDate)).toMatchObject({
    gross_sales: summary.grossSales,
    net_sales: moneyReceived - addedTax,
    discounts: summary.discounts,
    tax_collected: summary.taxes,
    transaction_count: summary.salesCount,
  })

  await renderScreen(<ReportsScreen />, { size: TABLET })
  const cards = [
    /^COGS, TZS.28,000/,
    /^Discounts & Comps, TZS.15,136/,
    'Gross Sales, 57.4K',
    'Net Sales, 42.2K',
  ]
  await screen.findByText('ALL SOLD ITEMS')
  for (const name of [...cards, 'Sales, 4']) await screen.findByRole('group', { name })

  await exportAs('Excel (.xlsx)')
  await waitFor(() => expect(sharedFiles).toHaveLength(1))
  const { 'Report Info': _info, ...sheets } = readSharedSheets()
  expect(Object.entries(sheets).map(([name, rows]) => `${name}: ${rows[0]?.join()}`)).toEqual([
    'Sales Summary: Metric,Value',
    'Sales by Payment Method: Method,Net sales',
    'Top Items: Item,Amount,Count',
    'Top Categories: Category,Amount',
    'Top Customers: Customer,Amount',
    'Items Sold: Item,Quantity,Total sales',
    'Team Member Sales: Team member,Sales count,Total sales',
  ])
  const valuesOf = (name: string) => Object.fromEntries(sheets[name]!.slice(1))
  expect(valuesOf('Sales Summary')).toEqual({
    'Gross sales': summary.grossSales,
    'Net sales': summary.netSales,
    Discounts: summary.discounts,
    Taxes: summary.taxes,
    COGS: summary.cogs,
    Complimentary: summary.complimentary,
    'Sales count': summary.salesCount,
    'Average sale': summary.averageSale,
  })
  expect(valuesOf('Sales by Payment Method')).toEqual(netSalesByProvider)
  expect(sheets['Top Customers']).toContainEqual(['Grace Mollel', 9000])
  expect(sheets['Items Sold']).toContainEqual([expect.stringMatching(/^Fish/), 1.25, expect.any(Number)])

  await exportAs('CSV (.csv)')
  const asCsv = Object.entries(sheets).map(([name, rows]) => [name, ...rows.map(String)].join('\r\n'))
  expect(String(lastSharedFile().content).split('\r\n\r\n').slice(1)).toEqual(asCsv)

  await press('Print report')
  expect((await answerAlert()).title).toBe('Print sent')
  await printer.switchOff()
  expect(printer.jobs).toHaveLength(1)
  expect(printer.jobs[0]!.replace(/ +/g, ' ').split('\n')).toEqual(
    expect.arrayContaining([
      'Gross sales TZS 57,360',
      'Net sales TZS 42,224',
      'Discounts TZS 15,136',
      'Taxes TZS 2,624',
      'Transactions 4',
      'Average sale TZS 10,556',
      'Cash TZS 29,000',
      'M-Pesa TZS 7,900',
      'card TZS 7,624',
    ]),
  )
})
