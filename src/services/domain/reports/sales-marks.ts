import { z } from 'zod'

import { supabase } from '@/services/platform/supabase'
import type { ReportAudience, ReportSale } from '@/types/report'
import { forEachInSlices } from '@/utils/in-slices'

const DAY_MS = 86_400_000

/**
 * What the backend has of each day, by day of UTC since 1970: how many sales, how many rows with their lines and parts,
 * and a sum that changes with any of these rows.
 */
export type SalesMarks = Record<string, [sales: number, entries: number, versions: number]>

const salesMarks: z.ZodType<SalesMarks> = z.record(z.string(), z.tuple([z.number(), z.number(), z.number()]))

const instantOf = (time: number) => (Number.isFinite(time) ? new Date(time).toISOString() : String(time))

/** A few bytes for each day. Both ends are included. */
export async function fetchSalesMarks(
  { userId, locationId, onlyMemberId }: ReportAudience,
  from: number,
  to: number,
): Promise<SalesMarks> {
  const { data } = await supabase
    .rpc('get_sales_marks', {
      p_user_id: userId,
      p_start: instantOf(from),
      p_end: instantOf(to + 1),
      p_location_id: locationId,
      p_member_id: onlyMemberId,
    })
    .throwOnError()
  return salesMarks.parse(data)
}

export type SalesByDay = Map<number, ReportSale[]>

/** The sales of a day stay in their order. */
export async function groupByDay(sales: readonly ReportSale[]): Promise<SalesByDay> {
  const days: SalesByDay = new Map()
  await forEachInSlices(sales, (sale) => {
    const day = Math.floor(Date.parse(sale.created_at) / DAY_MS)
    const ofDay = days.get(day)
    if (ofDay) ofDay.push(sale)
    else days.set(day, [sale])
  })
  return days
}

const countEntries = (sales: readonly ReportSale[] = []) =>
  sales.reduce((sum, { lines, parts }) => sum + 1 + lines.length + parts.length, 0)

/**
 * The days on which the loaded sales are not those of the backend. `before` are the marks from before they were loaded.
 * Comparing `versions` is not enough: a sale may have been made and loaded after `before`, and deleted since. Then more
 * rows are loaded than the backend has.
 */
export const listChangedDays = (loaded: SalesByDay, before: SalesMarks, marks: SalesMarks): number[] =>
  [...new Set([...loaded.keys(), ...Object.keys(marks).map(Number)])].filter((day) => {
    const [, entries = 0, versions] = marks[day] ?? []
    return countEntries(loaded.get(day)) !== entries || before[day]?.[2] !== versions
  })

/** The latest first, both ends included. Days without sales do not interrupt a span. */
export function spansOf(days: readonly number[], marks: SalesMarks): { from: number; to: number }[] {
  const spans: { from: number; to: number }[] = []
  const marked = Object.keys(marks).map(Number)
  let isOpen = false
  for (const day of marked.sort((one, other) => other - one)) {
    const [from, to] = [day * DAY_MS, (day + 1) * DAY_MS - 1]
    const isMeant = days.includes(day)
    if (isMeant && isOpen) spans.at(-1)!.from = from
    else if (isMeant) spans.push({ from, to })
    isOpen = isMeant
  }
  return spans
}
