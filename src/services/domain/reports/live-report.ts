import { createStore } from 'zustand/vanilla'

import { backendNow } from '@/services/platform/backend-clock'
import { followChanges } from '@/services/platform/change-feed'
import type {
  ReportAudience,
  ReportFigures,
  ReportFilter,
  ReportRows,
  SalesReportSummary,
  UnifiedSalesReport,
} from '@/types/report'
import { reasonOf } from '@/utils/errors'
import { onEachNewDay, pause, withTimeLimit } from '@/utils/time'

import { emptyFigures, processDataForFilters, summaryOfBackend, withBackendTotals } from './aggregate'
import { hoursNoteOf, withCurrentDays } from './filter'
import { fetchUnifiedSalesReport } from './reads'
import { coverageNoteOf, firstWholeDayOf, type ReadProgress } from './sales-window'
import { createReportSource } from './source'
import { listUnsentTimes, unsentNoteOf } from './unsent-sales'

export interface ReportState {
  filter: ReportFilter
  figures: ReportFigures
  /** The backend's totals for `filter`, until its figures are there. */
  firstTotals: SalesReportSummary | null
  /** Null until the first load: the zeros in the figures mean nothing before. */
  rows: ReportRows | null
  /** A full load is under way. A sale that comes in sets no flag. */
  isLoading: boolean
  /** The full load was asked for by hand. */
  isRefreshing: boolean
  /** The figures of a new filter are being worked out. */
  isUpdating: boolean
  /** While a long period is read, in payments. */
  progress: ReadProgress | null
  /** Why the last read failed. The figures are those from before it. */
  error: string | null
}

export const stateBeforeLoad = (filter: ReportFilter): ReportState => ({
  filter,
  figures: emptyFigures(filter),
  firstTotals: null,
  rows: null,
  isLoading: true,
  isRefreshing: false,
  isUpdating: false,
  progress: null,
  error: null,
})

const idle = { isLoading: false, isRefreshing: false, isUpdating: false, progress: null, firstTotals: null }

/** After this the device's own sums are shown, and the backend's totals follow when they come. */
const TOTALS_PATIENCE_MS = 1500

/**
 * The pause after an update, as a multiple of the time that it took: the totals of a year keep the backend busy for
 * seconds. Sales that come in during the pause are shown together.
 */
const PAUSE_FOR_WORK = 10
const LONGEST_PAUSE_MS = 60_000

/** The report of one audience. Each audience needs its own, so that none sees another's figures. */
export function createLiveReport(audience: ReportAudience, firstFilter: ReportFilter) {
  const store = createStore(() => stateBeforeLoad(firstFilter))
  const source = createReportSource(audience)
  let turns = Promise.resolve()
  let latest = new AbortController()

  const hasTotals = (filter: ReportFilter) => !audience.onlyMemberId && filter.salesScopeType === 'all'

  /** One small request, while a long period takes many. */
  async function fetchTotals(filter: ReportFilter, signal: AbortSignal): Promise<UnifiedSalesReport | null> {
    if (!hasTotals(filter)) return null
    const row = await fetchUnifiedSalesReport(audience, filter.startDate, filter.endDate)
    const { isLoading, isUpdating } = store.getState()
    if (row && !signal.aborted && (isLoading || isUpdating))
      store.setState({ firstTotals: summaryOfBackend(row) })
    return row
  }

  async function show(
    filter: ReportFilter,
    totals: Promise<UnifiedSalesReport | null>,
    unsentTimes: number[],
    signal: AbortSignal,
  ): Promise<void> {
    const found = await source.findRowsFor(filter, signal, (progress) => store.setState({ progress }))
    if (!found || signal.aborted) return
    const { rows, sold } = found
    const chartStart = firstWholeDayOf(sold, filter)
    const local = await processDataForFilters(filter, sold.sales, rows, audience, { chartStart })
    function publish(row: UnifiedSalesReport | null) {
      if (signal.aborted) return
      const figures = row ? withBackendTotals(local, row) : local
      const notes = [
        coverageNoteOf(sold, filter, row !== null),
        hoursNoteOf(filter),
        unsentNoteOf(unsentTimes, sold.sales),
      ]
      const coverageNote = notes.filter(Boolean).join(' ') || null
      store.setState({ filter, rows, figures: { ...figures, coverageNote } })
    }
    const inTime = await withTimeLimit(totals, TOTALS_PATIENCE_MS, () => undefined)
    publish(inTime ?? null)
    if (inTime === undefined) void totals.then(publish)
  }

  async function takeTurn(
    filter: ReportFilter,
    totals: Promise<UnifiedSalesReport | null>,
    signal: AbortSignal,
  ): Promise<void> {
    let error: string | null = null
    let unsentTimes: number[] = []
    const fail = (cause: unknown) => {
      if (!signal.aborted) console.warn('[Reports] The report could not be loaded:', cause)
      error = reasonOf(cause)
    }
    async function read(): Promise<void> {
      // First: a sale that is sent in between is then found twice, not never.
      unsentTimes = await listUnsentTimes(audience, filter)
      await source.catchUp()
    }
    if (!signal.aborted) await read().catch(fail)
    if (signal.aborted) return
    if (!error || store.getState().isUpdating) await show(filter, totals, unsentTimes, signal).catch(fail)
    if (signal.aborted) return
    // After a failure the filter goes back to that of the figures on screen, so that the title fits them.
    store.setState((now) => ({ ...idle, error, filter: now.rows ? now.figures.filter : now.filter }))
  }

  /** Updates run one after the other, and a new one cancels those before it. It never fails. */
  function update(flags?: Partial<ReportState>): Promise<void> {
    latest.abort()
    const { signal } = (latest = new AbortController())
    if (flags) store.setState({ ...flags, firstTotals: null })
    const filter = withCurrentDays(store.getState().filter, backendNow())
    const totals = fetchTotals(filter, signal)
    return (turns = turns.then(() => takeTurn(filter, totals, signal)))
  }

  /** Loads the report and updates it with the sales of all registers. Returns the function that stops this. */
  function follow(): () => void {
    let isFollowed = true
    const stopFeed = followChanges({
      name: `payments-reports-${audience.userId}`,
      tables: [{ table: 'payments', filter: `user_id=eq.${audience.userId}` }],
      async onBurst(burst) {
        // A new sale waits until no update is under way. It would cancel the update, and in a busy hour a long period
        // would never be read to its end.
        for (let awaited; awaited !== turns;) await (awaited = turns)
        if (!isFollowed || !source.note(burst)) return
        const startedAt = performance.now()
        await update()
        const spent = performance.now() - startedAt
        await pause(Math.min(LONGEST_PAUSE_MS, PAUSE_FOR_WORK * spent))
      },
    })
    // Otherwise "Today" would show yesterday's sales until the first sale of the new day.
    const stopDays = onEachNewDay(() => void update(), backendNow)
    source.outdateAll()
    void update()
    return () => {
      isFollowed = false
      stopDays()
      stopFeed()
      latest.abort()
    }
  }

  return {
    store,
    follow,
    setFilter: (filter: ReportFilter) => update({ filter, isUpdating: true }),
    refresh(): Promise<void> {
      source.outdateAll()
      return update({ isLoading: true, isRefreshing: true })
    },
  }
}
