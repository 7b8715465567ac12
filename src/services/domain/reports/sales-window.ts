import { format } from 'date-fns/format'

import { supabase } from '@/services/platform/supabase'
import type { ReportAudience, ReportFilter, ReportSale } from '@/types/report'

import { forIdsInTurn } from '../shared/backend-reads'

/** With its parts and lines, a page is some 400 KB: a slow link gets it within the time of one request. */
const PAGE_SIZE = 500

/** What a cheap tablet can hold and sum up. */
const MOST_SALES = 20_000

/** Every sale of an audience between two times (epoch milliseconds, both included), newest first. */
export interface SalesWindow {
  from: number
  to: number
  sales: ReportSale[]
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
const ownSales = (audience: ReportAudience, count?: 'exact') =>
  supabase
    .from('payments')
    .select(
      `id, amount, discount_amount, payment_method, api_source, payment_status, customer_id, team_member_id,
       location_id, created_at, parts:payment_parts(payment_method, network_name, amount),
       lines:payment_items(id, payment_id, variation_id, item_id, quantity, total_price, discount_amount, tax_amount)`,
      { count },
    )
    .match(ownColumnsOf(audience))
    .order('created_at', { ascending: false })
    .order('id', { ascending: false })
    .limit(PAGE_SIZE)

const timeOf = (sale: ReportSale): number => Date.parse(sale.created_at)

/** Others of the oldest one's millisecond may be missing. */
const cutWindow = (sales: ReportSale[], to: number): SalesWindow => ({
  from: timeOf(sales.at(-1)!) + 1,
  to,
  sales,
  isCut: true,
})

/** The newest 500: for most shops that is all that the short periods need. */
export async function fetchPayments(audience: ReportAudience): Promise<SalesWindow> {
  const { data: sales, error } = await ownSales(audience)
  if (error) throw error
  return sales.length < PAGE_SIZE
    ? { from: -Infinity, to: Infinity, sales, isCut: false }
    : cutWindow(sales, Infinity)
}

/** A page goes on after the last sale of the one before, so that sales made meanwhile shift nothing. */
export async function fetchPeriod(
  audience: ReportAudience,
  { startDate, endDate }: ReportFilter,
  signal: AbortSignal,
  onProgress: (progress: ReadProgress) => void,
  most = MOST_SALES,
): Promise<SalesWindow> {
  const [from, to] = [startDate.getTime(), endDate.getTime()]
  const sales: ReportSale[] = []
  let total = 0
  while (sales.length < most) {
    const last = sales.at(-1)
    // The backend's times are finer than a millisecond.
    const page = last
      ? ownSales(audience)
          .lte('created_at', last.created_at)
          .or(`created_at.lt."${last.created_at}",id.lt.${last.id}`)
      : ownSales(audience, 'exact').lt('created_at', new Date(to + 1).toISOString())
    const { data, error, count } = await page.gte('created_at', startDate.toISOString()).abortSignal(signal)
    if (error) throw error
    sales.push(...data)
    total = count ?? total
    if (data.length < PAGE_SIZE) return { from, to, sales, isCut: false }
    onProgress({ loaded: sales.length, total: Math.min(Math.max(total, sales.length), most) })
  }
  return total === sales.length ? { from, to, sales, isCut: false } : cutWindow(sales, to)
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
