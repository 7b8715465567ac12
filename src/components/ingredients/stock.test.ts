import { getMovementColor, getStockStatus } from './stock'

test.each([
  [-5, 'Critical'],
  [10, 'Critical'],
  [10.5, 'Low'],
  [25, 'Low'],
  [25.5, 'Good'],
  [140, 'Good'],
])('%d left of 100 is %s', (current_stock, label) => {
  expect(getStockStatus({ current_stock, quantity: 100 }).label).toBe(label)
})

test.each([
  ['sale', 2, 'danger'],
  ['purchase', -3, 'danger'],
  ['production', 1, 'success'],
  ['transfer', 0, 'warning'],
])('a %s of %d is drawn as %s', (type, quantity, tone) => {
  expect(getMovementColor(type, quantity)).toBe(tone)
})
