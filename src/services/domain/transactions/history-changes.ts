import type { TransactionRecord } from '@/types/transaction'

import { fetchTransactionsById, listVersions } from './backend-sales'
import { type HistoryFilter, type HistoryPage, nextOffsetOf } from './history'
import { listWaitingSales } from './device-sales'

/** Beyond this, reading the pages again costs less. */
const MOST_CHANGES = 100

export interface HistoryChanges {
  ids: ReadonlySet<number>
  /** Those of them that still belong to the list. */
  found: TransactionRecord[]
  waiting: TransactionRecord[]
}

const loadedOf = (pages: HistoryPage[]) => pages.flatMap(({ payments }) => payments)
const hasMore = (pages: HistoryPage[]) => nextOffsetOf(pages.at(-1)!) !== undefined

/** The loaded sales that have changed on the backend since, and the new ones among them. */
async function findChangedIds(filter: HistoryFilter, pages: HistoryPage[]): Promise<number[]> {
  const loaded = new Map(loadedOf(pages).map(({ id, updated_at }) => [id, updated_at]))
  const oldest = hasMore(pages) ? loadedOf(pages).at(-1)?.created_at : undefined
  const current = new Map((await listVersions(filter, oldest)).map(({ id, updated_at }) => [id, updated_at]))
  const changed = [...current].filter(([id, version]) => loaded.get(id) !== version).map(([id]) => id)
  return [...changed, ...[...loaded.keys()].filter((id) => !current.has(id))]
}

/**
 * Reads these sales again and, when other changes may have been missed, all that changed among the loaded ones. Null
 * when that is too much.
 */
export async function readChanges(
  filter: HistoryFilter,
  pages: HistoryPage[],
  { ids, mayHaveMissed }: { ids: number[]; mayHaveMissed: boolean },
): Promise<HistoryChanges | null> {
  // This is read first: a sale that is sent in between is then found twice, not never.
  const waiting = await listWaitingSales(filter)
  const changed = new Set([...ids, ...(mayHaveMissed ? await findChangedIds(filter, pages) : [])])
  if (changed.size > MOST_CHANGES) return null
  return {
    ids: changed,
    found: changed.size > 0 ? await fetchTransactionsById(filter, [...changed]) : [],
    waiting,
  }
}

const isNewer = (one: TransactionRecord, other: TransactionRecord): boolean =>
  (Date.parse(one.created_at) - Date.parse(other.created_at) || one.id - other.id) > 0

/**
 * The pages as the backend would answer them now, except for their lengths. The next page follows where the last one
 * ends.
 */
export function withChanges(pages: HistoryPage[], { ids, found, waiting }: HistoryChanges): HistoryPage[] {
  const isOpen = hasMore(pages)
  const seen = new Set(ids)
  const lists = pages.map(({ payments }) =>
    // After a new sale, the next page that was read begins with the last sale of the page before.
    payments.filter(({ id }) => !seen.has(id) && seen.add(id)),
  )
  for (const sale of found) {
    const list = lists.find((payments) => payments.some((other) => isNewer(sale, other)))
    if (list)
      list.splice(
        list.findIndex((other) => isNewer(sale, other)),
        0,
        sale,
      )
    else if (!isOpen) lists.at(-1)!.push(sale)
  }
  let offset = 0
  return lists.map((payments, index) => {
    const start = offset
    offset += payments.length
    const isLast = index === lists.length - 1
    return {
      payments,
      offset: start,
      totalCount: offset + Number(!isLast || isOpen),
      waiting: index === 0 ? waiting : undefined,
    }
  })
}
