import { aSoldLine, aTransaction } from '@test/transactions'

import { findMoneyBadge } from '../details/payment-status'
import { toDaySections } from './day-sections'
import { getTransactionDescription } from './description'

test('days are local days, and equal dates of two years stay apart', () => {
  const times = [
    '2025-03-17T00:01',
    '2025-03-16T23:59',
    '2025-03-15T10:00',
    '2025-03-15T09:00',
    '2014-03-15T10:00',
  ]
  const sections = toDaySections(
    times.map((created_at, id) => aTransaction({ id, created_at })),
    new Date(2025, 2, 17, 12).getTime(),
  )
  expect(sections.map((row) => (row.type === 'header' ? row.title : row.data.id))).toEqual([
    'Today',
    0,
    'Yesterday',
    1,
    'Saturday, March 15',
    2,
    3,
    'Saturday, March 15, 2014',
    4,
  ])
})

test.each([
  [[], 'Sale'],
  [[{ quantity: 0 }], 'Soda'],
  [[{ quantity: 3 }], 'Soda × 3'],
  [[{ quantity: 2, itemName: null }], 'Unknown Item × 2'],
  [[{ quantity: 2 }, { itemName: null }, { itemName: 'Tea' }], 'Soda, Tea'],
  [[{ quantity: 0.5, itemName: null }], 'Multiple Items'],
])('the lines %j read "%s"', (lines, text) => {
  expect(getTransactionDescription(aTransaction({ items: lines.map(aSoldLine) }))).toBe(text)
})

test.each([
  ['TERMINAL', 'completed', undefined],
  ['CARD_PAYMENT', 'Success', undefined],
  ['QUENDARIX', 'Pending', 'PENDING'],
  ['QUENDARIX', 'failed', 'FAILED'],
  ['CREDIT_SALE', 'paid', 'PAID'],
  ['CREDIT_SALE', 'partial', 'PARTIAL'],
  ['CREDIT_SALE', 'pending', 'UNPAID'],
  ['CREDIT_SALE', null, 'UNPAID'],
])('%s with the status %s says %s', (api_source, payment_status, label) => {
  expect(findMoneyBadge(aTransaction({ api_source, payment_status }))?.label).toBe(label)
})
