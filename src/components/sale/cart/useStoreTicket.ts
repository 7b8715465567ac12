import { use } from 'react'

import { showDeviceTickets } from '@/hooks/queries/tickets/device-lists'
import { POSCartContext } from '@/hooks/usePOSCart'
import { saveAsTicket, type TicketRequest, updateTicket } from '@/services/app/cart-tickets'

import { tellTicketStored } from './ticket-notices'

/**
 * Sends the cart to a ticket and enters that in the lists. False when it is refused or fails: the cashier has been told
 * why. Throws when a manager's PIN is due.
 */
export function useStoreTicket(onToast?: (message: string) => void) {
  const cart = use(POSCartContext)!

  return async (request: TicketRequest): Promise<boolean> => {
    const { currentTicketId } = cart.getState()
    const stored = await (currentTicketId ? updateTicket : saveAsTicket)(cart, request)
    if (!stored) return false
    const { ticket } = stored
    // If others have closed the ticket, the added lines were saved as a new one.
    const isUpdate = ticket.id === currentTicketId
    void showDeviceTickets()
    void tellTicketStored(stored, isUpdate, onToast)
    return true
  }
}
