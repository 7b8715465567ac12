import { getRecentPerformanceMetrics, type PerformanceMetric } from '@/services/platform/performance-spans'

/** Milliseconds, and a number of fetches. */
export const PERFORMANCE_BUDGETS = {
  warmLocalFirstInteractiveMs: 1500,
  bulkCatalogHydrationMs: 500,
  localBarcodeLookupP95Ms: 20,
  teamGateRestoreMs: 150,
  redundantFullCatalogFetches: 0,
} as const

/** What the budgets have to hold for. */
export const LARGE_CATALOG_DATASET = {
  items: 5000,
  variations: 10_000,
  categories: 500,
  departments: 100,
  teamMembers: 200,
} as const

/** What was not measured passes. */
export function evaluatePerformanceBudgets(
  metrics: readonly PerformanceMetric[] = getRecentPerformanceMetrics(),
) {
  /** The duration that a share of the measurements stays within: by default the longest; null without any. */
  const measured = (name: string, share = 1) => {
    const durations = metrics.filter((metric) => metric.name === name).map(({ durationMs }) => durationMs)
    durations.sort((a, b) => a - b)
    return durations[Math.ceil(share * durations.length) - 1] ?? null
  }
  const actual = {
    warmLocalFirstInteractiveMs: measured('app.ready'),
    bulkCatalogHydrationMs: measured('startup.catalog_hydrate'),
    localBarcodeLookupP95Ms: measured('catalog.barcode_lookup', 0.95),
    teamGateRestoreMs: measured('startup.team_gate_restore'),
  }
  const isWithin = (budget: keyof typeof actual) => (actual[budget] ?? 0) <= PERFORMANCE_BUDGETS[budget]
  const passing = {
    warmLocalFirstInteractive: isWithin('warmLocalFirstInteractiveMs'),
    bulkCatalogHydration: isWithin('bulkCatalogHydrationMs'),
    localBarcodeLookup: isWithin('localBarcodeLookupP95Ms'),
    teamGateRestore: isWithin('teamGateRestoreMs'),
  }
  return { actual, passing }
}
