import { calculateSafeStockQuantity, formatStockQuantity, normalizeStockQuantity } from './stock-quantity'

const variation = (stock_quantity: number | null, is_active?: boolean) => ({ stock_quantity, is_active })

test.each([
  { why: 'no item', item: null, stock: 0 },
  {
    why: 'only active variations count',
    item: { stock_quantity: 99, variations: [variation(5), variation(-2, true), variation(10, false)] },
    stock: 3,
  },
  { why: 'never below zero', item: { variations: [variation(-4), variation(null)] }, stock: 0 },
  { why: 'its own stock without variations', item: { stock_quantity: 7, variations: [] }, stock: 7 },
])('calculateSafeStockQuantity: $why', ({ item, stock }) => {
  expect(calculateSafeStockQuantity(item)).toBe(stock)
})

test.each([
  { quantity: -3, text: 'Out of stock' },
  { quantity: 1, options: { singularUnit: 'piece', pluralUnit: 'pieces' }, text: '1 piece' },
  { quantity: 1, options: { showUnit: false }, text: '1' },
  { quantity: 2.5, text: '2.5 in stock' },
  { quantity: 12000, options: { showUnit: false }, text: '12,000' },
])('formatStockQuantity: $quantity is "$text"', ({ quantity, options, text }) => {
  expect(formatStockQuantity(quantity, options)).toBe(text)
})

test.each([
  [7.9, 7],
  ['12', 12],
  [-3, 0],
  [-0.5, 0],
  [null, 0],
  ['abc', 0],
  [Infinity, 0],
])('a stock quantity of %p counts as %p', (value, quantity) => {
  expect(normalizeStockQuantity(value)).toBe(quantity)
})
