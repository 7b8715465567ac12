import { normalizePaymentContext } from './payment-context'

test.each([
  { field: 'amount', given: ' 12.5 ', read: 12.5 },
  { field: 'amount', given: '-1.5e2', read: -150 },
  { field: 'amount', given: '12abc', read: 0 },
  { field: 'amount', given: '0x10', read: 0 },
  { field: 'amount', given: ' ', read: 0 },
  { field: 'amount', given: [5], read: 0 },
  { field: 'amount', given: Infinity, read: 0 },
  { field: 'cartItems', given: '[{"id":"V"}]', read: [{ id: 'V' }] },
  { field: 'cartItems', given: '{"id":"V"}', read: [] },
  { field: 'cartItems', given: '[{', read: [] },
  { field: 'cartItems', given: 5, read: [] },
  { field: 'providers', given: ['M-Pesa', 7], read: ['M-Pesa'] },
  { field: 'providers', given: '["M-Pesa",7]', read: ['M-Pesa'] },
  { field: 'source', given: '', read: 'library' },
  { field: 'source', given: 'tickets', read: 'tickets' },
  { field: 'returnTo', given: 'finalize', read: undefined },
  { field: 'returnTo', given: 'more', read: 'more' },
  { field: 'discount', given: '', read: 0 },
  { field: 'discount', given: undefined, read: undefined },
  { field: 'customerId', given: 7, read: undefined },
  { field: 'anything', given: 'else', read: 'else' },
])('$field $given', ({ field, given, read }) => {
  expect(normalizePaymentContext({ [field]: given })).toHaveProperty(field, read)
})

test('no context stays none', () => expect(normalizePaymentContext(null)).toBeNull())
