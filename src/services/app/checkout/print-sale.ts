import { KitchenAutoPrinter, type KitchenPrintResult } from '@/services/domain/printing/kitchen-auto-printer'
import { receiptNumberOf } from '@/services/domain/receipt-service/receipt-number'
import { saveReceiptRecord } from '@/services/domain/receipt-service/receipt-records'
import { parseModifiers } from '@/services/domain/ticket-service/records'
import { getPaymentItemsByPaymentId } from '@/services/platform/database/offline-payments'
import { queryRecords } from '@/services/platform/database/records'
import type { CartLine } from '@/types/cart'

import type { Progress, RecordedSale } from './progress'
import type { HandedOverPayment } from './record-payment'
import { resolvePaymentServerName } from './server-name'

// What the kitchen gets of a payment, and what is noted of its receipt

/** Those that were handed over, else those that this device has kept of the sale. */
export async function resolvePrintableCartItems({ cartItems }: HandedOverPayment, sale?: RecordedSale) {
  if (cartItems.length > 0 || !sale?.payment) return cartItems
  // By its reference: the backend's number is not the one that it has here.
  const [kept] = await queryRecords<{ id: number }>('payments', 'reference = ?', [sale.payment.reference])
  return (kept ? await getPaymentItemsByPaymentId(kept.id) : []).map((line) => ({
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

/** A sale that only this device knows gets none. Never throws. */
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

/** What was on a ticket before it was charged. Whatever was rung up since then was never sent to the kitchen. */
export const findSaved = (lines: readonly CartLine[]): CartLine[] =>
  lines.flatMap((line) =>
    line.ticketLine ? [{ ...line, quantity: Math.min(line.quantity, line.ticketLine.quantity) }] : [],
  )

export async function printKitchenTicket(
  handedOver: HandedOverPayment,
  sale?: RecordedSale,
): Promise<KitchenPrintResult> {
  const lines = await resolvePrintableCartItems(handedOver, sale)
  const ticketId = handedOver.ticketId || sale?.reference || handedOver.reference || 'TICKET'
  const meta = {
    // All parts of a split are for the same food.
    ticketId: handedOver.ticketId || handedOver.saleId || ticketId,
    // Whoever ordered at the counter is called by the receipt.
    ticketCode: handedOver.ticketCode ?? (handedOver.ticketId ? undefined : receiptNumberOf(ticketId)),
    ticketName: handedOver.ticketName || `Ticket ${ticketId.slice(0, 6)}`,
    teamMemberName: (await resolvePaymentServerName(sale?.payment ?? null)) || undefined,
  }
  // Lines that were read back from the sale do not tell which of them the ticket had before.
  const isFromTicket = handedOver.ticketId && handedOver.cartItems.length === 0
  return KitchenAutoPrinter.printByHand(lines, meta, isFromTicket ? lines : findSaved(handedOver.cartItems))
}
