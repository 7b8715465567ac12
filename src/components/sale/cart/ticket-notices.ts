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
 * Names the kitchen printers only when they have printed. Only the toast waits for them: the cart is free already. Their
 * failure is told whenever it comes.
 */
export async function tellTicketStored(
  { ticket, printing, contradictsSlips }: StoredTicket,
  isUpdate: boolean,
  onToast?: (message: string) => void,
): Promise<void> {
  const name = ticket.ticketName ?? ''
  const isPrinting = hasKitchenPrinter()
  const [early, shop] = await Promise.all([
    printing && withTimeLimit(printing, patience.toast, () => null),
    isPrinting ? describeKitchenPrinting() : findKitchenPrinting(ticket.locationId).catch(() => null),
  ])
  const sent = isUpdate ? ' and new items sent to kitchen printers' : ' and sent to kitchen printers'
  const stored = `Ticket "${name}" has been ${isUpdate ? 'updated' : 'saved'} successfully`
  // Without a kitchen printer nothing has failed: told of it with every order, people overlook the real failures.
  const isLeftToOthers = early?.status === 'failed' && !isPrinting
  // A register that is asked over a slow line may print all the same. Without a network, none receives the ticket.
  const isPrintedByNone = isLeftToOthers && (shop ? !shop.printsReceivedTickets : !(await mayBeOnline()))
  // The switches of the departments do not say that they keep dishes from the kitchen.
  const isPartly = isPrinting && KitchenAutoPrinter.leavesOut(ticket.items)
  const note =
    printing && isPartly
      ? ' This register prints only for the departments chosen in its ticket settings.'
      : isPrintedByNone
        ? ' This register has no kitchen printer.'
        : ''
  onToast?.(`${stored}${early?.status === 'printed' ? sent : ''}.${note}`)
  const hasSlips = shop?.printsTickets || (printing && (isPrinting || !shop))
  // A register that prints what it receives looks through its own tickets too, and names what has changed.
  const isToldByItself = isPrinting && !isPartly && shop?.printsReceivedTickets
  if (contradictsSlips && hasSlips && !isToldByItself)
    showFailure(`Tell the kitchen what has changed on "${name}": only new items are printed.`)
  if (isLeftToOthers) return

  const result = await printing
  if (result?.status === 'failed' || result?.status === 'waiting')
    showFailure(describeUnprinted(result, name))
}
