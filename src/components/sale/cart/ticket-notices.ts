import type { StoredTicket } from '@/services/app/cart-tickets'
import { showFailure } from '@/services/domain/app-functions'
import { patience } from '@/services/domain/printing/bridge/patience'
import { KitchenAutoPrinter } from '@/services/domain/printing/kitchen-auto-printer'
import { describeUnprinted } from '@/services/domain/printing/kitchen-auto-printer/failure-text'
import {
  describeKitchenPrinting,
  findKitchenPrinting,
  hasKitchenPrinter,
} from '@/services/domain/printing/kitchen-registers'
import { mayBeOnline } from '@/services/platform/online'
import { withTimeLimit } from '@/utils/time'

/**
 * Tells that the ticket is saved, and whether the kitchen has it. Only this message waits for the printers: the cart
 * is free already. If they fail later, that is told too.
 */
export async function tellTicketStored(
  { ticket, printing, contradictsSlips }: StoredTicket,
  isUpdate: boolean,
  onToast?: (message: string) => void,
): Promise<void> {
  const name = ticket.ticketName ?? ''
  const isPrinting = hasKitchenPrinter()
  const [resultSoFar, kitchenPrinting] = await Promise.all([
    printing && withTimeLimit(printing, patience.toast, () => null),
    isPrinting ? describeKitchenPrinting() : findKitchenPrinting(ticket.locationId).catch(() => null),
  ])
  const sent = isUpdate ? ' and new items sent to kitchen printers' : ' and sent to kitchen printers'
  const stored = `Ticket "${name}" has been ${isUpdate ? 'updated' : 'saved'} successfully`
  // Without a kitchen printer here, nothing has failed: warnings at every order would hide the real ones.
  const isLeftToOthers = resultSoFar?.status === 'failed' && !isPrinting
  // Without an answer about the other registers, one may still print. Without a network, none gets the ticket.
  const isPrintedByNone =
    isLeftToOthers && (kitchenPrinting ? !kitchenPrinting.printsReceivedTickets : !(await mayBeOnline()))
  // The settings leave out some departments, but do not say that their dishes are not printed.
  const isPartly = isPrinting && KitchenAutoPrinter.leavesOut(ticket.items)
  const note =
    printing && isPartly
      ? ' This register prints only for the departments chosen in its ticket settings.'
      : isPrintedByNone
        ? ' This register has no kitchen printer.'
        : ''
  onToast?.(`${stored}${resultSoFar?.status === 'printed' ? sent : ''}.${note}`)
  const hasSlips = kitchenPrinting?.printsTickets || (printing && (isPrinting || !kitchenPrinting))
  // A register that prints received tickets also checks its own, and tells the changes itself.
  const isToldByItself = isPrinting && !isPartly && kitchenPrinting?.printsReceivedTickets
  if (contradictsSlips && hasSlips && !isToldByItself)
    showFailure(`Tell the kitchen what has changed on "${name}": only new items are printed.`)
  if (isLeftToOthers) return

  const result = await printing
  if (result?.status === 'failed' || result?.status === 'waiting')
    showFailure(describeUnprinted(result, name))
}
