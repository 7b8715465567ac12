import { formatTicketCodeForDisplay } from '@/services/domain/ticket-service/ticket-code'
import type { OnlineOrder, OnlineOrderLineItem, OnlineOrderPrintItem } from '@/types/online-order'

import { isDefaultVariation } from './kitchen-auto-printer/lines'
import { printReceiptByFunction, printReceiptByFunctionName } from './print-routing'
import { createReceiptDataFromPayment, type ReceiptData } from './receipt-data'

export interface OnlineOrderPrintContext {
  ticketId: string
  ticketCode: string
  teamMemberName?: string | null
  timestamp?: Date | null
}

function toPrintedLine(line: OnlineOrderPrintItem | OnlineOrderLineItem) {
  const { name, variationName, quantity, totalPrice } = line
  return {
    name,
    variationName: isDefaultVariation(variationName?.trim() ?? '', name.trim()) ? null : variationName,
    quantity: quantity || 1,
    price: 'unitPrice' in line ? line.unitPrice : line.price,
    totalPrice,
  }
}

function toOnlineOrderReceipt(
  order: OnlineOrder,
  printItems: readonly OnlineOrderPrintItem[],
  context: OnlineOrderPrintContext,
): ReceiptData {
  const subtotal = order.subtotal_amount || order.total_amount
  const amount = order.total_amount || subtotal
  return {
    ...createReceiptDataFromPayment({
      businessName: 'ONLINE ORDER',
      businessAddress: '',
      ownerName: context.teamMemberName || 'Online Menu',
      receiptNumber: formatTicketCodeForDisplay(context.ticketCode, context.ticketId, 'ONL'),
      amount,
      paymentMethod: 'ONLINE ORDER',
      paymentType: order.order_type === 'delivery' ? 'Delivery' : 'Pickup',
      cartItems: (printItems.length > 0 ? printItems : order.line_items).map(toPrintedLine),
      customerName: order.customer_name || null,
      contactEmail: order.customer_email,
      contactPhone: order.customer_phone,
    }),
    orderType: order.order_type,
    deliveryAddress: order.delivery_address,
    deliveryNotes: order.delivery_notes,
    customerNotes: order.customer_notes,
    subtotal,
    tax: Math.max(0, amount - subtotal),
    timestamp: context.timestamp ?? new Date(order.created_at),
  }
}

/** In the kitchen, or else on the receipt printer. Throws when neither takes it. */
async function printOnlineOrder(...order: Parameters<typeof toOnlineOrderReceipt>): Promise<void> {
  const receipt = toOnlineOrderReceipt(...order)
  try {
    await printReceiptByFunctionName('kitchen_ticket', receipt)
  } catch (error) {
    console.warn(
      '[OnlineOrderAutoPrinter] kitchen_ticket profile failed, falling back to default printer',
      error,
    )
    await printReceiptByFunction(receipt)
  }
}

export const OnlineOrderAutoPrinter = { printOnlineOrder }
