import { addDays } from 'date-fns/addDays'
import { format } from 'date-fns/format'
import { startOfDay } from 'date-fns/startOfDay'

import { supabase } from '@/services/platform/supabase'
import type { ReportAudience, ReportFilter, ReportSale } from '@/types/report'

import { forIdsInTurn } from '../shared/backend-reads'
import { fetchSalesMarks, groupByDay, listChangedDays, type SalesMarks, spansOf } from './sales-marks'

/** With its parts and lines, a page is some 400 KB: a slow link gets it within the time of one request. */
const PAGE_SIZE = 500

/** What a cheap tablet can hold and sum up. */
const MOST_SALES = 60_000

/** Every sale of an audience between two times (epoch milliseconds, both included), newest first. */
export interface SalesWindow {
  from: number
  to: number
  sales: ReportSale[]
  /** Asked for before the sales were read. The sales of a day without marks are read again. */
  marks: SalesMarks
  /** There were too many sales to read them all: `from` is where the reading stopped. */
  isCut: boolean
}

export interface ReadProgress {
  loaded: number
  total: number
}

/** The columns that a payment of this audience has. */
export const ownColumnsOf = ({
  userId,
  locationId,
  onlyMemberId,
}: ReportAudience): Record<string, string> => ({
  user_id: userId,
  ...(locationId && { location_id: locationId }),
  ...(onlyMemberId && { team_member_id: onlyMemberId }),
})

/**
 * All sales are read by this request. Lines are only read with their payment, so never without it, and never anybody
 * else's. The fee of a web order is no item: its name is stored as an option, and counts when there is no item.
 */
const ownSales = (audience: ReportAudience) =>
  supabase
    .from('payments')
    .select(
      `id, amount, discount_amount, payment_method, api_source, payment_status, customer_id, team_member_id,
       location_id, created_at, parts:payment_parts(payment_method, network_name, amount),
       lines:payment_items(id, payment_id, variation_id, item_id, quantity, total_price, discount_amount, tax_amount,
         name:modifiers->0->>name)`,
    )
    .match(ownColumnsOf(audience))
    .order('created_at', { ascending: false })
    .order('id', { ascending: false })
    .limit(PAGE_SIZE)

const timeOf = (sale: ReportSale): number => Date.parse(sale.created_at)

/** The newest 500: for most shops that is all that the short periods need. */
export async function fetchPayments(audience: ReportAudience): Promise<SalesWindow> {
  const { data: sales, error } = await ownSales(audience)
  if (error) throw error
  const isCut = sales.length === PAGE_SIZE
  return { from: isCut ? afterOldest(sales) : -Infinity, to: Infinity, sales, marks: {}, isCut }
}

/** Just after the oldest sale: others of the same millisecond may be missing. */
const afterOldest = (sales: ReportSale[]): number => timeOf(sales.at(-1)!) + 1

/** Each page begins after the last sale of the one before, so that sales made meanwhile shift nothing. */
async function* readPages(
  audience: ReportAudience,
  { from, to }: Pick<SalesWindow, 'from' | 'to'>,
  signal?: AbortSignal,
) {
  for (let last: ReportSale | undefined; ;) {
    // The last sale's time goes back as text, because it is finer than a millisecond.
    let page = last
      ? ownSales(audience)
          .lte('created_at', last.created_at)
          .or(`created_at.lt."${last.created_at}",id.lt.${last.id}`)
      : ownSales(audience)
    if (!last && to < Infinity) page = page.lt('created_at', new Date(to + 1).toISOString())
    if (from > -Infinity) page = page.gte('created_at', new Date(from).toISOString())
    const { data, error } = await (signal ? page.abortSignal(signal) : page)
    if (error) throw error
    yield data
    if (data.length < PAGE_SIZE) return
    last = data.at(-1)
  }
}

interface Reading {
  signal?: AbortSignal
  onProgress?: (progress: ReadProgress) => void
  most?: number
}

/** The same span with the sales that the backend has now. Only days that have changed are read. */
export async function catchUpSales(
  audience: ReportAudience,
  window: SalesWindow,
  { signal, onProgress, most = MOST_SALES }: Reading = {},
): Promise<SalesWindow> {
  const marks = await fetchSalesMarks(audience, window.from, window.to)
  const loaded = await groupByDay(window.sales)
  const changed = listChangedDays(loaded, window.marks, marks)
  if (changed.length === 0) return { ...window, marks }
  for (const day of changed) loaded.delete(day)

  const total = changed.reduce((sum, day) => sum + (marks[day]?.[0] ?? 0), 0)
  const found: ReportSale[] = []
  for (const { from, to } of spansOf(changed, marks)) {
    const span = { from: Math.max(from, window.from), to: Math.min(to, window.to) }
    for await (const page of readPages(audience, span, signal)) {
      found.push(...page)
      if (found.length >= most) break
      if (found.length < total) onProgress?.({ loaded: found.length, total: Math.min(total, most) })
    }
    if (found.length >= most) break
  }

  // A sale that was moved to another day would otherwise be there twice.
  const ids = new Set(found.map(({ id }) => id))
  const fresh = await groupByDay(found)
  const days = [...new Set([...loaded.keys(), ...fresh.keys()])].sort((one, other) => other - one)
  const sales = days.flatMap((day) => fresh.get(day) ?? loaded.get(day)!.filter(({ id }) => !ids.has(id)))
  if (found.length < most || found.length >= total) return { ...window, sales, marks }
  const from = afterOldest(found)
  return { ...window, from, sales: sales.filter((sale) => timeOf(sale) >= from - 1), marks, isCut: true }
}

/** When a report that stays open for weeks has more, only the newest 500 stay loaded. */
const MOST_NEWEST = 2000

export async function catchUpNewest(audience: ReportAudience, before: SalesWindow): Promise<SalesWindow> {
  const newest = await catchUpSales(audience, before, { most: MOST_NEWEST })
  if (newest.sales.length <= MOST_NEWEST) return newest
  const sales = newest.sales.slice(0, PAGE_SIZE)
  return { ...newest, from: afterOldest(sales), sales, isCut: true }
}

/** Reads only what `previous` lacks: "This Year" is a day longer every morning. */
export const fetchPeriod = (
  audience: ReportAudience,
  { startDate, endDate }: ReportFilter,
  reading?: Reading,
  previous?: SalesWindow,
): Promise<SalesWindow> => {
  const [from, to] = [startDate.getTime(), endDate.getTime()]
  const isMeant = (sale: ReportSale) => timeOf(sale) >= from && timeOf(sale) <= to
  const { sales = [], marks = {} } = previous ?? {}
  return catchUpSales(audience, { from, to, sales: sales.filter(isMeant), marks, isCut: false }, reading)
}

/** Only sales that still exist, and still are this audience's. */
export async function fetchSalesById(
  audience: ReportAudience,
  ids: readonly number[],
): Promise<ReportSale[]> {
  const answers = await forIdsInTurn(ids.map(String), (some) =>
    ownSales(audience).in('id', some.map(Number)).throwOnError(),
  )
  return answers.flatMap(({ data }) => data)
}

/** `found` are the changed sales as they are now. One with a new date may leave this window, or enter it. */
export function withChanges(
  window: SalesWindow,
  changedIds: ReadonlySet<number>,
  found: ReportSale[],
): SalesWindow {
  const sales = window.sales.filter((sale) => !changedIds.has(sale.id))
  for (const sale of found) {
    const time = timeOf(sale)
    if (time < window.from || time > window.to) continue
    const next = sales.findIndex((other) => timeOf(other) <= time)
    sales.splice(next < 0 ? sales.length : next, 0, sale)
  }
  return { ...window, sales }
}

export const covers = ({ from, to }: SalesWindow, { startDate, endDate }: ReportFilter): boolean =>
  from <= startDate.getTime() && to >= endDate.getTime()

/** Charts begin here: days that are not loaded, or only in part, would look like bad ones. */
export const firstWholeDayOf = ({ from }: SalesWindow, { startDate }: ReportFilter): Date =>
  from <= startDate.getTime() ? startDate : addDays(startOfDay(from), 1)

/** For a window of `fetchPeriod`: false when reading this period could bring more. */
export const serves = (window: SalesWindow, filter: ReportFilter): boolean =>
  covers(window, filter) || (window.isCut && window.to === filter.endDate.getTime())

/** Null when the figures cover the whole period. */
export function coverageNoteOf(
  window: SalesWindow,
  filter: ReportFilter,
  hasBackendTotals: boolean,
): string | null {
  if (covers(window, filter)) return null
  const since = format(window.from, 'MMM dd, yyyy HH:mm')
  const part = `only the newest ${window.sales.length.toLocaleString('en-US')} payments, from ${since} on.`
  return hasBackendTotals
    ? `Totals cover the whole period. Details cover ${part}`
    : `Totals and details cover ${part}`
}
