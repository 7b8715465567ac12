import { router } from 'expo-router'
import { useRef, useState } from 'react'

import { SALE_SCREEN } from '@/constants/routes'
import { usePOSCart } from '@/hooks/usePOSCart'
import {
  authorizeTicketAction,
  markTicketActionResult,
  type TicketActionAuthorization,
  TicketActionOverrideRequiredError,
  type TicketActionRequest,
} from '@/services/app/ticket-action-guard'
import { showAlert } from '@/services/platform/device/alert'
import { useCurrentLocation } from '@/store/useLocationStore'
import type { Ticket } from '@/types/ticket'
import { messageOf } from '@/utils/errors'

const NOT_AUTHORIZED = 'Unable to authorize this order recall.'

/** Takes an order into the cart, with a PIN where the location's policy wants one. `pad` is for the passcode pad. */
export function useOrderRecall(onRecalled: () => void) {
  const recallOrder = usePOSCart((cart) => cart.recallOrder)
  const currentLocationId = useCurrentLocation()?.id
  const [pending, setPending] = useState<TicketActionRequest | null>(null)
  const approval = useRef<TicketActionAuthorization | null>(null)

  async function recallAuthorizedOrder({ ticketId, eventId }: TicketActionAuthorization) {
    try {
      if (!(await recallOrder(ticketId)))
        return showAlert('Order Recall Failed', 'Unable to recall this order. Please try again.')
      void markTicketActionResult(eventId, 'succeeded')
      onRecalled()
      router.dismissTo(SALE_SCREEN)
    } catch (error) {
      console.error('Error recalling order:', error)
      showAlert('Error', 'An error occurred while recalling the order. Please try again.')
    }
  }

  async function handleRecall(ticket: Ticket) {
    const locationId = ticket.location_id ?? currentLocationId
    if (!locationId) return showAlert('Location Required', NOT_AUTHORIZED)
    const request = { ticket, action: 'add_items', locationId } as const
    await authorizeTicketAction(request).then(recallAuthorizedOrder, (error) => {
      if (error instanceof TicketActionOverrideRequiredError) setPending(request)
      else showAlert('Action Denied', messageOf(error, NOT_AUTHORIZED))
    })
  }

  async function validateRecallOverridePin(pin: string) {
    approval.current = pending && (await authorizeTicketAction({ ...pending, pin }).catch(() => null))
    return approval.current !== null
  }

  function onClose() {
    approval.current = null
    setPending(null)
  }

  function onSuccess() {
    const authorization = approval.current
    onClose()
    if (authorization) void recallAuthorizedOrder(authorization)
  }

  return {
    handleRecall,
    pad: { visible: pending !== null, validateCode: validateRecallOverridePin, onSuccess, onClose },
  }
}
