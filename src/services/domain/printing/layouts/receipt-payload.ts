import type { ReceiptData } from '../receipt-data'
import { feed, KITCHEN_COMMANDS } from './commands'
import { generateTicketPayload } from './department-ticket'
import * as receipts from './receipts'

export const generateRestaurantTicketPayload = (data: ReceiptData): string =>
  generateTicketPayload({
    departmentName: data.storeName === 'Kitchen' ? null : data.storeName,
    ticketId: data.receiptNumber,
    ticketName: data.storeAddress || 'Guest Order',
    dateTime: data.timestamp,
    teamMember: data.cashier,
    serviceType: data.customerName ? 'Dine in' : 'Takeaway',
    items: data.items,
    isUpdate: data.paymentMethod === 'UPDATE TICKET',
  })

/** In the layout that the payment method asks for. */
export function generateReceiptPayload(data: ReceiptData): string {
  switch (data.paymentMethod) {
    case 'UNPAID BILL':
      return receipts.generateBillPayload(data)
    case 'ONLINE ORDER':
      return receipts.generateOnlineOrderBillPayload(data)
    case 'Department Ticket':
    case 'UPDATE TICKET':
      return generateRestaurantTicketPayload(data)
    default:
      return receipts.generateReceiptPayload(data)
  }
}

export const shouldForceBillCut = (data?: ReceiptData | null): boolean =>
  /^(unpaid bill|bill)$/i.test(data?.paymentMethod ?? '') ||
  /^(ticket bill|order)$/i.test(data?.paymentType ?? '')

export function appendFullCutCommand(text: string): string {
  const { PARTIAL_CUT } = KITCHEN_COMMANDS
  if (text.includes(PARTIAL_CUT)) return text
  return (text && `${text}\n`) + feed(1) + PARTIAL_CUT
}
