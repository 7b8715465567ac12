import { aReportBill as bill, aReportLine as line, aReportSale as sale, someReportRows } from '@test/reports'

import { calculateExpensesByCategory, calculateExpenseSummary } from './expense-summary'
import {
  calculateAllSoldItems,
  calculateDepartmentSales,
  calculateNetSalesForPaymentItems,
  calculateTopCategories,
  calculateTopItems,
} from './line-breakdowns'
import { createNetChartDataFromPayments } from './net-sales-series'
import { calculateNetSalesByProvider, calculateTeamMemberSales } from './payment-breakdowns'

const { items, variations, departmentNames } = someReportRows()
const at = (time: string) => new Date(time)
const iso = (time: string) => at(time).toISOString()

test('a cart discount is shared by the lines of its sale that have none of their own', () => {
  const lines = [line({ total_price: 60 }), line({ total_price: 40, discount_amount: 5 })]
  const sold = sale({ amount: 100, discount_amount: 10, lines })
  const net = calculateNetSalesForPaymentItems([...sold.lines, line({ total_price: 7 })], [sold])
  expect(net.map(({ netAmount }) => netAmount)).toEqual([54, 40, 7])
})

test('five items are the top, by money; all are listed, by quantity', () => {
  const lines = [
    line({ variation_id: 'large', total_price: 60 }),
    line({ variation_id: 'small', total_price: 50 }),
    line({ variation_id: 'can', total_price: 20 }),
    line({ variation_id: 'can', total_price: 20, quantity: 0.5 }),
    line({ name: 'Catering', variation_name: 'Deluxe', total_price: 30 }),
    line({ total_price: 20 }),
    line({ name: 'Napkin', total_price: 10, quantity: 9 }),
  ]
  expect(calculateTopItems(lines, items, variations)).toEqual([
    { name: 'Burger - Large', amount: 60, count: 1 },
    { name: 'Burger', amount: 50, count: 1 },
    { name: 'Soda', amount: 40, count: 1.5 },
    { name: 'Catering - Deluxe', amount: 30, count: 1 },
    { name: 'Unknown Item', amount: 20, count: 1 },
  ])
  const names = calculateAllSoldItems(lines, items, variations).map(({ name }) => name)
  expect(names).toEqual(['Napkin', 'Soda', 'Burger - Large', 'Burger', 'Catering - Deluxe', 'Unknown Item'])
})

test('"Regular" is named beside another usual size', () => {
  const sizes = new Map([
    ['small', { name: 'Small', item_id: 'chips', is_default: true }],
    ['regular', { name: 'Regular', item_id: 'chips', is_default: false }],
  ])
  const chips = { item_id: 'chips', name: 'Chips' }
  const lines = [
    line({ ...chips, variation_id: 'small' }),
    line({ ...chips, variation_id: 'regular' }),
    line({ variation_id: 'gone', name: 'Water', variation_name: 'Regular' }),
  ]
  const names = calculateAllSoldItems(lines, new Map(), sizes).map(({ name }) => name)
  expect(names).toEqual(['Chips', 'Chips - Regular', 'Water'])
})

test('categories go by name, departments by id', () => {
  const lines = [
    line({ variation_id: 'small' }),
    line({ variation_id: 'can' }),
    line({ department_id: 'gone' }),
    line(),
  ]
  const sameName = new Map(Object.entries({ food: 'constructor', drinks: 'constructor' }))
  expect(calculateTopCategories(lines, items, variations, sameName)).toEqual([
    { name: 'constructor', amount: 2000, count: 2 },
    { name: 'Uncategorized', amount: 2000, count: 2 },
  ])
  const departments = calculateDepartmentSales(lines, items, variations, departmentNames)
  expect(departments.map(({ id, name }) => `${id}: ${name}`)).toEqual([
    'kitchen: Kitchen',
    'bar: Bar',
    'gone: Unassigned',
    'unassigned: Unassigned',
  ])
})

const parts = [
  { payment_method: 'cash', network_name: null, amount: 30 },
  { payment_method: 'mobile', network_name: 'm-pesa', amount: 20 },
  { payment_method: 'complimentary', network_name: null, amount: 45 },
]

test.each([
  [{ payment_method: ' CASH ' }, { Cash: 90 }],
  [{ payment_method: 'mobile' }, { mobile: 90 }],
  [{ payment_method: 'Gift or Certificate' }, { 'Gift Certificate': 90 }],
  [{ payment_method: null }, { Unknown: 90 }],
  [{ payment_method: 'complimentary' }, { Complimentary: 0 }],
  [{ api_source: 'COMPLIMENTARY' }, { Cash: 0 }],
  [{ parts }, { Cash: 30, 'M-pesa': 20, Complimentary: 0 }],
])('100 less 10 paid as %j is %j', (how, providers) =>
  expect(calculateNetSalesByProvider([sale({ amount: 100, discount_amount: 10, ...how })])).toEqual(
    providers,
  ),
)

test('a member of another location gets no row, unless it is the owner', () => {
  const member = (id: string, location_id: string, user_id: string | null = null) => ({
    id,
    location_id,
    user_id,
    preferred_name: id,
    last_name: null,
    business_owner_id: 'boss',
  })
  const members = [member('Ada', 'here'), member('Bo', 'there'), member('Olive', 'there', 'boss')]
  const sales = [
    ...['Bo', 'Olive', 'Ada', 'Ada'].map((team_member_id) => sale({ team_member_id })),
    sale({ team_member_id: 'Ada', location_id: null }),
  ]
  expect(calculateTeamMemberSales(sales, members, 'here')).toEqual([
    { id: 'Ada', name: 'Ada', salesCount: 2, totalSales: 2000, averageSale: 1000 },
    { id: 'unassigned', name: 'Unassigned', salesCount: 1, totalSales: 1000, averageSale: 1000 },
    { id: 'Olive', name: 'Olive', salesCount: 1, totalSales: 1000, averageSale: 1000 },
  ])
})

test('a day is six buckets of four hours', () => {
  const sales = ['03:59', '04:00', '07:59', '23:59'].map((time) =>
    sale({ amount: 1, created_at: iso(`2025-12-17T${time}`) }),
  )
  const series = createNetChartDataFromPayments(sales, '1D').map(({ label, value }) => `${label} ${value}`)
  expect(series).toEqual(['12am 1', '4am 2', '8am 0', '12pm 0', '4pm 0', '8pm 1'])
})

test.each([
  ['2025-12-01T00:00', '2025-12-01T23:59', /^Dec 1: 2$/],
  ['2025-12-01T00:00', '2025-12-02T23:59', /^Dec 1: 1, Dec 2: 1$/],
  ['2025-12-01T00:00', '2025-12-07T23:59', /^Dec 1: 1, Dec 3: 0, Dec 5: 0, Dec 7: 1$/],
  ['2025-12-01T08:00', '2025-12-05T06:00', /^Dec 1: 1, Dec 3: 0, Dec 5: 1$/],
  ['2025-03-01T00:00', '2025-03-31T23:59', /^Mar 1: 1, Mar 8: 0, Mar 15: 0, Mar 22: 0, Mar 29: 1$/],
  ['2024-02-01T00:00', '2024-02-29T23:59', /^Feb 1: 1, Feb 9: 0, Feb 17: 0, Feb 25: 1$/],
  ['2024-01-01T00:00', '2024-12-31T23:59', /^Jan 1: 1, Feb 1: 0, (.+?, ){9}Dec 7: 1$/],
])('a sale at each end of %s to %s', (start, end, expected) => {
  const sales = [start, end].map((time) => sale({ amount: 1, created_at: iso(time) }))
  const series = createNetChartDataFromPayments(sales, 'custom', at(start), at(end))
  expect(series.map(({ label, value }) => `${label}: ${value}`).join(', ')).toMatch(expected)
})

const officeHours = { startDate: at('2025-12-17T08:00'), endDate: at('2025-12-17T17:00') }

test('bills count by the day on which they were made, and by their status', () => {
  const bills = [
    bill({ amount: 100, paid_amount: 40, status: 'partial', created_at: iso('2025-12-17T07:00') }),
    bill({ amount: 80, status: 'overdue', created_at: iso('2025-12-17T23:00') }),
    bill({ amount: 40, status: 'outstanding' }),
    bill({ amount: 20, status: 'paid' }),
    bill({ amount: 80, status: 'overdue', created_at: iso('2025-12-04T01:00') }),
    bill({ amount: 999, created_at: iso('2025-12-16T23:59') }),
  ]
  const before = { rawStart: at('2025-12-04T04:00'), rawEnd: at('2025-12-11T03:59') }
  expect(calculateExpenseSummary(bills, officeHours, before)).toEqual({
    totalExpenses: 240,
    paidExpenses: 40,
    outstandingExpenses: 100,
    expenseCount: 4,
    overdueExpenses: 80,
    partialPaidExpenses: 60,
    unpaidExpenses: 180,
    previousTotalExpenses: 80,
    previousPaidExpenses: 0,
    previousOutstandingExpenses: 80,
    previousExpenseCount: 1,
    totalExpensesChange: 200,
    paidExpensesChange: 0,
    outstandingExpensesChange: 25,
    expenseCountChange: 300,
  })
})

test('the spellings of an expense category share a row', () => {
  const bills = ['Fuel', 'Rent', 'rent', 'rent_lease', ' '].map((category) => bill({ category }))
  expect(calculateExpensesByCategory(bills, officeHours)).toMatchObject([
    { category: 'rent', categoryName: 'Rent', amount: 300, count: 3 },
    { category: 'Fuel', categoryName: 'Fuel', icon: '📋' },
    { category: '', categoryName: '' },
  ])
})
