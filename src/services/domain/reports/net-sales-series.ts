import { addDays } from 'date-fns/addDays'
import { differenceInCalendarDays } from 'date-fns/differenceInCalendarDays'
import { differenceInDays } from 'date-fns/differenceInDays'
import { format } from 'date-fns/format'
import { startOfDay } from 'date-fns/startOfDay'

import type { ChartPeriod, ChartPoint, ReportFilter, ReportPayment } from '@/types/report'

import { netOf } from './values'

export const getNetSalesChartPeriod = ({ value }: Pick<ReportFilter, 'value'>): ChartPeriod =>
  ['today', 'yesterday'].includes(value.toLowerCase()) ? '1D' : 'custom'

interface Buckets {
  labels: string[]
  indexOf: (time: Date) => number
}

const fourHours: Buckets = {
  labels: ['12am', '4am', '8am', '12pm', '4pm', '8pm'],
  indexOf: (time) => Math.floor(time.getHours() / 4),
}

/** About one bucket a week, from 4 to 12 of them, but none that begins after the end. */
function wholeDays(start: Date, end: Date): Buckets {
  const wanted = Math.min(Math.max(Math.ceil(differenceInDays(end, start) / 7), 4), 12)
  const dates = differenceInCalendarDays(end, start) + 1
  const span = Math.ceil(dates / wanted)
  const count = Math.ceil(dates / span)
  const days = Array.from({ length: count + 1 }, (_, index) => addDays(startOfDay(start), index * span))
  const edges = days.map(Number)
  return {
    labels: days.slice(0, count).map((day) => format(day, 'MMM d')),
    indexOf: (time) => edges.findIndex((edge) => time.getTime() < edge) - 1,
  }
}

/** Takes payments as `beforeDiscount` gives them. */
export function createNetChartDataFromPayments(
  payments: readonly ReportPayment[],
  period: ChartPeriod,
  start?: Date,
  end?: Date,
): ChartPoint[] {
  const buckets = period === '1D' ? fourHours : start && end && wholeDays(start, end)
  if (!buckets) return []
  const points = buckets.labels.map((label) => ({ label, value: 0 }))
  for (const payment of payments) {
    const point = points[buckets.indexOf(new Date(payment.created_at))]
    if (point) point.value += netOf(payment)
  }
  return points
}
