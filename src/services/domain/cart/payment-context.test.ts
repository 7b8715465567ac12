import { normalizePaymentContext } from './payment-context'

test.each([
  { field: 'amount', raw: ' 12.5 ', read: 12.5 },
  { field: 'amount', raw: '-1.5e2', read: -150 },
  { field: 'amount', raw: '12abc', read: 0 },
  { field: 'amount', raw: '0x10', read: 0 },
  { field: 'amount', raw: ' ', read: 0 },
  { field: 'amount', raw: [5], read: 0 },
  { field: 'amount', raw: Infinity, read: 0 },
  { field: 'cartItems', raw: '[{"id":"V"}]', read: [{ id: 'V' }] },
  { field: 'cartItems', raw: '{"id":"V"}', read: [] },
  { field: 'cartItems', raw: '[{', read: [] },
  { field: 'cartItems', raw: 5, read: [] },
  { field: 'providers', raw: ['M-Pesa', 7], read: ['M-Pesa'] },
  { field: 'providers', raw: '["M-Pesa",7]', read: ['M-Pesa'] },
  { field: 'source', raw: '', read: 'library' },
  { field: 'source', raw: 'tickets', read: 'tickets' },
  { field: 'returnTo', raw: 'finalize', read: undefined },
  { field: 'returnTo', raw: 'more', read: 'more' },
  { field: 'discount', raw: '', read: 0 },
  { field: 'discount', raw: undefined, read: undefined },
  { field: 'customerId', raw: 7, read: undefined },
  { field: 'anything', raw: 'else', read: 'else' },
])('$field $raw', ({ field, raw, read }) => {
  expect(normalizePaymentContext({ [field]: raw })).toHaveProperty(field, read)
})

test('no context stays none', () => expect(normalizePaymentContext(null)).toBeNull())
