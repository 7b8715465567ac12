import { backendNow } from '@/services/platform/backend-clock'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { supabase } from '@/services/platform/supabase'
import { resetAtSignOut } from '@/store/account-stores'
import type { OnlineOrder, OnlineOrderFilter, OnlineOrderStatus } from '@/types/online-order'
import { codeOf } from '@/utils/errors'

import { type PaidOrderRow, toPaidOrder } from './records'
import { OnlineOrderMovedOn } from './refusals'

const selectOrders = () =>
  supabase
    .from('menu_order_inquiries')
    .select('*, payments:menu_order_payments(*)')
    .order('created_at', { referencedTable: 'payments' })

/** A location's orders as they were last read. The next read asks only for what has changed. */
interface Copy {
  /** The owner and the location. */
  key: string
  /** Where the backend's next answer has to begin. */
  next: string
  orders: OnlineOrder[]
}

let copy: Copy | null = null

/** Makes the next read ask for all orders: the backend does not report deleted ones as changes. */
export const forgetOnlineOrders = (): void => void (copy = null)
resetAtSignOut(forgetOnlineOrders)

/** One read at a time, so that an older answer never comes last. */
const inTurn = createTaskQueue()

const isListedAt =
  (locationId?: string | null) =>
  ({ location_id, sold_at }: OnlineOrder) =>
    !locationId ||
    location_id === locationId ||
    (location_id === null && (sold_at.length === 0 || sold_at.includes(locationId)))

const newestFirst = (a: OnlineOrder, b: OnlineOrder) => Date.parse(b.created_at) - Date.parse(a.created_at)

async function readOrders(
  ownerId: string,
  locationId?: string | null,
  { dateFrom, dateTo }: OnlineOrderFilter = {},
): Promise<OnlineOrder[]> {
  let query = selectOrders().eq('business_owner_id', ownerId)
  if (locationId) query = query.or(`location_id.eq.${locationId},location_id.is.null`)
  if (dateFrom) query = query.gte('created_at', dateFrom)
  if (dateTo) query = query.lte('created_at', dateTo)
  const { data } = await query.order('created_at', { ascending: false }).throwOnError()
  return data.map(toPaidOrder).filter(isListedAt(locationId))
}

async function readChanges(ownerId: string, locationId?: string | null): Promise<OnlineOrder[]> {
  const key = `${ownerId} ${locationId}`
  const before = copy?.key === key ? copy : null
  const request = { p_location_id: locationId, p_since: before?.next }
  const { data, error } = await supabase.rpc('online_orders', request)
  // A backend that has not been updated yet
  if (codeOf(error) === 'PGRST202') return readOrders(ownerId, locationId)
  if (error) throw error
  const { next, orders } = data as unknown as { next: string; orders: PaidOrderRow[] }
  const changed = orders.map(toPaidOrder)
  const changedIds = new Set(changed.map(({ id }) => id))
  const unchanged = before?.orders.filter(({ id }) => !changedIds.has(id)) ?? []
  copy = { key, next, orders: [...changed.filter(isListedAt(locationId)), ...unchanged].sort(newestFirst) }
  return copy.orders
}

/** Newest first, each with its latest payment. Every register asks for this list twice a minute. */
export const getOnlineOrders = (
  ownerId: string,
  locationId?: string | null,
  filter: OnlineOrderFilter = {},
): Promise<OnlineOrder[]> =>
  filter.dateFrom || filter.dateTo
    ? readOrders(ownerId, locationId, filter)
    : inTurn(() => readChanges(ownerId, locationId))

/** As it is now. */
export const fetchOnlineOrder = async (orderId: string): Promise<OnlineOrder> =>
  toPaidOrder((await selectOrders().eq('id', orderId).single().throwOnError()).data)

/** An order that has left the status in which it was `seen` refuses with `OnlineOrderMovedOn`. */
export async function updateOnlineOrderStatus(
  orderId: string,
  status: OnlineOrderStatus,
  seen?: OnlineOrderStatus,
): Promise<true> {
  const now = backendNow().toISOString()
  const changes = {
    status,
    updated_at: now,
    ...(status === 'ACKNOWLEDGED' && { acknowledged_at: now }),
    ...(status === 'FULFILLED' && { fulfilled_at: now }),
    ...(status === 'CANCELLED' && { cancelled_at: now }),
  }
  const update = supabase.from('menu_order_inquiries').update(changes).eq('id', orderId)
  // A first try may have set the new status already, and its answer been lost.
  const { data } = await (seen ? update.in('status', [seen, status]) : update).select('id').throwOnError()
  if (data.length > 0) return true
  // A write that reached no order must not pass for a success.
  throw new OnlineOrderMovedOn((await fetchOnlineOrder(orderId)).status)
}
