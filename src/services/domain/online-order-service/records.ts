import type { Database } from '@/types/database'
import type {
  OnlineOrder,
  OnlineOrderConversionOptions,
  OnlineOrderLineItem,
  OnlineOrderPayment,
  OnlineOrderStatus,
} from '@/types/online-order'
import { DEFAULT_CURRENCY_CODE } from '@/utils/money'
import { toNumeric } from '@/utils/numbers'

type Tables = Database['public']['Tables']
type OrderRow = Tables['menu_order_inquiries']['Row']
type PaymentRow = Pick<Tables['menu_order_payments']['Row'], keyof OnlineOrderPayment>

export interface OnlineSale extends Pick<OnlineOrderConversionOptions, 'createdBy' | 'assignedTo'> {
  order: OnlineOrder
  /** With their variations resolved. */
  lineItems: OnlineOrderLineItem[]
  businessOwnerId: string
  locationId: string | null
  teamMemberId: string | null
}

const textOf = (value: unknown): string | null => (value ? String(value) : null)

function toLineItem(element: unknown): OnlineOrderLineItem {
  const line = Object(element) as Record<string, unknown>
  const quantity = toNumeric(line.quantity)
  const unitPrice = toNumeric(line.unitPrice)
  return {
    itemId: textOf(line.itemId) ?? '',
    variationId: textOf(line.variationId),
    variationName: textOf(line.variationName),
    name: textOf(line.name) ?? 'Unknown Item',
    quantity,
    unitPrice,
    totalPrice: toNumeric(line.totalPrice ?? quantity * unitPrice),
    imageUrl: textOf(line.imageUrl),
    description: textOf(line.description),
  }
}

export const toOnlineOrder = (row: OrderRow): OnlineOrder => ({
  id: row.id,
  business_owner_id: row.business_owner_id,
  location_id: row.location_id,
  // A backend that has not been updated yet lacks it.
  sold_at: row.sold_at ?? [],
  menu_slug: row.menu_slug ?? '',
  customer_name: row.customer_name || 'Customer',
  customer_email: textOf(row.customer_email),
  customer_phone: textOf(row.customer_phone),
  customer_notes: textOf(row.customer_notes),
  order_type: row.order_type === 'delivery' ? 'delivery' : 'pickup',
  delivery_address: textOf(row.delivery_address),
  delivery_notes: textOf(row.delivery_notes),
  line_items: Array.isArray(row.line_items)
    ? row.line_items.map(toLineItem).filter(({ itemId }) => itemId)
    : [],
  subtotal_amount: toNumeric(row.subtotal_amount),
  total_amount: toNumeric(row.total_amount),
  currency_code: row.currency_code || DEFAULT_CURRENCY_CODE,
  status: (row.status || 'NEW') as OnlineOrderStatus,
  source_host: textOf(row.source_host),
  source_path: textOf(row.source_path),
  acknowledged_at: row.acknowledged_at,
  fulfilled_at: row.fulfilled_at,
  cancelled_at: row.cancelled_at,
  created_at: row.created_at,
  updated_at: row.updated_at,
  payment: null,
})

const toOnlineOrderPayment = (row: PaymentRow): OnlineOrderPayment => ({
  payment_method: row.payment_method ?? '',
  status: row.status ?? '',
  reference: textOf(row.reference),
  provider: textOf(row.provider),
  amount: toNumeric(row.amount),
  paid_at: row.paid_at,
})

/** The oldest payment comes first. What an older backend has noted for the kitchen does not tell of them. */
export type PaidOrderRow = OrderRow & { payments?: PaymentRow[] }

/** Of several tries to pay, the latest counts. */
export function toPaidOrder({ payments, ...row }: PaidOrderRow): OnlineOrder {
  const latest = payments?.at(-1)
  return { ...toOnlineOrder(row), payment: latest ? toOnlineOrderPayment(latest) : payments && null }
}

/** The status is in the words of the storefront's payment gateway. */
const NO_MONEY = /fail|cancel|declin|reject|expire|error|void|refund|revers/i

export const hasFailedPayment = ({ payment }: Pick<OnlineOrder, 'payment'>): boolean =>
  NO_MONEY.test(payment?.status ?? '')

/** Such as "card" or "cash". Empty when the storefront has recorded none. */
export const methodOf = ({ payment }: Pick<OnlineOrder, 'payment'>): string =>
  payment?.payment_method.trim().toLowerCase() ?? ''

/** For whoever hands over the order and may have to take its money. */
export function unpaidNoteOf(order: Pick<OnlineOrder, 'payment'>): string | undefined {
  const isDue = order.payment === null || methodOf(order) === 'cash' || hasFailedPayment(order)
  return isDue ? 'Not paid online' : undefined
}
