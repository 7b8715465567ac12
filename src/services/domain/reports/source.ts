import type { Burst } from '@/services/platform/change-feed'
import type { ReportAudience, ReportFilter, ReportRows, ReportSale } from '@/types/report'

import { fetchReportRows, withNamesFor } from './reads'
import {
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

interface Held {
  rows: ReportRows
  newest: SalesWindow
  /** The last period that reached back further. */
  period?: SalesWindow
}

interface Outdated {
  everything?: boolean
  allSales?: boolean
  newestSales?: boolean
  ids: number[]
}

/** Beyond this, as after a register's day offline, pages are cheaper than lists of ids. */
const MOST_CHANGES = 500

const idsOf = (sales: ReportSale[]) => new Set(sales.map(({ id }) => id))

/** The rows of one audience, and what of them is out of date. Its two reads must not run at the same time. */
export function createReportSource(audience: ReportAudience) {
  const ownColumns = Object.entries(ownColumnsOf(audience))
  let held: Held | null = null
  let outdated: Outdated = { ids: [] }

  const mark = ({ everything, allSales, newestSales, ids = [] }: Partial<Outdated>) => {
    outdated = {
      everything: outdated.everything || everything,
      allSales: outdated.allSales || allSales,
      newestSales: outdated.newestSales || newestSales,
      ids: [...outdated.ids, ...ids],
    }
  }

  async function fetchAllData(): Promise<Held> {
    const [rows, newest] = await Promise.all([fetchReportRows(audience), fetchPayments(audience)])
    return { rows, newest }
  }

  async function fetchNewest({ rows, newest: before, period }: Held): Promise<Held> {
    const newest = await fetchPayments(audience)
    const known = idsOf(before.sales)
    const added = newest.sales.filter(({ id }) => !known.has(id))
    return {
      rows: await withNamesFor(added, rows, audience),
      newest,
      period: period && withChanges(period, idsOf(newest.sales), newest.sales),
    }
  }

  async function fetchChanged({ rows, newest, period }: Held, ids: Set<number>): Promise<Held> {
    const found = await fetchSalesById(audience, [...ids])
    return {
      rows: await withNamesFor(found, rows, audience),
      newest: withChanges(newest, ids, found),
      period: period && withChanges(period, ids, found),
    }
  }

  async function fetchOutdated({ everything, allSales, newestSales, ids }: Outdated): Promise<Held> {
    if (everything || !held) return fetchAllData()
    if (allSales || ids.length > MOST_CHANGES) return fetchNewest({ ...held, period: undefined })
    const fresh = newestSales ? await fetchNewest(held) : held
    return ids.length > 0 ? fetchChanged(fresh, new Set(ids)) : fresh
  }

  return {
    outdateAll: () => mark({ everything: true }),

    /** The feed can only be narrowed to the owner. False when nothing in the burst concerns this audience. */
    note({ changes, mayHaveMissed }: Burst, isFirst: boolean): boolean {
      const ids = changes
        .flatMap((change) => [change.new, change.old] as Record<string, unknown>[])
        // Under row rules the hosted backend tells only the id of a row as it was.
        .filter(
          (row) => row.id && ownColumns.every(([column, value]) => !(column in row) || row[column] === value),
        )
        .map((row) => Number(row.id))
      // Before its first burst the feed has missed only the moment since the load, later a whole outage.
      mark({ newestSales: mayHaveMissed, allSales: mayHaveMissed && !isFirst, ids: [...new Set(ids)] })
      return mayHaveMissed || ids.length > 0
    },

    /** Reads what is out of date. When that fails, the rows stay as they were and the next call tries again. */
    async catchUp(): Promise<void> {
      const due = outdated
      outdated = { ids: [] }
      try {
        held = await fetchOutdated(due)
      } catch (error) {
        mark(due)
        throw error
      }
    },

    /** Reads on only when the period reaches back further than what is held. Null before the first load. */
    async findRowsFor(
      filter: ReportFilter,
      signal: AbortSignal,
      onProgress: (progress: ReadProgress) => void,
    ) {
      if (!held) return null
      const { rows, newest } = held
      if (covers(newest, filter)) return { rows, sold: newest }
      if (!held.period || !serves(held.period, filter)) {
        held.period = await fetchPeriod(audience, filter, signal, onProgress)
      }
      return { rows, sold: held.period }
    },
  }
}
