import { forIdsInTurn } from '@/services/domain/shared/backend-reads'
import { backendNow } from '@/services/platform/backend-clock'
import { supabase } from '@/services/platform/supabase'
import type { OnlineOrder, OnlineOrderFilter, OnlineOrderStatus } from '@/types/online-order'

import { toOnlineOrder, toOnlineOrderPayment } from './records'
import { OnlineOrderMovedOn } from './refusals'

/** By order. Of several tries to pay, the latest counts. */
async function readPayments(orderIds: string[]) {
  const answers = await forIdsInTurn(orderIds, (ids) =>
    supabase
      .from('menu_order_payments')
      .select('inquiry_id, payment_method, status, reference, provider, amount, paid_at')
      .in('inquiry_id', ids)
      .order('created_at')
      .throwOnError(),
  )
  const rows = answers.flatMap(({ data }) => data)
  return new Map(rows.map((row) => [row.inquiry_id, toOnlineOrderPayment(row)]))
}

/** Newest first, and no more than the 1000 of one answer: every register asks for this list twice a minute. */
export async function getOnlineOrders(
  ownerId: string,
  locationId?: string | null,
  { dateFrom, dateTo }: OnlineOrderFilter = {},
): Promise<OnlineOrder[]> {
  let query = supabase.from('menu_order_inquiries').select().eq('business_owner_id', ownerId)
  if (locationId) query = query.or(`location_id.eq.${locationId},location_id.is.null`)
  if (dateFrom) query = query.gte('created_at', dateFrom)
  if (dateTo) query = query.lte('created_at', dateTo)
  const { data } = await query.order('created_at', { ascending: false }).throwOnError()
  const orders = data
    .map(toOnlineOrder)
    .filter(({ sold_at }) => !locationId || sold_at.length === 0 || sold_at.includes(locationId))
  const payments = await readPayments(orders.map(({ id }) => id)).catch((error) => {
    console.warn('[OnlineOrderService] Failed to load online order payment metadata', error)
  })
  return payments ? orders.map((order) => ({ ...order, payment: payments.get(order.id) ?? null })) : orders
}

/** As it is now. Fails when its payment cannot be read, for money is booked by it. */
export async function fetchOnlineOrder(orderId: string): Promise<OnlineOrder> {
  const [{ data }, payments] = await Promise.all([
    supabase.from('menu_order_inquiries').select().eq('id', orderId).single().throwOnError(),
    readPayments([orderId]),
  ])
  return { ...toOnlineOrder(data), payment: payments.get(orderId) ?? null }
}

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
  // The new status too: the answer of a first try may have been lost.
  const { data } = await (seen ? update.in('status', [seen, status]) : update).select('id').throwOnError()
  if (data.length > 0) return true
  // A write that reached no order must not pass for a success.
  throw new OnlineOrderMovedOn((await fetchOnlineOrder(orderId)).status)
}
