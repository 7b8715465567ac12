import type { Expense } from '@/types/expense'

import { listBills } from './bills'

const BILLS = [
  { id: 'a', amount: 120, due_date: '2024-05-01', bill_id: null, vendor: { name: 'Cabinet Works' } },
  { id: 'b', amount: 500, due_date: '2024-05-02', bill_id: 'INV-ab-7', vendor: null },
  { id: 'c', amount: 120, due_date: '2024-06-01', bill_id: null, vendor: { name: 'Dairy' } },
] as Expense[]

test.each([
  { why: 'by vendor or bill id, in any case', search: 'AB', order: 'oldest', ids: 'ab' },
  { why: 'by a word that the keyboard has completed', search: 'Cabinet Works ', order: 'oldest', ids: 'a' },
  { why: 'the latest due day first', search: '', order: 'newest', ids: 'cba' },
  { why: 'equal amounts keep their order', search: '', order: 'amount', ids: 'bac' },
] as const)('bills are listed $why', ({ search, order, ids }) => {
  expect(listBills(BILLS, search, order).map(({ id }) => id)).toEqual([...ids])
})
