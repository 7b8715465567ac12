import type { Database } from './database'
import type { Discount, DiscountType } from './catalog'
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

/** A discount of the catalog on one line. */
export interface CartLineDiscount {
  id: string
  name: string
  type: DiscountType
  /** Percent or money, by type. */
  amount: number
  /** What it takes off the line. */
  discountAmount: number
}

/** The discount on the whole sale. Only one of the catalog has an id and a name. */
export type CartDiscount = Pick<Discount, 'type' | 'amount'> & Partial<Pick<Discount, 'id' | 'name'>>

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
  /** For all units, with their options, less the line's discount. Additive taxes come on top. */
  totalPrice: number
  modifiers?: CartLineModifier[]
  /** For one unit. */
  modifiersTotal?: number
  note?: string
  /** A line has this discount or the manual one, never both. */
  itemDiscount?: CartLineDiscount
  /** What the manual discount takes off now. */
  manualDiscountAmount?: number
  /** The manual discount as typed. It may be more than the line costs, until its price or quantity changes again. */
  manualDiscountGiven?: number
  /** The amount that is taxed: the total less the line's share of the cart discount. */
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
    /** The stock when the line was added. */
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
  /** The open ticket of this line. Selling the line completes the ticket. */
  ticketId?: string
  /** The ticket's name, for when the ticket is no longer on this device. */
  ticketName?: string
  /** The ticket's line as it was loaded. Missing on a line that was added since. */
  ticketLine?: TicketLineSnapshot
  /** The ticket's lines that were removed from the cart. The sale removes them from the ticket too. */
  takenOff?: TicketLineSnapshot[]
  /** A new id each time an item is added to the cart, while `id` is always the same for an item. */
  entryId?: string
  /** The id of the sale. All lines have the same until the cart is emptied. */
  saleId?: string
}

export type CartCustomer = Database['public']['Tables']['customers']['Row']

/** This device may only know the id of a ticket's customer. */
export type AttachedCustomer = Pick<CartCustomer, 'id'> & Partial<CartCustomer>

/** A line of an open ticket as it was loaded, to compare the cart's line with. */
export interface TicketLineSnapshot {
  id?: string
  /** For a line that was split off another one, that one's id. */
  origin_id?: string | null
  status?: string
  is_new?: boolean
  item_id: string
  variation_id: string
  quantity: number
  price_per_unit: number
  total_price: number
  modifiers?: CartLineModifier[]
  note?: string
}

/** The open ticket in the cart. Empty for a plain sale. */
export interface CartTicket {
  currentTicketId: string | null
  currentTicketName: string | null
  currentTicketCode: string | null
  currentTicketTableId: string | null
  currentTicketCreatedBy: string | null
  currentTicketBillPrintCount: number
  originalTicketSnapshot: TicketLineSnapshot[]
  /** The ticket's fields as they were loaded. An update leaves alone what was not changed here. */
  originalTicketFields: TicketFields | null
}

export interface TicketFields {
  ticket_name: string | null
  notes: string | null
  customer_id: string | null
  table_id: string | null
  assigned_to: string | null
  location_id: string | null
  discount_amount: number
}

export type PaymentReturnTarget = 'paymentMethods' | 'more' | 'providerSelection'

/** What to collect, and for which sale. Whoever starts a payment passes it to the payment screens. */
export interface PaymentContext {
  amount?: number
  cartItems?: CartLine[]
  /** "library" for the sale screen, "tickets" for the tickets screen. */
  source?: string
  customerId?: string
  /** The cart discount, as money. */
  discount?: number
  /** The id of a discount that was chosen from the list. */
  discountId?: string
  paymentType?: string
  /** The heading of the provider list that was opened, and the providers in it. */
  paymentCategory?: string
  providers?: string[]
  selectedNetwork?: string
  returnTo?: PaymentReturnTarget
}

/** How one part of a split payment was paid. */
export interface SplitPartResult {
  amount: number
  /** Such as "Cash Payment". */
  paymentType: string
  paymentMethod: string
  selectedNetwork?: string
  /** The cashier's note, or a gateway's reference. */
  note?: string
  /** The id under which it went to the payment-success screen. */
  clientTxnId?: string
  /** The phone that got the payment request. */
  phone?: string
  /** ISO time, and the member who took the money. */
  paidAt?: string
  teamMemberId?: string
}

/** The contents of a cart. Everything else is computed from them. */
export interface CartContents extends CartTicket {
  /** In the order in which they were added. A change keeps the objects of all other lines. */
  items: CartLine[]
  /** What the cart discount takes off now. */
  discountAmount: number
  selectedCustomer: AttachedCustomer | null
  customerNote: string
  paymentMethod: string
  /**
   * What one customer is known to have ordered, once they were asked to pay: lines that are added later may be the next
   * one's.
   */
  ofOneCustomer: CartLine[] | null
}
