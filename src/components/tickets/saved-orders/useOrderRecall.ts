import { router } from 'expo-router'
import { use } from 'react'

import { mayReplaceCart } from '@/components/sale/unsaved-order'
import { SALE_SCREEN } from '@/constants/routes'
import { POSCartContext } from '@/hooks/usePOSCart'
import { consumeAddItemsAuthorization, markTicketActionResult } from '@/services/app/ticket-action-guard'
import { showAlert } from '@/services/platform/device/alert'
import type { Ticket } from '@/types/ticket'

import { useTicketGuard } from '../detail/useTicketGuard'

const NOT_AUTHORIZED = 'Unable to authorize this order recall.'

/** Takes an order into the cart, with a PIN where the location's policy wants one. `pad` is for the passcode pad. */
export function useOrderRecall(onRecalled: () => void) {
  const cart = use(POSCartContext)!
  const { authorize, pad } = useTicketGuard({ noLocation: NOT_AUTHORIZED, denied: NOT_AUTHORIZED })

  async function recallAuthorizedOrder(ticketId: string, eventId: string) {
    if (!(await cart.getState().recallOrder(ticketId))) {
      consumeAddItemsAuthorization(ticketId)
      return showAlert('Order Recall Failed', 'Unable to recall this order. Please try again.')
    }
    void markTicketActionResult(eventId, 'succeeded')
    onRecalled()
    router.dismissTo(SALE_SCREEN)
  }

  async function handleRecall(ticket: Ticket) {
    if (!(await mayReplaceCart(cart))) return
    const approval = await authorize('add_items', ticket)
    if (!approval) return
    await recallAuthorizedOrder(ticket.id, approval.eventId).catch((error) => {
      console.error('Error recalling order:', error)
      showAlert('Error', 'An error occurred while recalling the order. Please try again.')
    })
  }

  return { handleRecall, pad }
}
