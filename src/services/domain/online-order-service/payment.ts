import { supabase } from '@/services/platform/supabase'
import type { OnlineOrder, OnlineOrderLineItem } from '@/types/online-order'

import { lineColumnsOf } from './lines'

// The payment of an order has the order's id as its `client_txn_id`, under which the backend stores a sale once.

export interface OnlineSale {
  order: OnlineOrder
  /** With their variations resolved. */
  lineItems: OnlineOrderLineItem[]
  businessOwnerId: string
  locationId: string | null
  teamMemberId: string | null
}

const KNOWN_METHODS = new Map([
  ['mobile_money', { payment_method: 'mobile', api_source: 'ONLINE_MENU_MOBILE' }],
  ['card', { payment_method: 'card', api_source: 'ONLINE_MENU_CARD' }],
  ['cash', { payment_method: 'cash', api_source: 'ONLINE_MENU_CASH' }],
])

function methodColumnsOf({ payment }: OnlineOrder) {
  const method = payment?.payment_method.trim().toLowerCase() || 'online'
  return KNOWN_METHODS.get(method) ?? { payment_method: method, api_source: 'ONLINE_MENU' }
}

const referenceOf = ({ id, payment }: OnlineOrder): string =>
  payment?.reference?.trim() || `ONL-${id.replace(/-/g, '').slice(0, 18).toUpperCase()}`

const toPaymentRow = ({ order, businessOwnerId, locationId, teamMemberId }: OnlineSale, now: string) => ({
  ...methodColumnsOf(order),
  client_txn_id: order.id,
  reference: referenceOf(order),
  amount: order.total_amount || order.payment?.amount || 0,
  discount_amount: 0,
  product: `Online menu order ${order.menu_slug}`,
  callback: 'N/A',
  hash: 'N/A',
  client_username: 'online_menu',
  mobile_no: order.customer_phone ?? 'N/A',
  callback_status: 'Success',
  payment_status: 'completed',
  response_order_id: order.id,
  response_desc: `Online menu order ${order.id}`,
  response_source: 'ONLINE_MENU',
  user_id: businessOwnerId,
  team_member_id: teamMemberId,
  location_id: locationId,
  provider_reference: order.payment?.reference ?? null,
  provider_metadata: {
    source: 'online-menu',
    online_order_id: order.id,
    menu_slug: order.menu_slug,
    menu_payment_status: order.payment?.status || null,
    menu_payment_method: order.payment?.payment_method || null,
  },
  created_at: now,
  updated_at: now,
})

interface StoredPayment {
  id: number
  reference: string
}

/** The order's own, else the one with its reference. */
async function findPayment({ order, businessOwnerId }: OnlineSale): Promise<StoredPayment | null> {
  const findBy = (column: object) =>
    supabase
      .from('payments')
      .select('id, reference')
      .match({ user_id: businessOwnerId, ...column })
      .maybeSingle()
      .throwOnError()
  const [own, same] = await Promise.all([
    findBy({ client_txn_id: order.id }),
    findBy({ reference: referenceOf(order) }),
  ])
  return own.data ?? same.data
}

/** Payment and lines are one transaction. No stock moves. */
export async function createCompletedOnlineOrderPayment(sale: OnlineSale) {
  const earlier = await findPayment(sale)
  if (earlier) return { paymentId: earlier.id, reference: earlier.reference, created: false }

  const now = new Date().toISOString()
  const p_items = sale.lineItems
    .filter(({ itemId, variationId }) => itemId && variationId)
    .map((line) => ({ ...lineColumnsOf(line, sale.locationId), created_at: now }))
  const { data } = await supabase
    .rpc('sync_offline_payment', { p_payment: toPaymentRow(sale, now), p_items })
    .throwOnError()
  const answer = data as { payment?: StoredPayment; created: boolean } | null
  if (!answer?.payment?.id) throw new Error('Online order payment was not created.')
  return { paymentId: answer.payment.id, reference: answer.payment.reference, created: answer.created }
}

/** Its lines go with it. */
export async function removeOnlineOrderPayment(orderId: string, ownerId: string): Promise<void> {
  await supabase.from('payments').delete().match({ user_id: ownerId, client_txn_id: orderId }).throwOnError()
}
