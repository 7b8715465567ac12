/*
 * Checks that stored modifiers of differing shape and quality become the right labels, and that
 * bad input gives fewer entries, not an error.
 */
import { formatModifierLabel, parsePaymentItemModifiers } from './line-modifiers'

test.each([
  {
    why: 'numbers as text',
    stored: '[{"name":"Cheese","price":"500","quantity":"2"}]',
    labels: ['+ 2x Cheese ($500)'],
  },
  {
    why: 'a free change',
    stored: [{ name: 'Ice', type: 'modifier', price: 0, quantity: 1 }],
    labels: ['− Ice'],
  },
  { why: 'no name, no entry', stored: [null, { price: 5 }, { name: 'Egg', price: 'x' }], labels: ['+ Egg'] },
  { why: 'no list', stored: '{"name":"Cheese"}', labels: [] },
  { why: 'no JSON', stored: '[{', labels: [] },
])('modifiers: $why', ({ stored, labels }) => {
  const parsed = parsePaymentItemModifiers(stored)
  expect(parsed.map((modifier) => formatModifierLabel(modifier, (amount) => `$${amount}`))).toEqual(labels)
  // Parsing its own answer must change nothing, since lines may pass through the parser twice.
  expect(parsePaymentItemModifiers(parsed)).toEqual(parsed)
})
