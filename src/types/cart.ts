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

/** The discount on the whole sale, as it was given. Only one of the catalog has an id and a name. */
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
  /** Of all units with their options, less the line's discount. Additive taxes come on top. */
  totalPrice: number
  modifiers?: CartLineModifier[]
  /** Of one unit. */
  modifiersTotal?: number
  note?: string
  /** A line has this discount or the manual one, never both. */
  itemDiscount?: CartLineDiscount
  /** What it takes off now. */
  manualDiscountAmount?: number
  /** What was typed, which may be more than the line comes to while its price or quantity is being changed. */
  manualDiscountGiven?: number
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
  /** The open ticket that it is sold on: the sale of this line completes it. */
  ticketId?: string
  /** Its name, which is told also when this device no longer has the ticket. */
  ticketName?: string
  /** The ticket's line as it was loaded. A line that was rung up since has none. */
  ticketLine?: TicketLineSnapshot
  /** Lines of the ticket that were taken off the cart since it was loaded: the sale takes them off the ticket too. */
  takenOff?: TicketLineSnapshot[]
  /** Of the one time that it was rung up: its `id` is the same in every sale of the item. */
  entryId?: string
  /** Of the sale that it was rung up for. All lines have the same until the cart is emptied. */
  saleId?: string
}

export type CartCustomer = Database['public']['Tables']['customers']['Row']

/** Of a ticket's customer this device may know the id alone. */
export type AttachedCustomer = Pick<CartCustomer, 'id'> & Partial<CartCustomer>

/** A line of an open ticket as it was loaded: what the cart's lines are compared with. */
export interface TicketLineSnapshot {
  id?: string
  /** Only of one that was split off another, that one's. */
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

/** The open ticket that the cart holds; none for a plain sale. */
export interface HeldTicket {
  currentTicketId: string | null
  currentTicketName: string | null
  currentTicketCode: string | null
  currentTicketTableId: string | null
  currentTicketCreatedBy: string | null
  currentTicketBillPrintCount: number
  originalTicketSnapshot: TicketLineSnapshot[]
  /** The ticket's own fields as they were loaded: an update leaves alone what was not changed here. */
  originalTicketFields: TicketFields | null
  /** Its guests were asked to pay, and have not: what is added since may be the next customer's. */
  wasAskedToPay: boolean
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
  /** The cashier's, or a gateway's reference. */
  note?: string
  /** Of the hand-over to the payment-success screen. */
  clientTxnId?: string
  /** The phone that was asked for it. */
  phone?: string
  /** ISO time, and the member who took the money. */
  paidAt?: string
  teamMemberId?: string
}

/** What a cart is made of; all the rest follows from it. */
export interface CartContents extends HeldTicket {
  /** In the order in which they were added. Lines that a change leaves alone stay the same objects. */
  items: CartLine[]
  /** What the cart discount takes off now. */
  discountAmount: number
  selectedCustomer: AttachedCustomer | null
  customerNote: string
  paymentMethod: string
}
