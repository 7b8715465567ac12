import { format } from 'date-fns/format'
import { isSameDay } from 'date-fns/isSameDay'
import { isSameYear } from 'date-fns/isSameYear'
import { subDays } from 'date-fns/subDays'

import { groupsOf } from '@/services/domain/reports/values'
import type { TransactionRecord } from '@/types/transaction'

export type ListElement = { type: 'header'; title: string } | { type: 'item'; data: TransactionRecord }

export function formatSectionDate(date: Date, today: number): string {
  if (isSameDay(date, today)) return 'Today'
  if (isSameDay(date, subDays(today, 1))) return 'Yesterday'
  return format(date, isSameYear(date, today) ? 'EEEE, MMMM d' : 'EEEE, MMMM d, yyyy')
}

/** Each local day's header, then its sales. */
export function toDaySections(records: readonly TransactionRecord[], today: number): ListElement[] {
  const days = groupsOf(records, ({ created_at }) => new Date(created_at).toDateString())
  return [...days.values()].flatMap((sales): ListElement[] => [
    { type: 'header', title: formatSectionDate(new Date(sales[0]!.created_at), today) },
    ...sales.map((data) => ({ type: 'item' as const, data })),
  ])
}
