import {
  aReportBill,
  aReportLine as line,
  aReportSale as sale,
  reportNoon,
  someReportRows,
} from '@test/reports'
import { subDays } from 'date-fns/subDays'

import type { ReportFilter, ReportRows, ReportSale, UnifiedSalesReport } from '@/types/report'

import { processDataForFilters, withBackendTotals } from './aggregate'
import { filterFromPreset } from './filter'
import { sumOf } from './values'

const today = filterFromPreset('today', reportNoon)
const place = { locationId: 'here', onlyMemberId: null, cutoff: '00:00', timezone: 'UTC' }

const reportOf = (sales: ReportSale[], rows?: Partial<ReportRows>, filter?: Partial<ReportFilter>) =>
  processDataForFilters({ ...today, ...filter }, sales, someReportRows(rows), place, { now: reportNoon })

const invoicePayments = [reportNoon, subDays(reportNoon, 1)].map((time, index) => ({
  id: `paid-${index}`,
  amount: 500,
  payment_date: time.toISOString(),
  created_at: reportNoon.toISOString(),
  invoice: { total_amount: 1000, discount_amount: 100, tax_amount: 180 },
  invoice_items: [{ id: 'catering', name: 'Catering', quantity: 2, total_price: 1000 }],
}))

test('a sale counts when its money is in and its time in the range', async () => {
  const end = today.endDate.getTime()
  const counted = [
    ...['Success', 'paid', '', null].map((payment_status) => sale({ payment_status })),
    ...[today.startDate, today.endDate].map((time) => sale({ created_at: time.toISOString() })),
  ]
  const others = [
    ...['Pending', 'failed', 'partial', 'unpaid'].map((payment_status) => sale({ payment_status })),
    ...[new Date(end + 1).toISOString(), 'never'].map((created_at) => sale({ created_at })),
  ]
  expect((await reportOf([...others, ...counted])).countedPayments).toEqual(counted)
})

test('a cart discount comes off once, in every figure', async () => {
  const lines = [
    line({ variation_id: 'small', total_price: 6000 }),
    line({ variation_id: 'can', total_price: 4000 }),
  ]
  const report = await reportOf([sale({ amount: 9000, discount_amount: 1000, customer_id: 'gone', lines })])
  expect(report).toMatchObject({
    summary: { grossSales: 10_000, discounts: 1000, netSales: 9000 },
    netSalesByProvider: { Cash: 9000 },
    topCustomers: [{ name: 'Unknown Customer', amount: 9000 }],
    teamMemberSales: [{ id: 'unassigned', totalSales: 9000 }],
    topItems: [
      { name: 'Burger', amount: 5400 },
      { name: 'Soda', amount: 3600 },
    ],
    departmentSales: [
      { name: 'Kitchen', totalSales: 5400 },
      { name: 'Bar', totalSales: 3600 },
    ],
  })
  expect(report.netSalesChart.map(({ value }) => value)).toEqual([0, 0, 0, 9000, 0, 0])
})

test('tax that comes on top takes no share of a cart discount', async () => {
  const lines = [
    line({ variation_id: 'small', total_price: 6000, tax_amount: 972 }),
    line({ variation_id: 'can', total_price: 4000, tax_amount: 648 }),
  ]
  const sales = [sale({ amount: 10_620, discount_amount: 1000, lines })]
  const burger = { name: 'Burger', amount: 5400 }
  expect(await reportOf(sales)).toMatchObject({
    summary: { netSales: 9000 },
    topItems: [burger, { name: 'Soda', amount: 3600 }],
  })
  const kitchen = await reportOf(sales, {}, { salesScopeType: 'department', salesScopeId: 'kitchen' })
  expect(kitchen.topItems).toMatchObject([burger])
})

test.each([
  {
    why: 'a line discount comes off once',
    sold: { amount: 900, lines: [line({ total_price: 900, discount_amount: 100 })] },
    summary: { grossSales: 1000, discounts: 100, netSales: 900 },
  },
  {
    why: 'a complimentary sale brings 0, whatever its discount and added tax',
    sold: {
      api_source: 'COMPLIMENTARY',
      amount: 990,
      discount_amount: 100,
      lines: [line({ tax_amount: 90 })],
    },
    summary: { grossSales: 1000, discounts: 1000, netSales: 0, complimentary: 990, taxes: 0 },
  },
  {
    why: 'a free part of a split brings neither money nor its tax',
    sold: {
      api_source: 'SPLIT',
      amount: 900,
      discount_amount: 100,
      lines: [line({ tax_amount: 90 })],
      parts: [
        { payment_method: 'cash', network_name: 'Cash', amount: 600 },
        { payment_method: 'complimentary', network_name: 'Complimentary', amount: 300 },
      ],
    },
    summary: { grossSales: 1000, discounts: 400, netSales: 600, complimentary: 300, taxes: 60 },
  },
  {
    why: 'a split of nothing leaves a number',
    sold: {
      api_source: 'SPLIT',
      amount: 0,
      discount_amount: 1000,
      lines: [line({})],
      parts: [{ payment_method: 'complimentary', network_name: 'Complimentary', amount: 0 }],
    },
    summary: { grossSales: 1000, discounts: 1000, netSales: 0, complimentary: 0 },
  },
  {
    why: 'a sale without lines counts by its amount',
    sold: { amount: 900, discount_amount: 100 },
    summary: { grossSales: 1000, discounts: 100, netSales: 900 },
  },
])('$why', async ({ sold, summary }) => expect((await reportOf([sale(sold)])).summary).toMatchObject(summary))

test('an invoice counts by the share that was paid in the range', async () =>
  expect(await reportOf([], { invoicePayments })).toMatchObject({
    summary: { netSales: 500, discounts: 50, taxes: 90, grossSales: 550, salesCount: 1 },
    allSoldItems: [{ name: 'Catering', quantity: 1, totalSales: 500 }],
    topCategories: [{ name: 'Uncategorized', amount: 500 }],
  }))

test.each([
  ['teamMember', 'ada', { salesCount: 1, grossSales: 1000, netSales: 1000 }, { Cash: 1000 }],
  ['category', 'food', { salesCount: 2, grossSales: 9000, netSales: 7400 }, { Cash: 4200, Card: 3200 }],
  ['department', 'bar', { salesCount: 1, grossSales: 2000, netSales: 1600 }, { Cash: 800, Card: 800 }],
] as const)(
  'the focus %s leaves out other sales and invoices, and what was sold and paid with its lines',
  async (salesScopeType, salesScopeId, summary, received) => {
    const lines = [
      line({ variation_id: 'large', total_price: 8000 }),
      line({ variation_id: 'can', total_price: 2000 }),
    ]
    const parts = ['cash', 'card'].map((payment_method) => ({
      payment_method,
      network_name: null,
      amount: 4000,
    }))
    const sales = [
      sale({ amount: 8000, discount_amount: 2000, lines, parts }),
      sale({ team_member_id: 'ada', lines: [line({ item_id: 'burger' })] }),
    ]
    const report = await reportOf(sales, { invoicePayments }, { salesScopeType, salesScopeId })
    expect(report).toMatchObject({ summary, netSalesByProvider: received })
    expect([
      sumOf(report.allSoldItems, ({ totalSales }) => totalSales),
      sumOf(report.teamMemberSales, ({ totalSales }) => totalSales),
      sumOf(report.netSalesChart, ({ value }) => value),
    ]).toEqual(Array(3).fill(summary.netSales))
  },
)

test('the focus on a category has what was sold of its subcategories', async () => {
  const categoryParents = new Map([
    ['drinks', 'menu'],
    ['menu', null],
  ])
  const sales = [sale({ lines: [line({ variation_id: 'can' }), line({ variation_id: 'small' })] })]
  const ofMenu = { salesScopeType: 'category', salesScopeId: 'menu' } as const
  expect((await reportOf(sales, { categoryParents }, ofMenu)).allSoldItems).toMatchObject([{ name: 'Soda' }])

  // Two people may have moved two categories into each other.
  const inEachOther = new Map([
    ['drinks', 'food'],
    ['food', 'drinks'],
  ])
  expect((await reportOf(sales, { categoryParents: inEachOther }, ofMenu)).allSoldItems).toEqual([])
})

test('goods cost what they did when they were sold', async () => {
  const soda = { name: 'Regular', item_id: 'soda', is_default: true, cost_price: 60 }
  const until = (hour: number) => new Date(`2025-12-17T${String(hour).padStart(2, '0')}:00:00`).toISOString()
  const past_costs = [
    { cost: 40, until: until(10) },
    { cost: 50, until: until(12) },
  ]
  const sales = [9, 11, 13].map((hour) =>
    sale({ created_at: until(hour), lines: [line({ variation_id: 'can', quantity: 2 })] }),
  )
  const costsOf = async (variation: object) =>
    (await reportOf(sales, { variations: new Map([['can', { ...soda, ...variation }]]) })).summary.cogs
  expect(await costsOf({ past_costs })).toBe(2 * (40 + 50 + 60))
  expect(await costsOf({ past_costs: null })).toBe(6 * 60)
})

test('net profit is compared with the expenses of the comparison window, if there are any', async () => {
  const sales = [sale({ amount: 25_000 })]
  const bill = aReportBill({ amount: 5000 })
  const earlier = aReportBill({ amount: 50_000, created_at: subDays(reportNoon, 10).toISOString() })
  expect((await reportOf(sales, { expenses: [bill] })).summary).toMatchObject({
    netProfit: 20_000,
    netProfitChange: NaN,
  })
  expect((await reportOf(sales, { expenses: [bill, earlier] })).summary.netProfitChange).toBe(140)
})

test.each([
  {
    why: 'replace the local ones, as far as the backend has any',
    row: {
      gross_sales: 1000,
      net_sales: 900,
      cogs: 300,
      payment_channels: [{ name: 'Card', netSales: '900' }, {}],
    },
    summary: { netSales: 900, salesCount: 2, averageSale: 450, netProfit: 600 },
    providers: { Card: 900 },
  },
  {
    why: 'do not hide sales whose lines are here',
    row: { gross_sales: 0, net_sales: 0, transaction_count: 0, tax_collected: 7 },
    summary: {
      grossSales: 2000,
      netSales: 2000,
      salesCount: 2,
      averageSale: 1000,
      taxes: 7,
      netProfit: 2000,
    },
    providers: { Cash: 2000 },
  },
])("the backend's totals $why", async ({ row, summary, providers }) => {
  const local = await reportOf([sale({ lines: [line()] }), sale({ lines: [line()] })])
  const report = withBackendTotals(local, row as unknown as UnifiedSalesReport)
  expect(report.summary).toMatchObject(summary)
  expect(report.netSalesByProvider).toEqual(providers)
})
