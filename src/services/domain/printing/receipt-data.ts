import { backendNow } from '@/services/platform/backend-clock'
import { parseJsonList } from '@/utils/json'

export interface ReceiptItemModifier {
  name?: string | null
  /** "modifier" for an option; anything else is an add-on. */
  type?: string | null
  quantity?: number | null
  price?: number | string | null
}

export interface ReceiptItem {
  name: string
  variationName?: string | null
  quantity: number
  /** Of one unit. */
  price: number
  total: number
  /** The line's own discount, already taken off `total`. */
  discount?: number
  discountName?: string | null
  note?: string | null
  modifiers?: readonly ReceiptItemModifier[]
}

export interface ReceiptTaxLine {
  name: string
  method?: 'inclusive' | 'exclusive'
  amount: number
}

/** What every receipt-printer layout is made from. Nothing is rounded yet. */
export interface ReceiptData {
  storeName: string
  storeAddress: string
  receiptNumber: string
  cashier: string
  items: ReceiptItem[]
  subtotal: number
  tax: number
  taxBreakdown: ReceiptTaxLine[]
  total: number
  /** Also chooses the layout. */
  paymentMethod: string
  paymentType: string
  change: number
  timestamp: Date
  customerName?: string | null
  /** Taken off the subtotal. */
  discountAmount: number
  /** What of it was taken off the whole sale, if it was chosen from the list. */
  namedDiscount?: { name: string; amount: number }
  /** Of a split sale. On the bill of an open ticket: what has been paid, and is no longer due. */
  paidParts?: readonly { method: string; amount: number }[]
  contactEmail?: string | null
  contactPhone?: string | null
  transactionId?: string | null
  /** Such as "UNPAID" or "FAILED", of a sale that does not count as paid. Of an online order, that money is due. */
  unpaidStatus?: string
  /** This and the next three: online orders only, set by whoever prints one. */
  orderType?: string | null
  deliveryAddress?: string | null
  deliveryNotes?: string | null
  customerNotes?: string | null
}

/** A line of a cart, a stored payment, a ticket or an online order. */
export interface ReceiptInputLine {
  itemName?: string | null
  name?: string | null
  variationName?: string | null
  quantity?: number | null
  price?: number | null
  customPrice?: number | null
  modifiersTotal?: number | null
  totalPrice?: number | null
  itemDiscount?: { discountAmount: number } | null
  manualDiscountAmount?: number | null
  discount_amount?: number | null
  discountName?: string | null
  note?: string | null
  modifiers?: unknown
  taxAmount?: number | null
  tax_amount?: number | null
  /** A list, or its JSON text. */
  taxDetails?: unknown
  tax_details?: unknown
}

export interface ReceiptDataInput extends Pick<
  ReceiptData,
  | 'receiptNumber'
  | 'paymentMethod'
  | 'paymentType'
  | 'customerName'
  | 'contactEmail'
  | 'contactPhone'
  | 'transactionId'
> {
  businessName: string
  businessAddress: string
  ownerName: string
  cashierName?: string | null
  amount: number
  changeAmount?: number | null
  cartItems?: readonly (ReceiptInputLine | null | undefined)[] | null
  /** Of the whole cart; a line's own discount comes with the line. */
  discountAmount?: number | null
}

function toReceiptItem(line: ReceiptInputLine): ReceiptItem {
  const quantity = line.quantity || 1
  const unitPrice = (line.customPrice ?? line.price ?? 0) + (line.modifiersTotal ?? 0)
  // A total of 0 is a price: the line was free.
  const total = line.totalPrice ?? unitPrice * quantity
  return {
    name: line.itemName || line.name || 'Unknown Item',
    variationName: line.variationName,
    quantity,
    price: unitPrice || total / quantity,
    total,
    discount: line.itemDiscount?.discountAmount ?? line.manualDiscountAmount ?? line.discount_amount ?? 0,
    discountName: line.discountName,
    note: line.note,
    modifiers: Array.isArray(line.modifiers) ? line.modifiers : undefined,
  }
}

function taxOf(line: ReceiptInputLine): number {
  const tax = Number(line.taxAmount ?? line.tax_amount ?? 0)
  return Number.isFinite(tax) ? tax : 0
}

function toTaxLine(entry: unknown): ReceiptTaxLine {
  const { name, method, amount } = Object(entry) as Record<string, unknown>
  const word = String(method).toLowerCase()
  const isAdded = word === 'additive' || word === 'exclusive'
  return {
    name: String(name ?? '').trim(),
    method: word === 'inclusive' ? 'inclusive' : isAdded ? 'exclusive' : undefined,
    amount: Number(amount ?? 0),
  }
}

function taxBreakdownOf(lines: ReceiptInputLine[]): ReceiptTaxLine[] {
  const entries = lines.flatMap((line) => {
    const details = line.taxDetails ?? line.tax_details
    return Array.isArray(details) ? details : parseJsonList(details)
  })
  const merged = new Map<string, ReceiptTaxLine>()
  for (const tax of entries.map(toTaxLine)) {
    if (!tax.name || !Number.isFinite(tax.amount) || tax.amount <= 0) continue
    const key = `${tax.method}:${tax.name}`
    merged.set(key, { ...tax, amount: tax.amount + (merged.get(key)?.amount ?? 0) })
  }
  return [...merged.values()]
}

export const discountLabel = (name?: string | null): string => (name ? `Discount (${name})` : 'Discount')

/** Phones pay whole units only. The cents that such a sale is less by are stored as a discount, which nobody gave. */
export const isRounding = (discount: number, total: number, paymentMethod?: string | null): boolean =>
  discount < 1 && Number.isInteger(total) && paymentMethod?.toLowerCase() !== 'cash'

/** What the total holds above the discounted subtotal. */
export const surchargeOf = (sums: Pick<ReceiptData, 'subtotal' | 'discountAmount' | 'total'>): number =>
  Math.max(0, sums.total - Math.max(0, sums.subtotal - sums.discountAmount))

export function createReceiptDataFromPayment(input: ReceiptDataInput): ReceiptData {
  const lines = (input.cartItems ?? []).filter((line) => line != null)
  if (lines.length < (input.cartItems?.length ?? 0))
    console.warn('[ThermalPrinter] Skipping a missing cart line')
  if (lines.length === 0) console.error('[ThermalPrinter] The receipt has no items:', input.receiptNumber)

  const items = lines.map(toReceiptItem)
  const total = input.amount
  const discountAmount = input.discountAmount ?? 0
  // Without lines a subtotal of 0 would declare the whole amount as tax.
  const subtotal =
    items.length > 0 ? items.reduce((sum, item) => sum + item.total, 0) : total + discountAmount
  const lineTax = lines.reduce((sum, line) => sum + taxOf(line), 0)
  return {
    storeName: input.businessName,
    storeAddress: input.businessAddress,
    receiptNumber: input.receiptNumber,
    cashier: input.cashierName || input.ownerName,
    items,
    subtotal,
    discountAmount,
    tax: lineTax > 0 ? lineTax : surchargeOf({ subtotal, discountAmount, total }),
    taxBreakdown: taxBreakdownOf(lines),
    total,
    paymentMethod: input.paymentMethod,
    paymentType: input.paymentType,
    change: input.changeAmount ?? 0,
    timestamp: backendNow(),
    customerName: input.customerName,
    contactEmail: input.contactEmail,
    contactPhone: input.contactPhone,
    transactionId: input.transactionId,
  }
}
