import type { StoredTicket } from '@/services/app/cart-tickets'
import { showFailure } from '@/services/domain/app-functions'
import { describeUnprinted } from '@/services/domain/printing/kitchen-auto-printer/failure-text'
import { withTimeLimit } from '@/utils/time'

/** A printer that is well has answered by then. Only the toast waits for it: the cart is free already. */
const PRINTER_PATIENCE_MS = 1000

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
  onToast?.(`${stored}${early?.status === 'printed' ? sent : ''}.`)

  const result = await printing
  if (result?.status === 'failed' || result?.status === 'waiting')
    showFailure(describeUnprinted(result, name))
}
