/*
 * Runs the reports screen against a signed-in test shop and checks what a user can read on it.
 * Most cases ring up sales first, render the screen, wait for the figures and then press tabs or
 * filters. Figures are found by the accessible label of their card, which joins title and value.
 * Other cases cover slow, failed and offline reads, where an empty or outdated report would
 * mislead.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import { failNext, goOffline, goOnline } from '@test/owner-session'
import { press, renderScreen, resize, TABLET } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'
import { ringUpTradingDay } from '@test/trading-day'
import { sellElsewhere } from '@test/transactions'

import { filterFromPreset } from '@/services/domain/reports/filter'
import { randomUUID } from '@/services/platform/device/random'
import { useLocationStore } from '@/store/useLocationStore'

import { ReportsScreen } from './ReportsScreen'

/**
 * Waits for the card, so it also serves to hold a test until a figure has arrived.
 */
const figure = (name: string | RegExp) => screen.findByRole('group', { name })
/**
 * Returns 0 instead of throwing, which lets a test assert absence.
 */
const count = (text: string | RegExp) => screen.queryAllByText(text).length
/**
 * Lists the cards in the order they are rendered, so a changed order fails too. Any whitespace,
 * such as a non-breaking space, becomes a plain one for comparison.
 */
const cardLabels = () =>
  screen
    .getAllByRole('group', {
      name: /^(Gross Sales|Net Sales|Sales|Average Sale|Net Profit|COGS|Discounts & Comps),/,
    })
    .map((card) => card.props['aria-label'].replace(/\s/g, ' '))
/** The totals come before it. */
const isWhole = () => screen.findByText('ALL SOLD ITEMS')
/**
 * Finds the refresh control by its idle state, so it works only when no refresh is showing.
 */
const pullDown = () => act(async () => screen.UNSAFE_getByProps({ refreshing: false }).props.onRefresh())

/**
 * Returns only when both the details and the expected net sales are there, so later steps don't
 * race the load.
 */
async function openAfterTradingDay(size?: typeof TABLET) {
  const shop = await signInToShop()
  await ringUpTradingDay(shop)
  await renderScreen(<ReportsScreen />, { size })
  await isWhole()
  await figure('Net Sales, 42.2K')
}

test('a day of trading, as a phone and as a tablet show it', async () => {
  // One pixel below the 768 limit gives the phone layout. The figures agree: 42.2K net over 4
  // sales is about 10.6K, and 42.2K less 28.0K leaves 14.2K.
  await openAfterTradingDay({ width: 767, height: 1000 })
  await figure('COGS, 28.0K')
  expect(cardLabels()).toEqual([
    'Gross Sales, 57.4K',
    'Net Sales, 42.2K',
    'Sales, 4',
    'Average Sale, 10.6K',
    'Net Profit, 14.2K',
    'COGS, 28.0K',
    'Discounts & Comps, 15.1K',
  ])
  // The three shares add up to 100%, and no complimentary entry appears.
  expect(['65%', '18%', '17%', 'Complimentary', 'Grace Mollel'].map(count)).toEqual([1, 1, 1, 0, 1])
  // Among the top items and among all sold items
  expect(screen.getAllByRole('group', { name: /^Fish.*, 1\.25, / })).toHaveLength(2)

  // Both sums include the added tax, which is in the drawer too.
  expect([/^44\.5K$/, /^TZS\s44,524\.00$/].map(count)).toEqual([1, 1])

  // The resize alone switches to the wide layout, with no new render call. The cards come in
  // another order, and the last two show full amounts.
  resize({ width: 768, height: 1000 })
  expect(cardLabels()).toEqual([
    'Gross Sales, 57.4K',
    'Sales, 4',
    'Average Sale, 10.6K',
    'Net Sales, 42.2K',
    'Discounts & Comps, TZS 15,136.00',
    'COGS, TZS 28,000.00',
  ])
})

test('the chart is drawn in both styles, and keeps its style through other periods', async () => {
  await openAfterTradingDay()
  const chart = screen.getByRole('img', { name: /^Net sales/ })
  // Nothing is laid out in tests, so the chart gets its width by hand before its axis labels can
  // be expected.
  fireEvent(chart, 'layout', { nativeEvent: { layout: { width: 320 } } })
  await screen.findByText('12pm')
  await press('Trend', 'tab')
  screen.getByText('12pm')

  await press('Yesterday', 'tab')
  // The chart is gone while the period is empty, so the style must outlive it.
  await screen.findByText('No transactions found')
  await press('Last 7 Days', 'tab')
  await screen.findByRole('tab', { name: 'Trend', selected: true })
})

test('no figure stands under the title of another period; the totals come before the details', async () => {
  const shop = await signInToShop()
  await sellElsewhere(shop, { amount: 7000 })
  const lastYear = filterFromPreset('last-year').startDate.toISOString()
  // 500 sales of 10 make 5,000, which is the 5.0K expected below.
  await sellElsewhere(shop, ...Array.from({ length: 500 }, () => ({ amount: 10, created_at: lastYear })))
  await renderScreen(<ReportsScreen />)
  await figure('Net Sales, 7.0K')

  let letThrough!: () => void
  // A gate that stays shut until letThrough is called, which fixes the moment between totals and
  // details.
  const slow = new Promise<void>((resolve) => (letThrough = resolve))
  const send = globalThis.fetch
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    // Only payment reads wait; other requests go straight through, so the totals can arrive first.
    if (String(url).includes('/payments?')) await slow
    return send(url, init)
  })
  await press('Last Year', 'tab')
  // Checked without waiting: the old figure must be gone as soon as the tab is pressed.
  expect(screen.queryByRole('group', { name: 'Net Sales, 7.0K' })).toBeNull()
  await figure('Net Sales, 5.0K')
  // With payments held back there is an update notice, but neither profit nor the list of items.
  expect(['Updating report...', 'Net Profit', 'ALL SOLD ITEMS'].map(count)).toEqual([1, 0, 0])
  letThrough()
  await screen.findByText('ALL SOLD ITEMS')
  await figure('Net Sales, 5.0K')
  jest.restoreAllMocks()
})

test('on a tablet the editor takes the place of the report, and narrows it', async () => {
  await openAfterTradingDay(TABLET)
  await press('Filter')
  expect(count('Sales Overview')).toBe(0)
  // Pressing the tab that is already active still closes the editor.
  await press('Sales', 'tab')
  expect(count('REPORT PREVIEW')).toBe(0)

  await press('Filter')
  await press(/^Category/, 'radio')
  await press('Drinks', 'radio')
  await press('Apply')
  await screen.findByText('All Devices, Drinks')
  await figure('Sales, 1')
})

test('a business with several locations reads of which one it is', async () => {
  const { location } = await signInToShop()
  await renderScreen(<ReportsScreen />)
  await screen.findByText('All Devices')
  const other = { ...location, id: randomUUID(), name: 'Beach bar' }
  // A second location is put straight into the store, and the name must appear without a reload.
  act(() => void useLocationStore.setState({ locations: [location, other], currentLocation: other }))
  await screen.findByText('Beach bar, All Devices')
})

test('expenses: none at all, some, and none in the period', async () => {
  const { add, locationId: location_id } = await signInToShop()
  await renderScreen(<ReportsScreen />)
  await press('Expenses', 'tab')
  await screen.findByText('No expense data available for the selected period.')
  // The expenses tab has its own empty message, so the one for sales must not show.
  expect(count('No transactions found')).toBe(0)

  const vendor_id = await add('pos_vendors', { name: 'Landlord', location_id })
  await add('pos_expenses', {
    vendor_id,
    location_id,
    amount: 1500,
    category: 'rent',
    due_date: '2099-01-01',
  })
  await pullDown()
  // The reload after the pull must bring in the new expense; with none before it the change reads
  // +0.0%.
  await figure('Total Expenses, 1.5K, +0.0%')
  await figure(/Rent, 1, /)
  await press('Yesterday', 'tab')
  await screen.findByText('No expenses in this period.')
})

test("a cashier has no expenses tab, and sees nobody else's sales", async () => {
  // The owner rings up the sales before the role changes, so the cashier's own report is empty.
  await ringUpTradingDay(await signInToShop())
  await workAs('cashier')
  await renderScreen(<ReportsScreen />)
  await screen.findByText('No transactions found')
  expect(count('Expenses')).toBe(0)
})

test('a failed read is never shown as a period without sales', async () => {
  const shop = await signInToShop()
  await ringUpTradingDay(shop)
  // Only the next read of the items fails, so Try Again can succeed.
  await failNext(shop.userId, 'GET', 'pos_items')
  await renderScreen(<ReportsScreen />)
  await screen.findByText('Could not load the report')
  expect(count('No transactions found')).toBe(0)
  await press('Try Again')
  await isWhole()

  // Once a report is loaded, a failed refresh adds a notice and keeps the figures.
  await failNext(shop.userId, 'GET', 'pos_items')
  await pullDown()
  await screen.findByText(/^Could not refresh/)
  await figure('Net Sales, 42.2K')
})

test('offline the figures give way, and come back with the network', async () => {
  await openAfterTradingDay()
  act(goOffline)
  await screen.findByText('Connect to the internet to see the latest reports data')
  expect(count('Sales Overview')).toBe(0)
  await act(goOnline)
  await waitFor(() => expect(count('Sales Overview')).toBe(1))
})
