import { z } from 'zod'

import { supabase } from '@/services/platform/supabase'
import type { ReportAudience, ReportSale } from '@/types/report'
import { forEachInSlices } from '@/utils/in-slices'

const DAY_MS = 86_400_000

/** By day of UTC, counted from 1970: how many sales, how many rows with their lines and parts, and their versions. */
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

/** Each day's in their order. */
export async function groupByDay(sales: readonly ReportSale[]): Promise<SalesByDay> {
  const days: SalesByDay = new Map()
  await forEachInSlices(sales, (sale) => {
    const day = Math.floor(Date.parse(sale.created_at) / DAY_MS)
    const known = days.get(day)
    if (known) known.push(sale)
    else days.set(day, [sale])
  })
  return days
}

const countEntries = (sales: readonly ReportSale[] = []) =>
  sales.reduce((sum, { lines, parts }) => sum + 1 + lines.length + parts.length, 0)

/**
 * The days on which the held sales are not those that the marks tell of. `before` was asked for before they were read.
 * Equal versions alone would not do: a sale may have come after that, been read, and be gone again. Then more rows are
 * held than the backend has.
 */
export const listChangedDays = (held: SalesByDay, before: SalesMarks, marks: SalesMarks): number[] =>
  [...new Set([...held.keys(), ...Object.keys(marks).map(Number)])].filter((day) => {
    const [, entries = 0, versions] = marks[day] ?? []
    return countEntries(held.get(day)) !== entries || before[day]?.[2] !== versions
  })

/** The latest first, both ends included. Days without sales do not part their neighbours. */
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
