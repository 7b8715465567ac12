import type { ReportExpense, ReportLine, ReportRows, ReportSale } from '@/types/report'

/** The day of the reports that are made up here, at noon of this device's clock. */
export const reportNoon = new Date('2025-12-17T12:00:00')

let lastId = 0

export const aReportLine = (over: Partial<ReportLine> = {}): ReportLine => ({
  id: `line-${++lastId}`,
  payment_id: 0,
  quantity: 1,
  total_price: 1000,
  ...over,
})

/** Paid in cash. Its lines are made its own. */
export function aReportSale(over: Partial<ReportSale> = {}): ReportSale {
  const id = over.id ?? ++lastId
  return {
    id,
    amount: 1000,
    discount_amount: 0,
    payment_method: 'cash',
    api_source: 'TERMINAL',
    payment_status: 'completed',
    customer_id: null,
    team_member_id: null,
    location_id: 'here',
    created_at: reportNoon.toISOString(),
    parts: [],
    ...over,
    lines: (over.lines ?? []).map((line) => ({ ...line, payment_id: id })),
  }
}

export const aReportBill = (over: Partial<ReportExpense> = {}): ReportExpense => ({
  amount: 100,
  paid_amount: 0,
  status: 'outstanding',
  category: 'rent',
  created_at: reportNoon.toISOString(),
  ...over,
})

/** A burger in two sizes from the kitchen, and a soda from the bar. */
export const someReportRows = (over: Partial<ReportRows> = {}): ReportRows => ({
  items: new Map([
    ['burger', { name: 'Burger', category_id: 'food', department_id: 'kitchen' }],
    ['soda', { name: 'Soda', category_id: 'drinks', department_id: 'bar' }],
  ]),
  variations: new Map([
    ['small', { name: 'Small', item_id: 'burger', is_default: true }],
    ['large', { name: 'Large', item_id: 'burger', is_default: false }],
    ['can', { name: 'Regular', item_id: 'soda', is_default: true }],
  ]),
  categoryNames: new Map(Object.entries({ food: 'Food', drinks: 'Drinks' })),
  categoryParents: new Map(),
  departmentNames: new Map(Object.entries({ kitchen: 'Kitchen', bar: 'Bar' })),
  elsewhere: new Set(),
  customerNames: new Map(),
  teamMembers: [],
  invoicePayments: [],
  expenses: [],
  ...over,
})
