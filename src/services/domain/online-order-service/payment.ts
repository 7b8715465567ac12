import { supabase } from '@/services/platform/supabase'
import type { OnlineOrder } from '@/types/online-order'

import { toSaleLine } from './lines'
import type { OnlineSale } from './records'
import { toTicketRow } from './ticket'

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

interface OnlineOrderPaymentResult {
  paymentId: number
  reference: string
  /** False when the order had a payment, or the owner one with its reference. */
  created: boolean
}

/** The payment and its completed ticket are one transaction, which is safe to repeat. No stock moves. */
export async function createCompletedOnlineOrderPayment(sale: OnlineSale): Promise<OnlineOrderPaymentResult> {
  const now = new Date().toISOString()
  const { data } = await supabase
    .rpc('save_online_sale', {
      p_payment: toPaymentRow(sale, now),
      p_ticket: toTicketRow(sale, now),
      p_lines: sale.lineItems.map((line) => toSaleLine(line, sale.locationId, now)),
    })
    .throwOnError()
  const answer = data as OnlineOrderPaymentResult | null
  if (!answer?.paymentId) throw new Error('Online order payment was not created.')
  return answer
}
