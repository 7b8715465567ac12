import type { StoredTicket } from '@/services/app/cart-tickets'
import { showFailure } from '@/services/domain/app-functions'
import { describeUnprinted } from '@/services/domain/printing/kitchen-auto-printer/failure-text'
import { isKitchenProfile, usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import { withTimeLimit } from '@/utils/time'

/** A printer that is well has answered by then. Only the toast waits for it: the cart is free already. */
const PRINTER_PATIENCE_MS = 1000

/** One that was assigned and is gone counts: its tickets are missed. */
const hasKitchenPrinter = () =>
  usePrinterProfilesStore
    .getState()
    .profiles.some((profile) => profile.enabled && profile.assignedPrinterId && isKitchenProfile(profile))

/** Names the kitchen printers only when they have printed. Their failure is told whenever it comes. */
export async function tellTicketStored(
  { ticket, printing }: StoredTicket,
  isUpdate: boolean,
  onToast?: (message: string) => void,
): Promise<void> {
  const name = ticket.ticketName ?? ''
  const early = printing && (await withTimeLimit(printing, PRINTER_PATIENCE_MS, () => null))
  const sent = isUpdate ? ' and new items sent to kitchen printers' : ' and sent to kitchen printers'
  const stored = `Ticket "${name}" has been ${isUpdate ? 'updated' : 'saved'} successfully`
  // Where none was ever set up nothing fails: told of a failure with every order, people overlook the real ones.
  const isWithoutPrinter = early?.status === 'failed' && !hasKitchenPrinter()
  const note = isWithoutPrinter ? ' This register has no kitchen printer.' : ''
  onToast?.(`${stored}${early?.status === 'printed' ? sent : ''}.${note}`)
  if (isWithoutPrinter) return

  const result = await printing
  if (result?.status === 'failed' || result?.status === 'waiting')
    showFailure(describeUnprinted(result, name))
}
