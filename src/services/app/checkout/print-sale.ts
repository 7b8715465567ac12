import { KitchenAutoPrinter, type KitchenPrintResult } from '@/services/domain/printing/kitchen-auto-printer'
import { describeUnprinted, failedPrint } from '@/services/domain/printing/kitchen-auto-printer/failure-text'
import { hasKitchenPrinter } from '@/services/domain/printing/kitchen-registers'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { nameSale } from '@/services/domain/cart/whose-payment'
import type { RecordedPayment } from '@/services/domain/payments/payment-record'
import { splitReferenceOf } from '@/services/domain/payments/unfinished-split'
import { isRestaurantLike } from '@/services/domain/profile-service/business-profile'
import { receiptNumberOf } from '@/services/domain/receipt-service/receipt-number'
import { saveReceiptRecord } from '@/services/domain/receipt-service/receipt-records'
import { getOfflineTicketById } from '@/services/domain/ticket-service/offline-reads'
import { parseModifiers } from '@/services/domain/ticket-service/records'
import { getPaymentItemsByPaymentId } from '@/services/platform/database/offline-payments'
import { queryRecords } from '@/services/platform/database/records'
import { appEvents } from '@/services/platform/events'
import { useAppStore } from '@/store/useAppStore'

import type { Progress, RecordedSale } from './progress'
import type { HandedOverPayment } from './record-payment'
import { resolvePaymentServerName } from './seller-name'

// What the kitchen gets of a payment, and what is noted of its receipt

type OrderedSale = Pick<HandedOverPayment, 'cartItems'> & Partial<HandedOverPayment>

/** Those that were handed over, else those that this device has saved with the sale. */
export async function resolvePrintableCartItems(
  { cartItems }: OrderedSale,
  sale?: Pick<RecordedSale, 'payment'>,
) {
  if (cartItems.length > 0 || !sale?.payment) return cartItems
  // By its reference: the sale's id on this device is another one than on the backend.
  const [savedRow] = await queryRecords<{ id: number }>('payments', 'reference = ?', [sale.payment.reference])
  return (savedRow ? await getPaymentItemsByPaymentId(savedRow.id) : []).map((line) => ({
    ...line,
    name: line.itemName || 'Item',
    quantity: Number(line.quantity) || 1,
    price: Number(line.price_per_unit) || 0,
    totalPrice: Number(line.total_price) || 0,
    modifiers: parseModifiers(line.modifiers),
    note: line.notes ? String(line.notes) : undefined,
    department_id: line.department_id ?? undefined,
  }))
}

/** None for a sale that has not reached the backend. Never throws. */
export async function savePrintRecord({ sale, receiptId }: Progress): Promise<void> {
  if (!sale?.payment) return
  await saveReceiptRecord(sale.payment.id, 'thermal', 'thermal', {
    print_method: 'thermal_printer_direct',
    print_timestamp: new Date().toISOString(),
    original_receipt_id: receiptId ?? null,
    print_source: 'payment_success_screen',
    printer_type: 'thermal',
  })
}

export async function printKitchenTicket(
  handedOver: OrderedSale,
  sale?: Pick<RecordedSale, 'payment' | 'reference'>,
  repeats?: Parameters<typeof KitchenAutoPrinter.printWholeOrder>[2],
): Promise<KitchenPrintResult> {
  const lines = await resolvePrintableCartItems(handedOver, sale)
  // A sale that is paid in parts has its number from the first part on.
  const split = handedOver.part && splitReferenceOf(handedOver.part.splitId)
  const ticketId = handedOver.ticketId || split || sale?.reference || handedOver.reference || 'TICKET'
  const meta = {
    // All parts of a split are for the same food.
    ticketId: handedOver.ticketId || handedOver.saleId || ticketId,
    // Whoever ordered at the counter is called by the receipt's number.
    ticketCode: handedOver.ticketCode ?? (handedOver.ticketId ? undefined : receiptNumberOf(ticketId)),
    ticketName: handedOver.ticketName || `Ticket ${receiptNumberOf(ticketId)}`,
    teamMemberName: (await resolvePaymentServerName(sale?.payment ?? null)) || undefined,
  }
  return KitchenAutoPrinter.printWholeOrder(lines, meta, repeats)
}

/**
 * For a sale that a phone has paid after its sheet was closed: nobody sees the success screen, and "Print Ticket" on it.
 * Of a ticket, it prints what was added after the last save. What cannot be printed now waits for its printer.
 */
export async function printUnseenSale(sale: OrderedSale, payment: RecordedPayment): Promise<void> {
  const { userProfile } = useAppStore.getState()
  // Right after a sign-in, the kind of business may not be known yet.
  const hasKitchen = !userProfile || isRestaurantLike(userProfile)
  if (!hasKitchen) return
  const ticketId = findTicketIdOf(sale.cartItems) ?? undefined
  const ticket = ticketId ? await getOfflineTicketById(ticketId) : null
  const ticketCode = ticket?.ticket_code ?? undefined
  const ticketName = ticket?.ticket_name ?? sale.cartItems.find((line) => line.ticketName)?.ticketName
  const result = await printKitchenTicket(
    { ...sale, ticketId, ticketCode, ticketName },
    { payment, reference: payment.reference },
    'left out',
  ).catch(failedPrint('[PaymentSuccess] Error printing ticket:'))
  // Without a kitchen printer here, nothing has failed.
  if (result.status === 'waiting' || (result.status === 'failed' && hasKitchenPrinter()))
    appEvents.emit('STAFF_NOTICE', describeUnprinted(result, await nameSale(sale.cartItems)))
}
