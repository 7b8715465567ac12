import { format } from 'date-fns/format'

import type { Ticket } from '@/types/ticket'

export interface DayHeader {
  /** The day: a key among the ids of the orders. */
  id: string
  title: string
  total: number
}

export const isDayHeader = (row: DayHeader | Ticket): row is DayHeader => 'title' in row

/** The rows of one list: each local day's header, then its orders. Expects the newest order first. */
export function processSectionedData(orders: readonly Ticket[]): (DayHeader | Ticket)[] {
  const days = new Map<string, Ticket[]>()
  for (const order of orders) {
    const day = format(order.created_at, 'dd MMM yyyy')
    if (!days.has(day)) days.set(day, [])
    days.get(day)?.push(order)
  }
  return [...days].flatMap(([day, ofDay]) => {
    const total = ofDay.reduce((sum, order) => sum + order.total_amount, 0)
    return [{ id: day, title: `${day} (${ofDay.length})`, total }, ...ofDay]
  })
}
