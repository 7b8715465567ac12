import { format } from 'date-fns/format'

import { supabase } from '@/services/platform/supabase'
import type { ReportAudience, ReportFilter, ReportSale } from '@/types/report'

import { forIdsInTurn } from '../shared/backend-reads'
import { fetchSalesMarks, groupByDay, listChangedDays, type SalesMarks, spansOf } from './sales-marks'

/** With its parts and lines, a page is some 400 KB: a slow link gets it within the time of one request. */
const PAGE_SIZE = 500

/** What a cheap tablet can hold and sum up. */
const MOST_SALES = 20_000

/** Every sale of an audience between two times (epoch milliseconds, both included), newest first. */
export interface SalesWindow {
  from: number
  to: number
  sales: ReportSale[]
  /** Asked for before the sales were read. Those of a day that has none are read again. */
  marks: SalesMarks
  /** More was asked for than is read: `from` is where the reading stopped. */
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

/** The one request for sales. Lines come with their payment: never without it, and never anybody else's. */
const ownSales = (audience: ReportAudience) =>
  supabase
    .from('payments')
    .select(
      `id, amount, discount_amount, payment_method, api_source, payment_status, customer_id, team_member_id,
       location_id, created_at, parts:payment_parts(payment_method, network_name, amount),
       lines:payment_items(id, payment_id, variation_id, item_id, quantity, total_price, discount_amount, tax_amount)`,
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

/** Others of the oldest one's millisecond may be missing. */
const afterOldest = (sales: ReportSale[]): number => timeOf(sales.at(-1)!) + 1

/** A page goes on after the last sale of the one before, so that sales made meanwhile shift nothing. */
async function* readPages(
  audience: ReportAudience,
  { from, to }: Pick<SalesWindow, 'from' | 'to'>,
  signal?: AbortSignal,
) {
  for (let last: ReportSale | undefined; ;) {
    // The backend's times are finer than a millisecond.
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
  const held = await groupByDay(window.sales)
  const changed = listChangedDays(held, window.marks, marks)
  if (changed.length === 0) return { ...window, marks }
  for (const day of changed) held.delete(day)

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

  // One that was moved to another day meanwhile is there twice.
  const ids = new Set(found.map(({ id }) => id))
  const fresh = await groupByDay(found)
  const days = [...new Set([...held.keys(), ...fresh.keys()])].sort((one, other) => other - one)
  const sales = days.flatMap((day) => fresh.get(day) ?? held.get(day)!.filter(({ id }) => !ids.has(id)))
  if (found.length < most || found.length >= total) return { ...window, sales, marks }
  const from = afterOldest(found)
  return { ...window, from, sales: sales.filter((sale) => timeOf(sale) >= from - 1), marks, isCut: true }
}

/** Of more, as after weeks in front of the same report, only the newest 500 are kept. */
const MOST_NEWEST = 2000

export async function catchUpNewest(audience: ReportAudience, before: SalesWindow): Promise<SalesWindow> {
  const newest = await catchUpSales(audience, before, { most: MOST_NEWEST })
  if (newest.sales.length <= MOST_NEWEST) return newest
  const sales = newest.sales.slice(0, PAGE_SIZE)
  return { ...newest, from: afterOldest(sales), sales, isCut: true }
}

/** Reads only what `known`, the period of before, lacks of it: "This Year" is a day longer every morning. */
export const fetchPeriod = (
  audience: ReportAudience,
  { startDate, endDate }: ReportFilter,
  reading?: Reading,
  known?: SalesWindow,
): Promise<SalesWindow> => {
  const [from, to] = [startDate.getTime(), endDate.getTime()]
  const isMeant = (sale: ReportSale) => timeOf(sale) >= from && timeOf(sale) <= to
  const { sales = [], marks = {} } = known ?? {}
  return catchUpSales(audience, { from, to, sales: sales.filter(isMeant), marks, isCut: false }, reading)
}

/** Those of them that still exist, and are still this audience's. */
export async function fetchSalesById(
  audience: ReportAudience,
  ids: readonly number[],
): Promise<ReportSale[]> {
  const answers = await forIdsInTurn(ids.map(String), (some) =>
    ownSales(audience).in('id', some.map(Number)).throwOnError(),
  )
  return answers.flatMap(({ data }) => data)
}

/** `found` is what has become of the changed sales: a backdated one leaves one window and enters another. */
export function withChanges(
  held: SalesWindow,
  changedIds: ReadonlySet<number>,
  found: ReportSale[],
): SalesWindow {
  const sales = held.sales.filter((sale) => !changedIds.has(sale.id))
  for (const sale of found) {
    const time = timeOf(sale)
    if (time < held.from || time > held.to) continue
    const next = sales.findIndex((other) => timeOf(other) <= time)
    sales.splice(next < 0 ? sales.length : next, 0, sale)
  }
  return { ...held, sales }
}

export const covers = ({ from, to }: SalesWindow, { startDate, endDate }: ReportFilter): boolean =>
  from <= startDate.getTime() && to >= endDate.getTime()

/** For a window that `fetchPeriod` gave: reading this period would bring nothing more. */
export const serves = (held: SalesWindow, filter: ReportFilter): boolean =>
  covers(held, filter) || (held.isCut && held.to === filter.endDate.getTime())

/** Null when the figures cover the whole period. */
export function coverageNoteOf(
  held: SalesWindow,
  filter: ReportFilter,
  hasBackendTotals: boolean,
): string | null {
  if (covers(held, filter)) return null
  const since = format(held.from, 'MMM dd, yyyy HH:mm')
  const part = `only the newest ${held.sales.length.toLocaleString('en-US')} payments, from ${since} on.`
  return hasBackendTotals
    ? `Totals cover the whole period. Details cover ${part}`
    : `Totals and details cover ${part}`
}
