import type { Burst } from '@/services/platform/change-feed'
import type { ReportAudience, ReportFilter, ReportRows } from '@/types/report'

import { fetchReportRows, withNamesFor } from './reads'
import {
  catchUpNewest,
  catchUpSales,
  covers,
  fetchPayments,
  fetchPeriod,
  fetchSalesById,
  ownColumnsOf,
  type ReadProgress,
  type SalesWindow,
  serves,
  withChanges,
} from './sales-window'

interface Loaded {
  rows: ReportRows
  newest: SalesWindow
  /** The last period that reached back further than `newest`. It is only updated when it is asked for. */
  period?: SalesWindow
  isPeriodCurrent: boolean
}

interface Outdated {
  lists?: boolean
  sales?: boolean
  ids: number[]
}

/** Beyond this, as after a register's day offline, whole days are cheaper than lists of ids. */
const MOST_CHANGES = 500

/** The rows of one audience. `catchUp` and `findRowsFor` must not run at the same time. */
export function createReportSource(audience: ReportAudience) {
  const ownColumns = Object.entries(ownColumnsOf(audience))
  let loaded: Loaded | null = null
  let outdated: Outdated = { ids: [] }

  const mark = ({ lists, sales, ids = [] }: Partial<Outdated>) => {
    outdated = {
      lists: outdated.lists || lists,
      sales: outdated.sales || sales,
      ids: [...outdated.ids, ...ids],
    }
  }

  async function fetchAllData(before: Loaded | null): Promise<Loaded> {
    const [rows, newest] = await Promise.all([
      fetchReportRows(audience),
      before ? catchUpNewest(audience, before.newest) : fetchPayments(audience),
    ])
    return { rows, newest, period: before?.period, isPeriodCurrent: false }
  }

  async function fetchSales({ rows, newest: before, period }: Loaded): Promise<Loaded> {
    const newest = await catchUpNewest(audience, before)
    return {
      rows: await withNamesFor(newest.sales, rows, audience),
      newest,
      period,
      isPeriodCurrent: false,
    }
  }

  async function fetchChanged(before: Loaded, changed: number[]): Promise<Loaded> {
    const { rows, newest, period } = before
    const ids = new Set(changed)
    const found = await fetchSalesById(audience, [...ids])
    return {
      ...before,
      rows: await withNamesFor(found, rows, audience),
      newest: withChanges(newest, ids, found),
      period: period && withChanges(period, ids, found),
    }
  }

  async function fetchOutdated({ lists, sales, ids }: Outdated): Promise<Loaded> {
    if (lists || !loaded) return fetchAllData(loaded)
    if (sales || ids.length > MOST_CHANGES) return fetchSales(loaded)
    return ids.length > 0 ? fetchChanged(loaded, ids) : loaded
  }

  return {
    outdateAll: () => mark({ lists: true }),

    /** The feed brings all changes of the owner. False when none of them concerns this audience. */
    note({ changes, mayHaveMissed }: Burst): boolean {
      const ids = changes
        .flatMap((change) => [change.new, change.old] as Record<string, unknown>[])
        // Of a row as it was, the hosted backend only tells the id.
        .filter(
          (row) => row.id && ownColumns.every(([column, value]) => !(column in row) || row[column] === value),
        )
        .map((row) => Number(row.id))
      mark({ sales: mayHaveMissed, ids: [...new Set(ids)] })
      return mayHaveMissed || ids.length > 0
    },

    /** Reads what is out of date. When that fails, the rows stay as they were and the next call tries again. */
    async catchUp(): Promise<void> {
      const due = outdated
      outdated = { ids: [] }
      try {
        loaded = await fetchOutdated(due)
      } catch (error) {
        mark(due)
        throw error
      }
    },

    /** Reads more only when the period reaches back further than what is loaded. Null before the first load. */
    async findRowsFor(
      filter: ReportFilter,
      signal: AbortSignal,
      onProgress: (progress: ReadProgress) => void,
    ) {
      if (!loaded) return null
      const { rows, newest, period, isPeriodCurrent } = loaded
      if (covers(newest, filter)) return { rows, sold: newest }
      const reading = { signal, onProgress }
      if (!period || !serves(period, filter))
        loaded.period = await fetchPeriod(audience, filter, reading, period)
      else if (!isPeriodCurrent) loaded.period = await catchUpSales(audience, period, reading)
      loaded.isPeriodCurrent = true
      return { rows, sold: loaded.period! }
    },
  }
}
