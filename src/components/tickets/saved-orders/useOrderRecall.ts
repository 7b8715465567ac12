import { router } from 'expo-router'

import { SALE_SCREEN } from '@/constants/routes'
import type { Ticket } from '@/types/ticket'

import { useRecall } from '../detail/useRecall'
import { useTicketGuard } from '../detail/useTicketGuard'

const NOT_AUTHORIZED = 'Unable to authorize this order recall.'

/** Takes an order into the cart, with a PIN where the location's policy wants one. `pad` is for the passcode pad. */
export function useOrderRecall(onRecalled: () => void) {
  const { authorize, pad } = useTicketGuard({ noLocation: NOT_AUTHORIZED, denied: NOT_AUTHORIZED })
  const recall = useRecall(authorize, [
    'Order Recall Failed',
    'Unable to recall this order. Please try again.',
  ])

  async function handleRecall(ticket: Ticket) {
    if (!(await recall(ticket))) return
    onRecalled()
    router.dismissTo(SALE_SCREEN)
  }

  return { handleRecall, pad }
}
