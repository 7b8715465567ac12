import type { PerformanceMetric } from '@/services/platform/performance-spans'

import { evaluatePerformanceBudgets } from './performance-budgets'

const measured = (name: string, durations: number[]): PerformanceMetric[] =>
  durations.map((durationMs) => ({ name, durationMs, timestamp: 0, metadata: {} }))

test('what was not measured is within its budget', () => {
  const { actual, passing } = evaluatePerformanceBudgets([])
  expect(new Set(Object.values(actual))).toEqual(new Set([null]))
  expect(new Set(Object.values(passing))).toEqual(new Set([true]))
})

test('a start counts by the slowest, a barcode by the 19th of 20', () => {
  const lookups = Array.from({ length: 20 }, (_, index) => 20 - index)
  const { actual, passing } = evaluatePerformanceBudgets([
    ...measured('catalog.barcode_lookup', lookups),
    ...measured('app.ready', [1000, 1501, 900]),
  ])
  expect(actual).toMatchObject({ localBarcodeLookupP95Ms: 19, warmLocalFirstInteractiveMs: 1501 })
  expect(passing).toMatchObject({ localBarcodeLookup: true, warmLocalFirstInteractive: false })
})
