import { unpaidNoteOf } from '@/services/domain/online-order-service/records'
import { formatTicketCodeForDisplay } from '@/services/domain/ticket-service/ticket-code'
import { usePrintJobsStore } from '@/store/usePrintJobsStore'
import type { OnlineOrder, OnlineOrderLineItem, OnlineOrderPrintItem } from '@/types/online-order'
import { messageOf } from '@/utils/errors'

import { isDefaultVariation } from './kitchen-auto-printer/lines'
import { layOut } from './delivery'
import { dropPrintJobs, addPrintJobs } from './waiting-jobs'
import { markAsPossibleCopy } from './waiting-jobs/copy-mark'
import type { AlsoWrite } from './own-rounds'
import { printReceiptByFunction, receiptText, requirePrinterOf, requireProfileId } from './print-routing'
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
    unpaidStatus: unpaidNoteOf(order),
    subtotal,
    tax: Math.max(0, amount - subtotal),
    timestamp: context.timestamp ?? new Date(order.created_at),
  }
}

/** Null when it has printed, else why it has to wait. Throws when the kitchen has no printer. */
async function printInKitchen(
  signature: string,
  receipt: ReceiptData,
  ticketId: string,
  alsoWrite?: AlsoWrite,
): Promise<string | null> {
  const profileId = await requireProfileId('kitchen_ticket')
  const text = layOut(receiptText(receipt), await requirePrinterOf(profileId))
  const title = ['Online order', receipt.customerName].filter(Boolean).join(' - ')
  const [printing] = await addPrintJobs([{ profileId, ticketId, title, signature, text }], alsoWrite)
  const outcome = await printing
  return outcome?.status === 'waiting' ? outcome.reason : null
}

/**
 * Prints in the kitchen, else on the receipt printer. Throws when neither prints now: the kitchen's prints it later.
 */
async function printOnlineOrder(
  order: OnlineOrder,
  printItems: readonly OnlineOrderPrintItem[],
  context: OnlineOrderPrintContext,
  alsoWrite?: AlsoWrite,
): Promise<void> {
  const receipt = toOnlineOrderReceipt(order, printItems, context)
  const signature = `online order ${order.id}`
  const obstacle = await printInKitchen(signature, receipt, context.ticketId, alsoWrite).catch((error) =>
    messageOf(error, 'failed'),
  )
  if (obstacle === null) return
  console.warn(
    '[OnlineOrderAutoPrinter] kitchen_ticket profile failed, falling back to default printer',
    obstacle,
  )
  const waiting = usePrintJobsStore.getState().jobs.filter((job) => job.signature === signature)
  // A kitchen printer that has run out of paper halfway prints the rest when it has some.
  const isInKitchenToo = waiting.some(({ isSent }) => isSent)
  await printReceiptByFunction(receipt, undefined, isInKitchenToo ? markAsPossibleCopy : undefined)
  await dropPrintJobs(waiting.map((job) => job.id))
}

/** Whether this register has a printer for online orders, working or not. */
async function hasPrinter(): Promise<boolean> {
  for (const name of ['kitchen_ticket', 'receipt'] as const) {
    const printer = await requireProfileId(name)
      .then(requirePrinterOf)
      .catch(() => null)
    if (printer) return true
  }
  return false
}

export const OnlineOrderAutoPrinter = { printOnlineOrder, hasPrinter }
