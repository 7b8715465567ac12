import { createDice } from '@test/dice'
import { longestWaitOf } from '@test/longest-wait'
import { failNext } from '@test/owner-session'
import { type Shop, signInToShop } from '@test/shop'
import { loadReport, ownerAudience, ringUpTradingDay, tradingDay } from '@test/trading-day'
import { sellElsewhere } from '@test/transactions'
import { until } from '@test/until'
import { addDays } from 'date-fns/addDays'
import { addHours } from 'date-fns/addHours'
import { format } from 'date-fns/format'
import { startOfToday } from 'date-fns/startOfToday'
import { subDays } from 'date-fns/subDays'
import { randomUUID } from 'node:crypto'

import { kvStorage } from '@/services/platform/kv-storage'
import type { ReportPreset } from '@/types/report'
import { pause } from '@/utils/time'

import { filterFromPreset } from './filter'
import { createLiveReport } from './live-report'
import * as salesWindow from './sales-window'
import { listScopeOptions } from './scope-options'
import { sumOf } from './values'

const realFetch = globalThis.fetch

let shop: Shop
let stop: (() => void) | undefined
let requests: jest.SpyInstance

beforeEach(async () => {
  for (const level of ['log', 'warn'] as const) jest.spyOn(console, level).mockImplementation()
  shop = await signInToShop()
  requests = jest.spyOn(globalThis, 'fetch')
})
afterEach(() => {
  stop?.()
  jest.useRealTimers()
  jest.restoreAllMocks()
})

const readsOf = (table: string): string[] =>
  requests.mock.calls
    .filter(([url, init]) => String(url).includes(`/rest/v1/${table}?`) && init?.method === 'GET')
    .map(([url]) => decodeURIComponent(String(url)))

/** On another register. */
async function sell(count: number, over: object = {}): Promise<number[]> {
  const rows = Array.from({ length: count }, () => ({
    reference: randomUUID(),
    api_source: 'TERMINAL',
    payment_method: 'cash',
    amount: 10,
    location_id: shop.locationId,
    ...over,
  }))
  const { data } = await shop.client.from('payments').insert(rows).select('id').throwOnError()
  return data.map(({ id }) => id)
}

const during = (preset: ReportPreset) => ({ created_at: filterFromPreset(preset).startDate.toISOString() })

function open(preset: ReportPreset = 'today') {
  const report = createLiveReport(ownerAudience(shop), filterFromPreset(preset))
  const { getState } = report.store
  const counts = (count: number) => until(async () => getState().figures.countedPayments.length === count)
  return { ...report, getState, counts }
}

const asksForChanges = () =>
  requests.mock.calls.filter(([url]) => String(url).includes('/rpc/get_sales_marks')).length

/** The feed is connected once it has made the report ask for changes. */
async function openLive() {
  const report = open()
  stop = report.follow()
  await until(async () => asksForChanges() > 0)
  await report.setFilter(filterFromPreset('today'))
  requests.mockClear()
  return report
}

test("a day of the register's own sales agrees with the money, with the backend's totals and without", async () => {
  await ringUpTradingDay(shop)
  await sellElsewhere(shop, { payment_status: 'Paid Twice' }, { payment_status: 'Unconfirmed' })
  const withTotals = await loadReport(shop)
  await failNext(shop.userId, 'POST', 'rpc/get_unified_sales_report')
  const without = await loadReport(shop)

  expect(withTotals.summary).toMatchObject(tradingDay.summary)
  expect(without.summary).toMatchObject(tradingDay.summary)
  for (const { summary, netSalesByProvider, allSoldItems, topCustomers } of [withTotals, without]) {
    expect(summary.netSales + tradingDay.addedTax).toBe(tradingDay.moneyReceived)
    expect(netSalesByProvider).toEqual(tradingDay.netSalesByProvider)
    expect(sumOf(Object.values(netSalesByProvider), Number)).toBe(tradingDay.moneyReceived)
    expect(allSoldItems.map(({ name, quantity }) => `${quantity} ${name}`)).toEqual([
      '3 Burger',
      '2 Soda',
      '1.25 Fish',
    ])
    expect(topCustomers).toEqual([{ name: 'Grace Mollel', amount: 9000 }])
  }
})

test('the profit of a part of the sales is not told: the expenses are those of all', async () => {
  await ringUpTradingDay(shop)
  await shop.add('pos_departments', { name: 'Bar', location_id: randomUUID() })
  const report = open()
  await report.refresh()
  const { departmentOptions } = listScopeOptions(report.getState().rows, shop.locationId)
  expect(departmentOptions.map(({ label }) => label)).toEqual(['Bar', 'Grill', 'Kitchen'])

  const salesScopeId = departmentOptions[1]!.id
  await report.setFilter({ ...filterFromPreset('today'), salesScopeType: 'department', salesScopeId })
  const { summary } = report.getState().figures
  expect([summary.cogs, summary.netProfit]).toEqual([15_000, undefined])
})

test('a department has sold what is filed in its categories', async () => {
  const department_id = await shop.add('pos_departments', { name: 'Café' })
  const category_id = await shop.add('pos_categories', { name: 'Pastries', department_id })
  const item_id = await shop.add('pos_items', { name: 'Mandazi', category_id })
  const [payment_id] = await sell(1)
  await shop.add('payment_items', { payment_id, item_id, quantity: 2, total_price: 10 })
  const report = open()
  const scope = { salesScopeType: 'department', salesScopeId: department_id } as const
  await report.setFilter({ ...filterFromPreset('today'), ...scope })
  expect(report.getState().figures.departmentSales).toMatchObject([{ name: 'Café', quantity: 2 }])
})

test('the fee of a web order, which is no item, is listed by its name', async () => {
  const [payment_id] = await sell(1)
  const item_id = await shop.add('pos_items', { name: 'Pilau' })
  const modifiers = [{ option_id: randomUUID(), name: 'Extra sauce', price: 0 }]
  await shop.add('payment_items', { payment_id, item_id, quantity: 2, total_price: 8, modifiers })
  const fee = [{ name: 'Delivery fee', price: 0, quantity: 1 }]
  await shop.add('payment_items', { payment_id, quantity: 1, total_price: 2, modifiers: fee })
  const { allSoldItems } = await loadReport(shop)
  expect(allSoldItems).toMatchObject([{ name: 'Pilau' }, { name: 'Delivery fee', totalSales: 2 }])
})

test('names past the first thousand, and the sales of 300 invoices, are there', async () => {
  const many = (length: number, row: object) => Array.from({ length }, () => ({ id: randomUUID(), ...row }))
  const insert = (table: string, rows: object[]) => shop.client.from(table).insert(rows).throwOnError()
  const items = many(1001, { name: 'Known', price: 1 }).sort((a, b) => (a.id < b.id ? -1 : 1))
  await insert('pos_items', items)
  const [payment_id] = await sell(1)
  await shop.add('payment_items', { payment_id, item_id: items.at(-1)!.id, total_price: 10 })
  const invoices = [
    ...many(300, { total_amount: 2, location_id: shop.locationId }),
    ...many(1, { total_amount: 2, location_id: null }),
  ]
  await insert('invoices', invoices)
  await insert(
    'invoice_payments',
    invoices.map(({ id }) => ({ invoice_id: id, amount: 1 })),
  )
  await shop.add('invoice_items', {
    invoice_id: invoices[0]!.id,
    name: 'Catering',
    quantity: 1,
    total_price: 2,
  })

  await failNext(shop.userId, 'POST', 'rpc/get_unified_sales_report')
  expect(await loadReport(shop)).toMatchObject({
    summary: { netSales: 310, salesCount: 301 },
    topItems: [
      { name: 'Known', amount: 10 },
      { name: 'Catering', amount: 1 },
    ],
  })
})

test('a period behind the newest 500 is read in pages, once; past the limit the report says what it covers', async () => {
  // All of one instant: the pages must part them by id
  await sell(1100, during('last-month'))
  await sell(3)
  const report = open()
  await report.refresh()
  expect(readsOf('payments')).toHaveLength(1)

  const progress = new Set<string>()
  report.store.subscribe(({ progress: step }) => step && progress.add(`${step.loaded} of ${step.total}`))
  const lastMonth = filterFromPreset('last-month')
  await report.setFilter(lastMonth)
  const { countedPayments, coverageNote } = report.getState().figures
  expect([countedPayments.length, new Set(countedPayments.map(({ id }) => id)).size]).toEqual([1100, 1100])
  expect([coverageNote, ...progress]).toEqual([null, '500 of 1100', '1000 of 1100'])

  requests.mockClear()
  for (const preset of ['today', 'last-month'] as const) await report.setFilter(filterFromPreset(preset))
  expect(readsOf('payments')).toEqual([])

  const cut = await salesWindow.fetchPeriod(ownerAudience(shop), lastMonth, { most: 1000 })
  expect(salesWindow.coverageNoteOf(cut, lastMonth, true)).toMatch(
    /^Totals cover the whole period. Details cover only the newest 1,000 payments, from \w+ 01, /,
  )
  expect(salesWindow.coverageNoteOf(cut, lastMonth, false)).toMatch(
    /^Totals and details cover only the newest 1,000/,
  )
})

test('past the limit, the chart begins with the first day whose sales are all there', async () => {
  const lastMonth = filterFromPreset('last-month')
  const noonOf = (date: number) => ({ created_at: addHours(lastMonth.startDate, (date - 1) * 24 + 12) })
  await sell(300, noonOf(5))
  // Of these, 200 are among the newest 500.
  await sell(300, noonOf(10))
  await sell(300, noonOf(20))
  const { fetchPeriod } = salesWindow
  jest
    .spyOn(salesWindow, 'fetchPeriod')
    .mockImplementation((audience, filter, reading, previous) =>
      fetchPeriod(audience, filter, { ...reading, most: 500 }, previous),
    )
  const report = open()
  await report.setFilter(lastMonth)
  const { netSalesChart, coverageNote } = report.getState().figures
  expect([netSalesChart[0]!.label, sumOf(netSalesChart, ({ value }) => value)]).toEqual([
    format(addDays(lastMonth.startDate, 10), 'MMM d'),
    3000,
  ])
  expect(coverageNote).toMatch('Details cover only the newest 500 payments')
})

test.each([1, 2, 3])(
  'whoever comes back sees what a new report would, whatever has changed, seed %i',
  async (seed) => {
    const roll = createDice(seed)
    const pick = <Entry>(list: readonly Entry[]) => list[roll(list.length)]!
    const lastMonth = filterFromPreset('last-month')
    const aDay = () => addHours(lastMonth.startDate, roll(27 * 24)).toISOString()
    await sell(500)
    const ids: number[] = []
    for (let count = 0; count < 12; count++) ids.push(...(await sell(1 + roll(9), { created_at: aDay() })))
    const line = { payment_id: ids[0], total_price: 10 }
    await shop.client.from('payment_items').insert([line, line]).throwOnError()

    const payments = () => shop.client.from('payments')
    const lines = () => shop.client.from('payment_items')
    const changes: (() => PromiseLike<unknown>)[] = [
      // Sold offline, and sent later
      async () => ids.push(...(await sell(1 + roll(3), { created_at: aDay() }))),
      () =>
        payments()
          .delete()
          .eq('id', ids.splice(roll(ids.length), 1)[0])
          .throwOnError(),
      () => payments().delete().eq('id', ids.pop()).throwOnError(),
      () => payments().update({ created_at: aDay() }).eq('id', pick(ids)).throwOnError(),
      () => payments().update({ payment_status: 'Paid Twice' }).eq('id', pick(ids)).throwOnError(),
      () =>
        lines()
          .insert({ payment_id: pick(ids), total_price: 5 })
          .throwOnError(),
      () =>
        lines()
          .update({ total_price: roll(100) })
          .eq('payment_id', pick(ids))
          .throwOnError(),
      () => lines().delete().eq('payment_id', pick(ids)).throwOnError(),
    ]
    const salesOf = ({ getState }: ReturnType<typeof open>) =>
      [...getState().figures.countedPayments].sort((one, other) => one.id - other.id)

    const report = open('last-month')
    for (let visit = 0; visit < 8; visit++) {
      const leave = report.follow()
      await report.setFilter(lastMonth)
      const fresh = open('last-month')
      await fresh.refresh()
      expect(salesOf(report)).toEqual(salesOf(fresh))
      // Some changes are seen before the report is left, and may be undone later.
      for (let count = roll(3); count > 0; count--) await pick(changes)()
      if (roll(2)) await report.setFilter(lastMonth)
      leave()
      for (let count = roll(4); count > 0; count--) await pick(changes)()
    }
  },
)

test('nobody reads again what has not changed, and "This Year" is a day longer every morning', async () => {
  const { startDate, endDate } = filterFromPreset('last-month')
  for (const day of [1, 2, 3, 20])
    await sell(400, { created_at: addHours(startDate, 24 * day).toISOString() })
  await sell(500)
  const report = open('last-month')
  const visit = async (end: Date) => {
    const leave = report.follow()
    await report.setFilter({ ...filterFromPreset('last-month'), endDate: end })
    leave()
  }
  await visit(subDays(endDate, 1))
  await visit(subDays(endDate, 1))
  requests.mockClear()
  await visit(subDays(endDate, 1))
  expect(readsOf('payments')).toEqual([])

  await sell(1, { created_at: addHours(startDate, 24 * 20).toISOString() })
  await visit(endDate)
  expect(report.getState().figures.countedPayments).toHaveLength(1601)
  expect(readsOf('payments')).toHaveLength(1)
})

test('a report that is left open overnight tells of the new day, before its first sale', async () => {
  await sell(2, during('yesterday'))
  await sell(1, during('today'))
  jest.useFakeTimers({ advanceTimers: true, now: startOfToday().getTime() - 3000 })
  // Otherwise the clock would seem to have been turned back.
  kvStorage.remove('backend-clock')
  const report = open()
  stop = report.follow()
  await report.counts(2)
  await report.counts(1)
})

test('a period that hangs gives way to the next filter, and one that fails leaves title and figures', async () => {
  await sell(500, during('last-month'))
  await sell(1)
  const report = open()
  await report.refresh()

  await failNext(shop.userId, 'GET', 'payments', 'hang')
  void report.setFilter(filterFromPreset('last-month'))
  await until(async () => readsOf('payments').length === 2)
  await report.setFilter(filterFromPreset('today'))
  expect(report.getState()).toMatchObject({
    error: null,
    isUpdating: false,
    figures: { summary: { netSales: 10 } },
  })

  const lost = new TypeError('Network request failed')
  requests.mockRejectedValueOnce(lost).mockRejectedValueOnce(lost)
  await report.setFilter(filterFromPreset('last-year'))
  expect(report.getState()).toMatchObject({
    error: 'No connection. Check your network and try again.',
    filter: { value: 'Today' },
    figures: { summary: { netSales: 10 } },
  })
})

test.each(['payments', 'pos_items', 'pos_expenses'])(
  'a failed read of %s says so and keeps the figures',
  async (table) => {
    await sell(1)
    const report = open()
    await failNext(shop.userId, 'GET', table)
    await report.refresh()
    expect(report.getState()).toMatchObject({ rows: null, isLoading: false, error: expect.any(String) })

    await report.refresh()
    const { figures, error } = report.getState()
    expect([figures.summary.netSales, error]).toEqual([10, null])
    await failNext(shop.userId, 'GET', table)
    await report.refresh()
    expect(report.getState()).toMatchObject({ figures, isRefreshing: false, error: expect.any(String) })
  },
)

test('the figures do not wait for backend totals that hang', async () => {
  await sell(1)
  await failNext(shop.userId, 'POST', 'rpc/get_unified_sales_report', 'hang')
  const wait = await longestWaitOf(async () => expect((await loadReport(shop)).summary.netSales).toBe(10))
  expect(wait).toBeLessThan(15_000)
})

test('sales that come one after another do not each ask for totals that take the backend long', async () => {
  const report = await openLive()
  const asked = () => requests.mock.calls.filter(([url]) => String(url).includes('unified_sales')).length
  requests.mockImplementation(async (...request: Parameters<typeof fetch>) => {
    const answer = await realFetch(...request)
    if (String(request[0]).includes('unified_sales')) await pause(300)
    return answer
  })
  await sell(1)
  await report.counts(1)
  for (let more = 4; more > 0; more--) {
    await sell(1)
    await pause(400)
  }
  await report.counts(5)
  expect(asked()).toBeLessThan(4)
})

test('a burst of sales is one read of those sales; a backdated and a deleted one leave the day', async () => {
  const report = await openLive()
  const customer_id = await shop.add('customers', { first_name: 'Newly', last_name: 'Come' })
  const [first, second] = await sell(5, { customer_id })
  await report.counts(5)
  expect(readsOf('payments')).toEqual([expect.stringContaining('id=in.(')])
  expect(readsOf('pos_items')).toEqual([])
  expect(report.getState().figures.topCustomers).toEqual([{ name: 'Newly Come', amount: 50 }])

  await shop.client.from('payments').update(during('yesterday')).eq('id', first).throwOnError()
  await report.counts(4)
  await shop.client.from('payments').delete().eq('id', second).throwOnError()
  await report.counts(3)
  await report.setFilter(filterFromPreset('yesterday'))
  expect(report.getState().figures.countedPayments).toMatchObject([{ id: first }])
})
