import '@test/register-settings'

import { createHash } from 'node:crypto'

import { normalizeCartItemForPayment } from './payment-lines'
import {
  creditSaleColumns,
  gatewayColumns,
  generateHash,
  generateUniqueReference,
  getCardProvider,
  manualPaymentColumns,
} from './payment-record'
import { getSplitPaymentDisplayLabel, normalizeSplitPaymentMethod, splitSummary } from './split-methods'

afterEach(() => jest.restoreAllMocks())

test('a reference is the end of the clock and a number of four digits', () => {
  jest.spyOn(Date, 'now').mockReturnValue(1772701234567)
  jest.spyOn(Math, 'random').mockReturnValue(0.0042)
  expect(generateUniqueReference()).toBe('REZ27012345670042')
})

test('the gateway gets a digest of its client and the local day', () => {
  const digest = createHash('md5').update('shop|05-03-2026').digest('hex')
  expect(generateHash('shop', new Date(2026, 2, 5))).toBe(digest)
})

test('each payment has a callback address of its own', () => {
  const [first, second] = [1, 2].map(() => gatewayColumns(new Date(2026, 2, 5)).callback)
  expect(first).toMatch(/\/functions\/v1\/payment-callback\?token=[0-9a-f-]{36}$/)
  expect(second).not.toBe(first)
})

test('an unknown card is a card', () => {
  expect(['VISA', 'AMEX', 'toString'].map((type) => getCardProvider(type).id)).toEqual([6, 8, 8])
})

test.each([
  ['Cheque', undefined, 'cheque', 'CHEQUE'],
  ['Other Gift Card or Certificate', undefined, 'Gift or Certificate', 'GIFT_CERTIFICATE'],
  ['Complimentary', 'Halotel', 'complimentary', 'COMPLIMENTARY'],
  ['Lipa Namba / Till Number', 'Halotel', 'Halotel', 'LIPA_NAMBA'],
  ['Lipa Namba / Till Number', undefined, 'Lipa Namba', 'LIPA_NAMBA'],
  ['Tigo Lipa', undefined, 'Tigo Lipa', 'LIPA_NAMBA'],
  ['CRDB', undefined, 'CRDB', 'CARD_PAYMENT'],
  ['Piki', undefined, 'Piki', 'DELIVERY_SERVICE'],
  ['piki', undefined, 'others', 'OTHER'],
  ['constructor', undefined, 'others', 'OTHER'],
])('%s (%s) is recorded as %s, %s', (type, network, payment_method, api_source) => {
  expect(manualPaymentColumns(type, network)).toEqual({ payment_method, api_source })
})

test.each([
  { paid: 0, status: 'unpaid', callback: 'Pending', balance: 100, method: 'no_payment' },
  { paid: 40, status: 'partial', callback: 'Pending', balance: 60, method: 'initial_payment' },
  { paid: 100, status: 'paid', callback: 'Success', balance: 0, method: 'initial_payment' },
  { paid: 150, status: 'paid', callback: 'Success', balance: 0, method: 'initial_payment' },
])('a credit sale of 100 with $paid paid is $status', ({ paid, status, callback, balance, method }) => {
  expect(creditSaleColumns({ total: 100, paid, note: '', dueDate: null, date: 'now' })).toMatchObject({
    payment_status: status,
    callback_status: callback,
    response_desc: `Credit sale - Balance: ${balance}`,
    provider_metadata: { balance_due: balance, payment_history: [{ amount: paid, date: 'now', method }] },
  })
})

test.each([
  { part: { paymentType: 'Cash', selectedNetwork: 'Halotel' }, method: 'cash', label: 'Halotel' },
  { part: { paymentType: 'Cash Payment', paymentMethod: 'Cash' }, method: 'cash', label: 'Cash' },
  {
    part: { paymentType: 'Mobile Money', selectedNetwork: 'Voda Lipa' },
    method: 'Voda Lipa',
    label: 'Voda Lipa',
  },
  { part: { paymentMethod: 'M-Pesa' }, method: 'M-Pesa', label: 'M-Pesa' },
  { part: { paymentMethod: 'mobile_money' }, method: 'mobile', label: 'mobile_money' },
  { part: { paymentType: 'Card Payments' }, method: 'card', label: 'Card Payments' },
  { part: { paymentType: 'Check' }, method: 'cheque', label: 'Check' },
  { part: {}, method: 'others', label: null },
])('a part paid by $label is $method', ({ part, method, label }) => {
  expect(normalizeSplitPaymentMethod(part)).toBe(method)
  expect(getSplitPaymentDisplayLabel(part)).toBe(label)
})

test('the summary of a split names every part as paid and as counted', () => {
  const parts = [
    { amount: 60, paymentType: 'Cash', paymentMethod: 'Cash' },
    { amount: 40, paymentType: 'Mobile Money', paymentMethod: 'M-Pesa', selectedNetwork: 'M-Pesa' },
  ]
  expect(splitSummary(100, parts)).toBe(
    '{"split":{"total":100,"parts":[{"amount":60,"paymentType":"Cash","paymentMethod":"cash","displayMethod":"Cash"},' +
      '{"amount":40,"paymentType":"Mobile Money","paymentMethod":"M-Pesa","selectedNetwork":"M-Pesa","displayMethod":"M-Pesa"}]}}',
  )
})

test.each([
  {
    why: 'the typed price wins',
    line: { quantity: 3, price: 100, customPrice: 80, totalPrice: 200 },
    is: [3, 80, 200],
  },
  {
    why: 'as the backend and tickets name it',
    line: { quantity: '2', price_per_unit: 50, total_price: 90 },
    is: [2, 50, 90],
  },
  { why: 'a free line', line: { quantity: 1, price: 100, totalPrice: 0 }, is: [1, 100, 0] },
  { why: 'no total', line: { quantity: 2.7, price: 100 }, is: [2.7, 100, 270] },
  { why: 'no quantity', line: { quantity: 'many', price: 'free' }, is: [1, 0, 0] },
  { why: 'less than nothing', line: { quantity: -2, price: 100 }, is: [1, 100, 100] },
])('a sold line: $why', ({ line, is }) => {
  const { quantity, price_per_unit, total_price } = normalizeCartItemForPayment(line)
  expect([quantity, price_per_unit, total_price]).toEqual(is)
})
