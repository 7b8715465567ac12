import type { StoredTicket } from '@/services/app/cart-tickets'
import { showFailure } from '@/services/domain/app-functions'
import { patience } from '@/services/domain/printing/bridge/patience'
import { KitchenAutoPrinter, type KitchenPrintResult } from '@/services/domain/printing/kitchen-auto-printer'
import { describeUnprinted } from '@/services/domain/printing/kitchen-auto-printer/failure-text'
import {
  describeKitchenPrinting,
  findKitchenPrinting,
  hasKitchenPrinter,
} from '@/services/domain/printing/kitchen-registers'
import { listAddedQuantities } from '@/services/domain/ticket-service/line-comparison'
import { mayBeOnline } from '@/services/platform/online'
import { withTimeLimit } from '@/utils/time'

interface KitchenPrinting {
  printsTickets: boolean
  printsReceivedTickets: boolean
}

/** What is known a moment after a ticket was stored. */
export interface StoredTicketFacts {
  name: string
  isUpdate: boolean
  /** Dishes on the kitchen's earlier slips have changed or gone, but only added dishes are printed. */
  contradictsSlips: boolean
  /** What those slips call the ticket, if that has changed. */
  nameOnSlips?: string | null
  /** What became of the slip that this register was to print. Null when none was asked for. */
  slip: KitchenPrintResult['status'] | 'under way' | null
  /** This register has a printer for the kitchen. */
  hasPrinter: boolean
  /** It prints for some departments only, and the ticket has dishes of others. */
  leavesOut: boolean
  here: KitchenPrinting
  /** Null when they have not answered. A register with a printer does not ask them. */
  others: KitchenPrinting | null
  isOnline: boolean
}

/** What to say at once. The warning is for what the kitchen cannot read anywhere. */
export function describeStoredTicket(known: StoredTicketFacts): { notice: string; warning: string | null } {
  const { name, isUpdate, slip, hasPrinter, leavesOut, here, others, isOnline } = known
  // Without an answer of the other registers, one may still print. Without a network, none gets the ticket.
  const isPrintedElsewhere = others ? others.printsReceivedTickets : isOnline
  // What was added is on paper there, or will be.
  const reachesKitchen = hasPrinter ? slip !== null && slip !== 'failed' : isPrintedElsewhere

  let notice = `Ticket "${name}" has been ${isUpdate ? 'updated' : 'saved'} successfully`
  if (slip === 'printed') notice += ` and ${isUpdate ? 'new items ' : ''}sent to kitchen printers`
  notice += '.'
  // The settings leave out some departments, but do not say that their dishes are not printed.
  if (slip && leavesOut)
    notice += ' This register prints only for the departments chosen in its ticket settings.'
  else if (slip === 'failed' && !hasPrinter && !reachesKitchen)
    notice += others?.printsTickets
      ? ' To print it, the register with the kitchen printer must be running, with "Auto-print received tickets" switched on.'
      : ' This register has no kitchen printer.'

  const hasSlips = others ? others.printsTickets : slip !== null || here.printsTickets
  // A register that prints received tickets also checks its own, and tells the changes itself.
  const isToldByItself = here.printsReceivedTickets && !leavesOut
  const reason = reachesKitchen ? ': only new items are printed' : ''
  const warnings = [
    known.nameOnSlips && `Tell the kitchen: "${known.nameOnSlips}" is now "${name}".`,
    known.contradictsSlips && !isToldByItself && `Tell the kitchen what has changed on "${name}"${reason}.`,
  ]
  return { notice, warning: (hasSlips && warnings.filter(Boolean).join(' ')) || null }
}

/**
 * Tells that the ticket is saved, and whether the kitchen has it. Only this message waits for the printers: the cart
 * is free already. If they fail later, that is told too.
 */
export async function tellTicketStored(
  { ticket, printing, contradictsSlips = false, nameOnSlips }: StoredTicket,
  isUpdate: boolean,
  onToast?: (message: string) => void,
): Promise<void> {
  const name = ticket.ticketName ?? ''
  const here = describeKitchenPrinting()
  // With its switches off, a register leaves the kitchen to another one, as if it had no printer.
  const hasPrinter = hasKitchenPrinter() && (printing !== null || here.printsTickets)
  const [slip, others] = await Promise.all([
    printing && withTimeLimit(printing, patience.toast, () => ({ status: 'under way' as const })),
    hasPrinter ? null : findKitchenPrinting(ticket.locationId).catch(() => null),
  ])
  const hasNewDishes = listAddedQuantities(ticket.loaded?.items ?? [], ticket.items).length > 0
  const isLeftToOthers = !printing && hasNewDishes && others?.expectsReceivedTickets
  const { notice, warning } = describeStoredTicket({
    name,
    isUpdate,
    contradictsSlips,
    nameOnSlips,
    slip: isLeftToOthers ? 'failed' : slip && slip.status,
    hasPrinter,
    leavesOut: hasPrinter && KitchenAutoPrinter.leavesOut(ticket.items),
    here,
    others,
    isOnline: await mayBeOnline(),
  })
  onToast?.(notice)
  if (warning) showFailure(warning)

  const result = await printing
  // Without a kitchen printer here, nothing has failed: warnings at every order would hide the real ones.
  if (result?.status === 'waiting' || (result?.status === 'failed' && hasPrinter))
    showFailure(describeUnprinted(result, name))
}
