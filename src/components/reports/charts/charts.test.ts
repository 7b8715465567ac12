import { formatCount } from '@/utils/number-format'

import { axisLabels, categoryBarsOf, getMaxValue, slicesOf } from './chart-data'
import { abbreviated, formatPercentage } from './formats'

test.each([
  [-5000, null],
  [999, null],
  [1000, '1.0K'],
  [999_999, '1,000.0K'],
  [2_500_000, '2.5M'],
  [1e9, '1.0B'],
])('%d is abbreviated as %s', (amount, text) => expect(abbreviated(amount)).toBe(text))

test.each([
  [12.345, '+12.3%'],
  [-4, '-4.0%'],
  [0, '+0.0%'],
  [NaN, ''],
  [Infinity, ''],
])('a change of %d reads "%s"', (change, text) => expect(formatPercentage(change)).toBe(text))

test('a sum of fractions is written without its residue', () => expect(formatCount(0.1 + 0.2)).toBe('0.3'))

test.each([
  { values: [10_000, -50_000], labels: ['0', '3K', '5K', '8K', '10K'] },
  { values: [5, 2_000_000], labels: ['0', '500K', '1.0M', '1.5M', '2.0M'] },
])('the axis over $values', ({ values, labels }) => {
  expect(axisLabels(getMaxValue(values.map((value) => ({ label: '', value }))))).toEqual(labels)
})

test('the donut has the named providers that brought something in, largest first', () => {
  expect(slicesOf({ NMB: 20, Complimentary: 0, '': 9, Cash: 50, CRDB: 30, Others: -1 })).toEqual([
    { name: 'Cash', value: 50, percent: 50, color: '#801cfc' },
    { name: 'CRDB', value: 30, percent: 30, color: '#0066CC' },
    { name: 'NMB', value: 20, percent: 20, color: '#00A651' },
  ])
})

test('providers that share a colour can be told apart', () => {
  const colors = slicesOf({ Cash: 5, card: 4, 'M-Pesa': 3, SELCOM: 2, Cheque: 1 }).map(({ color }) => color)
  expect(new Set(colors).size).toBe(5)
  for (const color of colors) expect(color).toMatch(/^#[\da-f]{6}$/i)
})

test.each([
  { amounts: [1000, 500, 10], shares: [1, 0.5, 0.04] },
  { amounts: [0, -5], shares: [0, 0] },
])('categories of $amounts fill $shares of their tracks', ({ amounts, shares }) => {
  const bars = categoryBarsOf(amounts.map((amount) => ({ name: '', count: 1, amount })))
  expect(bars.map(({ share }) => share)).toEqual(shares)
})
