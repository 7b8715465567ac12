import {
  clearPerformanceMetrics,
  getRecentPerformanceMetrics,
  getRecentPerformanceTraces,
  recordPerformanceMetric,
  startPerformanceSpan,
  within,
  withPerformanceSpan,
} from './performance-spans'

beforeEach(clearPerformanceMetrics)

test('steps of one task make one trace, and a failure is passed on', async () => {
  const error = new Error('No network')
  const task = withPerformanceSpan(
    'refresh',
    async (refresh) => {
      await withPerformanceSpan(
        'fetch',
        async (span) => span.end({ rows: 2 }),
        { table: 'items' },
        within(refresh),
      )
      throw error
    },
    { attempt: 1 },
  )
  await expect(task).rejects.toBe(error)
  const [fetched, refreshed] = getRecentPerformanceMetrics()
  expect(fetched).toMatchObject({ name: 'fetch', metadata: { table: 'items', rows: 2 }, status: 'ok' })
  expect(refreshed).toMatchObject({ metadata: { attempt: 1, error: 'No network' }, status: 'error' })
  expect(fetched).toMatchObject({ traceId: refreshed!.traceId, parentSpanId: refreshed!.spanId })
  expect(refreshed!.parentSpanId).toBeUndefined()
  expect(getRecentPerformanceTraces()).toMatchObject([
    { traceId: refreshed!.traceId, spanCount: 2, errorCount: 1, metrics: [fetched, refreshed] },
  ])
})

test('a span is recorded once, and never with less than no time', () => {
  const span = startPerformanceSpan('commit')
  expect(span.fail('too late')).toBe(span.end())
  expect(getRecentPerformanceMetrics()).toHaveLength(1)
  expect(recordPerformanceMetric('clock set back', Date.now() + 60_000).durationMs).toBe(0)
})

test('only the latest are stored', () => {
  for (let trace = 0; trace < 21; trace++) {
    recordPerformanceMetric(`${trace}`, Date.now(), {}, { traceId: `${trace}` })
    recordPerformanceMetric('first', Date.now(), {}, { traceId: 'busy' })
  }
  for (let metric = 0; metric < 50; metric++) {
    recordPerformanceMetric(`${metric}`, Date.now(), {}, { traceId: 'busy' })
  }
  const traces = getRecentPerformanceTraces()
  expect(traces.map(({ traceId }) => traceId)).toEqual(
    [...Array(19).keys()].map((n) => `${n + 2}`).concat('busy'),
  )
  expect(traces.at(-1)).toMatchObject({ spanCount: 71 })
  expect(traces.at(-1)!.metrics.map(({ name }) => name)).toEqual([...Array(50).keys()].map(String))
  for (let metric = 0; metric < 60; metric++) recordPerformanceMetric('later', Date.now())
  expect(getRecentPerformanceMetrics()).toHaveLength(100)
})
