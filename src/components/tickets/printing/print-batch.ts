/*
 * Prints several tickets, as kitchen tickets or as bills, one after another, and then sums up in
 * one alert which came out. The two exported handlers differ only in the Batch they pass: the
 * action to authorize, the wording and the print step. A ticket that is refused or fails doesn't
 * stop the ones after it. The store's printing flag keeps a second batch from starting meanwhile.
 */
import {
  authorizeTicketAction,
  type TicketActionAuthorization,
  TicketActionOverrideRequiredError,
} from '@/services/app/ticket-action-guard'
import type { TicketAction } from '@/services/domain/ticket-service/action-policy'
import { showAlert } from '@/services/platform/device/alert'
import { useLocationStore } from '@/store/useLocationStore'
import { useTicketStore } from '@/store/useTicketStore'
import type { TicketWithItems } from '@/types/ticket'

import { canAccessTicket, type Viewer } from '../board/rules'
import { ticketName, ticketTitle } from '../board/texts'
import {
  describeWaiting,
  namingDepartments,
  printBill,
  printForKitchen,
  requirePrinter,
  whilePrinting,
} from './print-ticket'

interface Batch {
  action: TicketAction
  /** No PIN is asked for in a batch: such a ticket is left out. */
  needsPin: string
  /**
   * Told when authorization fails for some reason other than a missing PIN.
   */
  refused: string
  allPrinted: string
  mayPrint?: (ticket: TicketWithItems) => boolean
  /** True when it has printed. Tells of a failure. */
  print: (ticket: TicketWithItems, leave: TicketActionAuthorization) => Promise<boolean>
}

async function printOne(ticket: TicketWithItems, { action, needsPin, refused, mayPrint, print }: Batch) {
  // A ticket without a location of its own is authorized against the one currently selected.
  const locationId = ticket.location_id ?? useLocationStore.getState().currentLocation?.id
  // Such a ticket is skipped without an alert of its own and turns up in the summary as not
  // printed. Where a batch has no mayPrint the call gives undefined, which is not false, so the
  // ticket goes on.
  if (!locationId || mayPrint?.(ticket) === false) return false
  // A refusal is told at once and ends here, leaving no authorization to print with, so the loop
  // can carry on.
  const leave = await authorizeTicketAction({ ticket, action, locationId }).catch((error) =>
    showAlert('Override Required', error instanceof TicketActionOverrideRequiredError ? needsPin : refused),
  )
  return leave ? print(ticket, leave) : false
}

async function printEach(tickets: readonly TicketWithItems[], batch: Batch) {
  // Checked once before the loop, so without a printer no ticket is authorized and no summary is
  // shown.
  if (!(await requirePrinter())) return
  const printed: string[] = []
  const missing: string[] = []
  // Each ticket is awaited before the next, which keeps the prints and the names in the order of
  // selection.
  for (const ticket of tickets) {
    const outcome = (await printOne(ticket, batch)) ? printed : missing
    outcome.push(ticketName(ticket))
  }
  const notPrinted = `Not printed: ${missing.join(', ')}`
  // Two printed out of three gives "Print Incomplete" with both lists, while none printed gives
  // only the missing names.
  if (missing.length === 0) showAlert('Print Complete', batch.allPrinted)
  else if (printed.length === 0) showAlert('Nothing Printed', notPrinted)
  else showAlert('Print Incomplete', `Printed: ${printed.join(', ')}\n${notPrinted}`)
}

async function printBatch(tickets: readonly TicketWithItems[], batch: Batch): Promise<void> {
  // Read at the moment of the call. An empty selection returns before the cleanup below, so the
  // print options stay as they are.
  const { isPrinting, setPrintOptionsVisible } = useTicketStore.getState()
  if (isPrinting) return
  if (tickets.length === 0)
    return showAlert('No Tickets Selected', 'Please select at least one ticket to print.')
  // The print options are hidden however the run ends, be it printed, partly printed or thrown.
  await whilePrinting(() => printEach(tickets, batch)).finally(() => setPrintOptionsVisible(false))
}

export const handlePrintTickets = (tickets: readonly TicketWithItems[]) =>
  printBatch(tickets, {
    action: 'ticket_print',
    needsPin: 'Open this ticket and enter an owner or manager PIN to print it.',
    refused: 'This ticket print could not be authorized.',
    allPrinted: 'Kitchen ticket(s) have been sent to the printer.',
    // Only "printed" counts as success. A failed ticket names its departments, a waiting one says
    // what it waits for, and both are listed as not printed.
    async print(ticket, leave) {
      const result = await printForKitchen(ticket, leave)
      if (result.status === 'failed')
        showAlert(
          'Print Error',
          namingDepartments(`Failed to print ticket for ${ticketTitle(ticket)}`, result.departments),
        )
      if (result.status === 'waiting') showAlert('Not Printed Yet', describeWaiting(result))
      return result.status === 'printed'
    },
  })

export const handlePrintBills = (tickets: readonly TicketWithItems[], viewer: Viewer) =>
  printBatch(tickets, {
    action: 'bill_print',
    needsPin: 'Open this ticket and enter an owner or manager PIN to reprint its bill.',
    refused: 'This bill print could not be authorized.',
    allPrinted: 'Selected bill(s) have been sent to the printer.',
    // Bills are held to the viewer's access to each ticket, a check that kitchen tickets don't
    // have here.
    mayPrint: (ticket) => canAccessTicket(ticket, viewer),
    print: (ticket, leave) =>
      printBill(ticket, leave, {
        isBatch: true,
        failure: `Failed to print bill for "${ticket.ticket_name || ticket.id.slice(0, 6)}".`,
      }),
  })
