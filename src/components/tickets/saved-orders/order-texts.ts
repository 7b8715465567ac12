import { TZDate } from '@date-fns/tz'
import { differenceInDays } from 'date-fns/differenceInDays'
import { format } from 'date-fns/format'

import type { Ticket } from '@/types/ticket'

const DAY_AND_TIME = 'd MMM, HH:mm'

export const receiptTitle = ({ id }: Pick<Ticket, 'id'>) => `Receipt #${id.slice(0, 4).toUpperCase()}`

export const orderTitle = (order: Ticket) =>
  order.customer_id ? (order.customer_name ?? '') : receiptTitle(order)

export function formatOrderTime(createdAt: string, now: Date): string {
  const days = differenceInDays(now, createdAt)
  return days < 7 ? `${days} days ago at ${format(createdAt, 'HH:mm')}` : format(createdAt, DAY_AND_TIME)
}

/** As an offset, which never changes there: the library may not resolve a zone's name on Android's engine. */
const EAST_AFRICA = '+03:00'

/** The text names its zone, so the time is that zone's wherever the register stands. */
export const formatCompletion = (moment: string) =>
  `Completed ${format(new TZDate(moment, EAST_AFRICA), DAY_AND_TIME)} EAT`
