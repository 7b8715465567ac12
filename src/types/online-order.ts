export type OnlineOrderStatus = 'NEW' | 'ACKNOWLEDGED' | 'FULFILLED' | 'CANCELLED'

export interface OnlineOrderLineItem {
  itemId: string
  variationId: string | null
  variationName: string | null
  name: string
  quantity: number
  unitPrice: number
  totalPrice: number
  imageUrl: string | null
  description: string | null
}

/** What the storefront recorded, in its own words. */
export interface OnlineOrderPayment {
  /** "mobile_money", "card", "cash" or any other text. */
  payment_method: string
  status: string
  reference: string | null
  provider: string | null
  amount: number
  paid_at: string | null
}

/** An order of the web storefront. */
export interface OnlineOrder {
  id: string
  business_owner_id: string
  /** Null: listed at the locations of `sold_at`. */
  location_id: string | null
  /** Those that sell something of an order without a location. Empty: it is listed at every one. */
  sold_at: string[]
  menu_slug: string
  customer_name: string
  customer_email: string | null
  customer_phone: string | null
  customer_notes: string | null
  order_type: 'pickup' | 'delivery'
  delivery_address: string | null
  delivery_notes: string | null
  line_items: OnlineOrderLineItem[]
  subtotal_amount: number
  total_amount: number
  currency_code: string
  /** Another text of the storefront passes unchanged. */
  status: OnlineOrderStatus
  source_host: string | null
  source_path: string | null
  acknowledged_at: string | null
  fulfilled_at: string | null
  cancelled_at: string | null
  created_at: string
  updated_at: string
  payment: OnlineOrderPayment | null
}

/** Of `created_at`; both bounds are inclusive. */
export interface OnlineOrderFilter {
  dateFrom?: string | null
  dateTo?: string | null
}

export interface OnlineOrderConversionOptions {
  businessOwnerId: string
  /** The register's; the order's own when left out. */
  locationId?: string | null
  createdBy?: string | null
  assignedTo?: string | null
  /** Nobody asked for it: only a new order is taken that is all sold here, and whose payment has not failed. */
  isAutomatic?: boolean
}

export interface OnlineOrderPrintItem {
  name: string
  quantity: number
  variationName: string | null
  department_id: string | null
  department_name: string | null
  note: null
  item_id: string
  variation_id: string
  /** Of one unit. */
  price: number
  totalPrice: number
}

export interface OnlineOrderConversion {
  ticketId: string
  ticketCode: string
  printItems: OnlineOrderPrintItem[]
  /** The ticket is that of an earlier conversion. */
  alreadyConverted?: true
}
