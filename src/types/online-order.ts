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

/** The payment as the web storefront recorded it. */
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
  /** Null: listed at the locations in `sold_at`. */
  location_id: string | null
  /** For an order without a location, those that sell something of it. Empty: listed at every one. */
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
  /** The storefront may send other texts. They stay as they are. */
  status: OnlineOrderStatus
  source_host: string | null
  source_path: string | null
  acknowledged_at: string | null
  fulfilled_at: string | null
  cancelled_at: string | null
  created_at: string
  updated_at: string
  /** Null when there is none, undefined when nobody has said. */
  payment: OnlineOrderPayment | null | undefined
}

/** Of `created_at`; both bounds are inclusive. */
export interface OnlineOrderFilter {
  dateFrom?: string | null
  dateTo?: string | null
}

export interface OnlineOrderConversionOptions {
  businessOwnerId: string
  /** The register's location. Without it, the order's own. */
  locationId?: string | null
  createdBy?: string | null
  assignedTo?: string | null
  /** The register accepts the order by itself: only a new one, all sold here, whose payment has not failed. */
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
  /** For one unit. */
  price: number
  totalPrice: number
}

export interface OnlineOrderConversion {
  /** As it was converted. A list may not know yet how it was paid. */
  order: OnlineOrder
  ticketId: string
  ticketCode: string
  printItems: OnlineOrderPrintItem[]
  /** The order had been converted before. This is the ticket from then. */
  alreadyConverted?: true
}
