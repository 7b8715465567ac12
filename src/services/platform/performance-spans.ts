import { messageOf } from '@/utils/errors'

type Metadata = Record<string, unknown>

/** Where a step belongs: the trace it is part of and the step that it runs under. */
export interface TraceContext {
  traceId?: string
  parentSpanId?: string
}

interface MetricContext extends TraceContext {
  spanId?: string
  status?: 'ok' | 'error'
}

export interface PerformanceMetric extends MetricContext {
  /** Dotted lower case: "catalog.refresh". */
  name: string
  durationMs: number
  /** Epoch milliseconds of the end. */
  timestamp: number
  metadata: Metadata
}

export interface PerformanceTrace {
  traceId: string
  startedAt: number
  endedAt: number
  durationMs: number
  spanCount: number
  errorCount: number
  /** The latest ones. */
  metrics: PerformanceMetric[]
}

export interface PerformanceSpan {
  traceId: string
  spanId: string
  startedAt: number
  end: (extra?: Metadata) => PerformanceMetric
  fail: (error: unknown, extra?: Metadata) => PerformanceMetric
}

const METRICS_KEPT = 100
const TRACES_KEPT = 20
const METRICS_KEPT_PER_TRACE = 50

const recent: PerformanceMetric[] = []
/** Least recently updated first. */
const traces = new Map<string, PerformanceTrace>()

let lastId = 0

function createId(prefix: 'span' | 'trace'): string {
  lastId = (lastId + 1) % Number.MAX_SAFE_INTEGER
  return `${prefix}-${Date.now().toString(36)}-${lastId.toString(36)}`
}

function append<Entry>(entries: Entry[], entry: Entry, most: number) {
  entries.push(entry)
  if (entries.length > most) entries.shift()
}

function addToTrace(traceId: string, metric: PerformanceMetric) {
  const startedAt = metric.timestamp - metric.durationMs
  const trace = traces.get(traceId) ?? {
    traceId,
    startedAt,
    endedAt: metric.timestamp,
    durationMs: 0,
    spanCount: 0,
    errorCount: 0,
    metrics: [],
  }
  trace.startedAt = Math.min(trace.startedAt, startedAt)
  trace.endedAt = Math.max(trace.endedAt, metric.timestamp)
  trace.durationMs = trace.endedAt - trace.startedAt
  trace.spanCount++
  if (metric.status === 'error') trace.errorCount++
  append(trace.metrics, metric, METRICS_KEPT_PER_TRACE)
  traces.delete(traceId)
  traces.set(traceId, trace)
  const [oldest] = traces.keys()
  if (oldest && traces.size > TRACES_KEPT) traces.delete(oldest)
}

/** Stores a measurement in memory for diagnostics. It is sent nowhere. */
export function recordPerformanceMetric(
  name: string,
  startedAt: number,
  metadata: Metadata = {},
  { traceId, spanId, parentSpanId, status }: MetricContext = {},
): PerformanceMetric {
  const timestamp = Date.now()
  const durationMs = Math.max(0, timestamp - startedAt)
  const metric = { name, durationMs, timestamp, metadata, traceId, spanId, parentSpanId, status }
  append(recent, metric, METRICS_KEPT)
  if (traceId) addToTrace(traceId, metric)
  return metric
}

/** Without a trace it starts one of its own. Only the first end counts. */
export function startPerformanceSpan(
  name: string,
  metadata: Metadata = {},
  context: TraceContext = {},
): PerformanceSpan {
  const spanId = createId('span')
  const traceId = context.traceId ?? createId('trace')
  const startedAt = Date.now()
  let recorded: PerformanceMetric | undefined
  const settle = (status: 'ok' | 'error', extra?: Metadata) =>
    (recorded ??= recordPerformanceMetric(
      name,
      startedAt,
      { ...metadata, ...extra },
      { ...context, traceId, spanId, status },
    ))
  return {
    traceId,
    spanId,
    startedAt,
    end: (extra) => settle('ok', extra),
    fail: (error, extra) => settle('error', { ...extra, error: messageOf(error, String(error)) }),
  }
}

/** The context of the steps that run under a span. */
export const within = ({ traceId, spanId }: PerformanceSpan): TraceContext => ({
  traceId,
  parentSpanId: spanId,
})

/** Times a task. To add details at the end, the task ends the span itself. */
export async function withPerformanceSpan<Result>(
  name: string,
  task: (span: PerformanceSpan) => Promise<Result>,
  metadata?: Metadata,
  context?: TraceContext,
): Promise<Result> {
  const span = startPerformanceSpan(name, metadata, context)
  try {
    const result = await task(span)
    span.end()
    return result
  } catch (error) {
    span.fail(error)
    throw error
  }
}

export const getRecentPerformanceMetrics = (): PerformanceMetric[] => [...recent]

export const getRecentPerformanceTraces = (): PerformanceTrace[] =>
  [...traces.values()].map((trace) => ({ ...trace, metrics: [...trace.metrics] }))

export function clearPerformanceMetrics(): void {
  recent.length = 0
  traces.clear()
}
