import { use } from 'react'

import { mayReplaceCart } from '@/components/sale/unsaved-order'
import { POSCartContext } from '@/hooks/usePOSCart'
import { useWanted } from '@/hooks/useWanted'
import { consumeAddItemsAuthorization, markTicketActionResult } from '@/services/app/ticket-action-guard'
import { showAlert } from '@/services/platform/device/alert'
import type { Ticket } from '@/types/ticket'

import type { Authorize } from './useTicketGuard'

/** Loads a ticket into the cart, unless the operator has gone on to something else meanwhile. True when it is there. */
export function useRecall(authorize: Authorize, failure: [title: string, message: string]) {
  const cart = use(POSCartContext)!
  const beginAttempt = useWanted()

  return async (ticket: Ticket): Promise<boolean> => {
    const isWanted = beginAttempt()
    const mayReplace = await mayReplaceCart(cart)
    const approval = mayReplace && (await authorize('add_items', ticket))
    if (!approval) return false
    const mayTake = () => isWanted() && mayReplace()
    const isRecalled = await cart.getState().recallOrder(ticket.id, mayTake)
    void markTicketActionResult(approval.eventId, isRecalled ? 'succeeded' : 'failed')
    if (isRecalled) return true
    consumeAddItemsAuthorization(ticket.id, approval.eventId)
    if (mayTake()) showAlert(...failure)
    return false
  }
}
