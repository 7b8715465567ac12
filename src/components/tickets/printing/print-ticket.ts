import { findPartPaid } from '@/components/sale/chargeable-ticket'
import { markTicketActionResult, type TicketActionAuthorization } from '@/services/app/ticket-action-guard'
import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import { amountDueOf } from '@/services/domain/cart/ticket-total'
import { titleFor } from '@/services/domain/cart/whose-payment'
import { ThermalPrinterService } from '@/services/domain/printing'
import { KitchenAutoPrinter, type KitchenPrintResult } from '@/services/domain/printing/kitchen-auto-printer'
import { readTaxCopies } from '@/services/domain/tax-service'
import { showAlert } from '@/services/platform/device/alert'
import { printersUnavailableReason } from '@/services/platform/device/printer-support'
import { useAppStore } from '@/store/useAppStore'
import { useLocationStore } from '@/store/useLocationStore'
import { useTicketStore } from '@/store/useTicketStore'
import type { TicketWithItems } from '@/types/ticket'
import { messageOf } from '@/utils/errors'

import { NO_MATCHING_LINES, ticketName } from '../board/texts'
import { hideDetail, patchShownTicket } from '../detail/selection'
import { ticketItemToCartItem } from '../receiver/received-tickets'
import { buildBill } from './bill'

// Prints that the guard has allowed. Each reports its outcome to the guard, and throws nothing.

type Leave = TicketActionAuthorization

const PRINT_FAILED = 'Print failed'
const SKIPPED = { duplicate: 'Ticket was already sent to printer.', 'nothing-to-print': NO_MATCHING_LINES }

export async function requirePrinter(): Promise<boolean> {
  if (await ThermalPrinterService.hasConnectedPrinter()) return true
  showAlert(
    'No Printer Connected',
    printersUnavailableReason ?? 'Please connect a thermal printer before printing.',
  )
  return false
}

/** A printer takes its time: whoever has gone on to another ticket is told whose this was. */
const titleOf = (ticket: TicketWithItems, title: string): string =>
  useTicketStore.getState().selectedTicketForDetail?.id === ticket.id
    ? title
    : titleFor(ticketName(ticket), title)

export function whilePrinting<Result>(print: () => Promise<Result>): Promise<Result> {
  const { setIsPrinting } = useTicketStore.getState()
  setIsPrinting(true)
  return print().finally(() => setIsPrinting(false))
}

/** True when it has printed. Tells of a failure. */
export async function printBill(
  ticket: TicketWithItems,
  { eventId, billPrintCount }: Leave,
  { isBatch = false, failure = 'Failed to print bill.' } = {},
): Promise<boolean> {
  const tell = (title: string, text: string) => showAlert(isBatch ? title : titleOf(ticket, title), text)
  // Should the network end now, this count decides whether a change needs the PIN.
  patchShownTicket(ticket.id, () => ({ bill_print_count: billPrintCount }))
  const profile = useAppStore.getState().userProfile
  const location = useLocationStore.getState().currentLocation
  try {
    const total_amount = await amountDueOf(ticket, taxRulesOf(...(await readTaxCopies())))
    const bill = ThermalPrinterService.createReceiptDataFromPayment(
      buildBill({ ...ticket, total_amount }, { profile, location, isBatch }),
    )
    const { paid } = await findPartPaid(ticket)
    const paidParts = paid ? [{ method: 'Already paid', amount: paid }] : []
    await ThermalPrinterService.printReceiptByFunctionName('bill', { ...bill, paidParts })
    void markTicketActionResult(eventId, 'succeeded')
    return true
  } catch (error) {
    console.error('[TicketsScreen] Failed to print bill', error)
    const message = messageOf(error, PRINT_FAILED)
    void markTicketActionResult(eventId, 'failed', message)
    if (message.includes('No enabled printer profile')) {
      tell(
        'Bill Printer Not Configured',
        'No enabled bill printer profile is configured or assigned to a printer. Please enable a Bill profile in Hardware settings.',
      )
    } else tell('Print Error', failure)
    return false
  }
}

/** The lines bring their departments from the catalog, so that they find their printers offline too. */
export async function printForKitchen(
  ticket: TicketWithItems,
  { eventId }: Leave,
): Promise<KitchenPrintResult> {
  const items = ticket.items.map(ticketItemToCartItem)
  const meta = {
    ticketId: ticket.id,
    ticketCode: ticket.ticket_code,
    ticketName: ticketName(ticket),
    teamMemberName: ticket.created_by_name,
  }
  const result = await KitchenAutoPrinter.printWholeOrder(items, meta).catch((error): KitchenPrintResult => {
    console.error('Error printing kitchen ticket:', error)
    return { status: 'failed', departments: [], message: messageOf(error, PRINT_FAILED) }
  })
  if (result.status === 'printed') void markTicketActionResult(eventId, 'succeeded')
  else
    void markTicketActionResult(
      eventId,
      'failed',
      'reason' in result ? SKIPPED[result.reason] : result.message,
    )
  return result
}

/** A failure's text, with the departments that got no slip. */
export const namingDepartments = (text: string, departments: readonly string[]) =>
  departments.length > 0 ? `${text}\n\nNot printed: ${departments.join(', ')}` : text

/** What the printer lacks, and that nobody has to ask for the ticket again. */
export const describeWaiting = ({ message }: { message: string }): string =>
  `${message}. The ticket prints by itself as soon as the printer is ready.`

export async function handlePrintBillDirect(ticket: TicketWithItems, leave: Leave): Promise<void> {
  if (!(await whilePrinting(() => printBill(ticket, leave)))) return
  const title = titleOf(ticket, 'Print Complete')
  hideDetail(ticket.id)
  showAlert(title, 'Bill has been sent to the printer.')
}

export async function handlePrintKitchenTicket(ticket: TicketWithItems, leave: Leave): Promise<void> {
  const result = await whilePrinting(() => printForKitchen(ticket, leave))
  const tell = (title: string, text: string) => showAlert(titleOf(ticket, title), text)
  if (result.status === 'skipped') return tell('Nothing Printed', SKIPPED[result.reason])
  if (result.status === 'failed')
    return tell('Error', namingDepartments('Failed to print kitchen ticket.', result.departments))
  if (result.status === 'waiting') return tell('Not Printed Yet', describeWaiting(result))
  const title = titleOf(ticket, 'Success')
  hideDetail(ticket.id)
  showAlert(title, 'Department tickets sent to printer.')
}
