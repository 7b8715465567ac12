import type { Database } from './database'
import type { DiscountType } from './catalog'
import type { ModifierGroupType } from './modifier'
import type { TaxCollectionMethod } from './tax'

/** One chosen option of a line. */
export interface CartLineModifier {
  option_id: string
  group_id: string
  group_name: string
  type: ModifierGroupType
  name: string
  price: number
  quantity: number
}

/** One tax of a line. Only an additive one comes on top of the line's total. */
export interface CartLineTax {
  tax_id: string
  name: string
  /** Percent. */
  rate: number
  method: TaxCollectionMethod
  amount: number
}

/** A discount of the catalog, given on one line. */
export interface CartLineDiscount {
  id: string
  name: string
  type: DiscountType
  /** Percent or money, by type. */
  amount: number
  /** What it takes off the line. */
  discountAmount: number
}

export interface CartLine {
  /** Unique in the cart; not the id of the variation. */
  id: string
  item_id: string
  variation_id: string
  name: string
  description?: string | null
  /** The catalog's unit price, without options. */
  price: number
  /** Typed by the cashier, in place of `price`. */
  customPrice?: number
  quantity: number
  /** Of all units with their options, less the line's discount. Additive taxes come on top. */
  totalPrice: number
  modifiers?: CartLineModifier[]
  /** Of one unit. */
  modifiersTotal?: number
  note?: string
  /** A line has this discount or the manual one, never both. */
  itemDiscount?: CartLineDiscount
  manualDiscountAmount?: number
  /** What the taxes are charged on: the total less the line's share of the cart discount. */
  taxBase?: number
  /** Inclusive and additive taxes together. */
  taxAmount?: number
  taxDetails?: CartLineTax[]
  is_taxable?: boolean
  image_url?: string | null
  track_stock: boolean
  stock_quantity?: number
  variationInfo?: {
    id: string
    name: string
    price: number
    /** What was available when the line was made. */
    stock_quantity: number
    track_stock?: boolean
  }
  /** Left out when the variation has no name of its own. */
  variationName?: string
  category_id?: string | null
  department_id?: string
  department_name?: string
  unit_id?: string | null
  barcode?: string | null
  user_id?: string
  created_at?: string | null
  updated_at?: string | null
  is_active?: boolean
}

export type CartCustomer = Database['public']['Tables']['customers']['Row']

/** A line of an open ticket as it was loaded: what the cart's lines are compared with. */
export interface TicketLineSnapshot {
  item_id: string
  variation_id: string
  quantity: number
  price_per_unit: number
  total_price: number
  note?: string
}

export type PaymentReturnTarget = 'paymentMethods' | 'more' | 'providerSelection'

/** What is to be collected, and for which sale: whoever starts a payment hands it to the payment screens. */
export interface PaymentContext {
  amount?: number
  cartItems?: CartLine[]
  /** "library" for the sale screen, "tickets" for the tickets screen. */
  source?: string
  customerId?: string
  /** The cart discount, as money. */
  discount?: number
  /** Only of a discount that was chosen from the list. */
  discountId?: string
  paymentType?: string
  /** Heading of the provider list that was opened, and the names below it. */
  paymentCategory?: string
  providers?: string[]
  selectedNetwork?: string
  returnTo?: PaymentReturnTarget
}

/** What one part of a split payment was paid with. */
export interface SplitPartResult {
  amount: number
  /** Such as "Cash Payment". */
  paymentType: string
  paymentMethod: string
  selectedNetwork?: string
  /** Of the hand-over to the payment-success screen. */
  clientTxnId?: string
}
