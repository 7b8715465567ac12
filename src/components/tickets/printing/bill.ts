/*
 * Builds the receipt data for an unpaid bill from a ticket and its issuer. Lines are first turned
 * into cart lines with their agreed prices, then into printable items, and gaps in the ticket or
 * profile are filled with plain defaults. The result is only data, and printing it is up to the
 * caller.
 */
import { toCartLine, withAgreedPrice } from '@/services/domain/cart/ticket-lines'
import type { ReceiptDataInput } from '@/services/domain/printing'
import type { Location } from '@/types/location'
import type { BusinessProfile } from '@/types/profile'
import type { TicketLine, TicketWithItems } from '@/types/ticket'
import { printedAddressOf } from '@/utils/location-names'

export interface BillIssuer {
  profile: Partial<BusinessProfile> | null
  location: Partial<Location> | null
  /** One of a batch names the location, and no contact. */
  isBatch?: boolean
}

export const buildBillCartItems = (lines: readonly TicketLine[]) =>
  lines.map((line) => {
    // Price and discount come from the converted cart line, but the printed total is the ticket
    // line's own. A custom price of 0 still counts as one, and a quantity of 0 or less prints as
    // 1.
    const { name, variationName, price, customPrice, itemDiscount } = withAgreedPrice(toCartLine(line))
    return {
      name: name.trim() || 'Item',
      variationName,
      quantity: line.quantity > 0 ? line.quantity : 1,
      price: customPrice ?? price,
      totalPrice: line.total_price,
      ...(itemDiscount && { itemDiscount }),
      ...(line.note && { note: line.note }),
      ...(line.modifiers.length > 0 && { modifiers: line.modifiers }),
    }
  })

export function buildBill(
  ticket: TicketWithItems,
  { profile, location, isBatch }: BillIssuer,
): ReceiptDataInput {
  const business = profile?.business_name || 'Business'
  // Undefined or empty without a phone, and then filtered out of the address, so no stray comma is
  // printed.
  const phone = location?.phone && `Phone: ${location.phone}`
  // Missing amounts count as 0. In a batch, "Cafe" at "Harbour" is headed "Cafe - Harbour", and
  // the separate contact phone is left off.
  return {
    businessName: isBatch && location?.name ? `${business} - ${location.name}` : business,
    businessAddress: [printedAddressOf(location), phone].filter(Boolean).join(', '),
    ownerName: ticket.created_by_name || profile?.username || 'Cashier',
    receiptNumber: ticket.id.slice(0, 8).toUpperCase(),
    amount: ticket.total_amount ?? 0,
    paymentMethod: 'UNPAID BILL',
    paymentType: 'Ticket Bill',
    cartItems: buildBillCartItems(ticket.items),
    customerName: ticket.customer_name,
    discountAmount: ticket.discount_amount ?? 0,
    ...(!isBatch && {
      contactPhone: profile?.mobile_number || location?.phone,
    }),
  }
}
