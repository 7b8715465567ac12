import { format } from 'date-fns/format'
import { isSameDay } from 'date-fns/isSameDay'
import { isSameYear } from 'date-fns/isSameYear'
import { subDays } from 'date-fns/subDays'

import { groupsOf } from '@/services/domain/reports/values'
import { backendNow } from '@/services/platform/backend-clock'
import type { TransactionRecord } from '@/types/transaction'

export type ListElement = { type: 'header'; title: string } | { type: 'item'; data: TransactionRecord }

export function formatSectionDate(date: Date, now: Date): string {
  if (isSameDay(date, now)) return 'Today'
  if (isSameDay(date, subDays(now, 1))) return 'Yesterday'
  return format(date, isSameYear(date, now) ? 'EEEE, MMMM d' : 'EEEE, MMMM d, yyyy')
}

/** Each local day's header, then its sales. */
export function toDaySections(records: readonly TransactionRecord[], now = backendNow()): ListElement[] {
  const days = groupsOf(records, ({ created_at }) => new Date(created_at).toDateString())
  return [...days.values()].flatMap((sales): ListElement[] => [
    { type: 'header', title: formatSectionDate(new Date(sales[0]!.created_at), now) },
    ...sales.map((data) => ({ type: 'item' as const, data })),
  ])
}
