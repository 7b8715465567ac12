import { backendNow } from '@/services/platform/backend-clock'
import type { OnlineOrder } from '@/types/online-order'

const HOUR_MS = 3_600_000

const timeFormat = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
})

/** "Placed Dec 27, 21:14" from an hour on: the order may have waited for its location to open. */
export function whenPlaced(
  { created_at }: Pick<OnlineOrder, 'created_at'>,
  now = +backendNow(),
): string | null {
  const placed = Date.parse(created_at)
  return now - placed >= HOUR_MS ? `Placed ${timeFormat.format(placed)}` : null
}
