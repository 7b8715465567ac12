import { OnlineOrderAutoPrinter } from '@/services/domain/printing/online-order-auto-printer'
import { sumOf } from '@/services/domain/reports/values'
import { backendNow } from '@/services/platform/backend-clock'
import { supabase } from '@/services/platform/supabase'
import type { OnlineOrder } from '@/types/online-order'
import { withoutNoise } from '@/utils/numbers'

import { toFeeLine, toSaleLine } from './lines'
import { methodOf, type OnlineSale } from './records'
import { toTicketRow } from './ticket'

const METHOD_COLUMNS = new Map([
  ['mobile_money', { payment_method: 'mobile', api_source: 'ONLINE_MENU_MOBILE' }],
  ['card', { payment_method: 'card', api_source: 'ONLINE_MENU_CARD' }],
  ['cash', { payment_method: 'cash', api_source: 'ONLINE_MENU_CASH' }],
])

function methodColumnsOf(order: OnlineOrder) {
  const method = methodOf(order) || 'online'
  return METHOD_COLUMNS.get(method) ?? { payment_method: method, api_source: 'ONLINE_MENU' }
}

const amountOf = ({ total_amount, payment }: OnlineOrder): number => total_amount || payment?.amount || 0

/** Reports count a sale as its lines less its discount: that must be what was paid. */
function settleLines(sale: OnlineSale, now: string) {
  const lines = sale.lineItems.map((line) => toSaleLine(line, sale.locationId, now))
  const extra = withoutNoise(amountOf(sale.order) - sumOf(sale.lineItems, (line) => line.totalPrice))
  const hasFee = extra > 0 && lines.length > 0
  return {
    lines: hasFee ? [...lines, toFeeLine(extra, sale, now)] : lines,
    discount_amount: Math.max(0, -extra),
  }
}

const toPaymentRow = ({ order, businessOwnerId, locationId, teamMemberId }: OnlineSale, now: string) => ({
  ...methodColumnsOf(order),
  client_txn_id: order.id,
  amount: amountOf(order),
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
  /** The storefront's, or made of the order's id where another payment has that already. */
  reference: string
  /** False when the order had a payment. */
  created: boolean
  ticketId: string
}

/** The payment and its completed ticket are one transaction, which is safe to repeat. No stock moves. */
export async function createCompletedOnlineOrderPayment(sale: OnlineSale): Promise<OnlineOrderPaymentResult> {
  const now = backendNow().toISOString()
  const { lines, discount_amount } = settleLines(sale, now)
  const { data } = await supabase
    .rpc('save_online_sale', {
      p_payment: { ...toPaymentRow(sale, now), discount_amount },
      p_ticket: {
        ...toTicketRow(sale, now),
        discount_amount,
        is_unprinted: !(await OnlineOrderAutoPrinter.hasPrinter()),
      },
      p_lines: lines,
    })
    .throwOnError()
  const answer = data as OnlineOrderPaymentResult | null
  if (!answer?.paymentId) throw new Error('Online order payment was not created.')
  return answer
}
