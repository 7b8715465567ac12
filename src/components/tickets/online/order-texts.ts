/*
 * Turns an online order into the words that the card and the sheet show: status, customer, code,
 * line names and a list of facts. Missing data is either replaced by a fallback or left out, so
 * callers needn't check for it.
 */
import type { Tone } from '@/components/ui/Label'
import { unpaidNoteOf, whenPlaced } from '@/services/domain/online-order-service'
import { formatTimeAgo } from '@/services/domain/ticket-service/ticket-age'
import type { OnlineOrder, OnlineOrderLineItem, OnlineOrderStatus } from '@/types/online-order'

type Look = { label: string; tone: Tone }

/**
 * A status without an entry here, CANCELLED among them, is shown as "Cancelled" in the danger
 * tone.
 */
const LOOKS: Partial<Record<OnlineOrderStatus, Look>> = {
  NEW: { label: 'New', tone: 'primary' },
  ACKNOWLEDGED: { label: 'Acknowledged', tone: 'primary' },
  FULFILLED: { label: 'Fulfilled', tone: 'success' },
}

export const getOnlineStatusLook = (status: OnlineOrderStatus): Look =>
  LOOKS[status] ?? { label: 'Cancelled', tone: 'danger' }

/**
 * An empty name falls back too, not just a null one.
 */
export const customerOf = (order: OnlineOrder) => order.customer_name || 'Online customer'

/** Not the code of the ticket that is made from it. */
export const orderCodeOf = ({ id }: OnlineOrder) => `ONL${id.replace(/-/g, '').slice(0, 4).toUpperCase()}`

export const orderLineName = ({ name, variationName }: OnlineOrderLineItem) =>
  variationName ? `${name} (${variationName})` : name

export function listOrderFacts(order: OnlineOrder, now: number): string[] {
  const isDelivery = order.order_type === 'delivery'
  // Facts without a value are dropped, and so are a pickup order's address and delivery notes,
  // which come out false. An empty name leaves a leading space that trim removes, so "Placed ..."
  // stands without a label.
  return [
    ['Order ID:', orderCodeOf(order)],
    ['', whenPlaced(order, now) ?? `Placed ${formatTimeAgo(order.created_at, now)}`],
    ['Status:', getOnlineStatusLook(order.status).label],
    ['Type:', isDelivery ? 'Delivery' : 'Pickup'],
    ['', unpaidNoteOf(order)],
    ['Phone:', order.customer_phone],
    ['Email:', order.customer_email],
    ['Address:', isDelivery && order.delivery_address],
    ['Delivery notes:', isDelivery && order.delivery_notes],
    ['Notes:', order.customer_notes],
  ].flatMap(([name, value]) => (value ? `${name} ${value}`.trim() : []))
}
