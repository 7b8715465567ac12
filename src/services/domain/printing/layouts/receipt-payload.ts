import type { ReceiptData } from '../receipt-data'
import { feed, KITCHEN_COMMANDS } from './commands'
import { generateTicketPayload } from './department-ticket'
import { LINE_WIDTH } from './formats'
import * as receipts from './receipts'

export const generateRestaurantTicketPayload = (data: ReceiptData, width = LINE_WIDTH): string =>
  generateTicketPayload(
    {
      departmentName: data.storeName === 'Kitchen' ? null : data.storeName,
      ticketId: data.receiptNumber,
      ticketName: data.storeAddress || 'Guest Order',
      dateTime: data.timestamp,
      teamMember: data.cashier,
      serviceType: data.customerName ? 'Dine in' : 'Takeaway',
      items: data.items,
      isUpdate: data.paymentMethod === 'UPDATE TICKET',
    },
    width,
  )

/** In the layout that the payment method asks for. */
export function generateReceiptPayload(data: ReceiptData, width = LINE_WIDTH): string {
  switch (data.paymentMethod) {
    case 'UNPAID BILL':
      return receipts.generateBillPayload(data, width)
    case 'ONLINE ORDER':
      return receipts.generateOnlineOrderBillPayload(data, width)
    case 'Department Ticket':
    case 'UPDATE TICKET':
      return generateRestaurantTicketPayload(data, width)
    default:
      return receipts.generateReceiptPayload(data, width)
  }
}

export const shouldForceBillCut = (data?: ReceiptData | null): boolean =>
  /^(unpaid bill|bill)$/i.test(data?.paymentMethod ?? '') ||
  /^(ticket bill|order)$/i.test(data?.paymentType ?? '')

/** From the print head to the knife. */
const LINES_TO_CUT = 5

export function appendFullCutCommand(text: string): string {
  const { PARTIAL_CUT } = KITCHEN_COMMANDS
  if (text.includes(PARTIAL_CUT)) return text
  return (text && `${text}\n`) + feed(LINES_TO_CUT) + PARTIAL_CUT
}
