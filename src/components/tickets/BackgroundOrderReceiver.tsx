import { useAutoPrintOnlineOrders, useOnlineOrders } from '@/hooks/queries/useOnlineOrders'
import { useTicketsByStatus } from '@/hooks/queries/useTickets'
import { useAuth } from '@/hooks/useAuth'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'

import { useReceivedTicketAutoPrint } from './receiver/useReceivedTicketAutoPrint'
import { useTicketArrivalNotifications } from './receiver/useTicketArrivalNotifications'

/** Watches for the tickets of other registers and for online orders, whatever screen is open. Draws nothing. */
export function BackgroundOrderReceiver() {
  const enabled = Boolean(useAuth().user?.id)
  const printsReceived = useTicketDisplaySettingsStore((state) => state.autoPrintReceivedTickets)
  const { data: tickets } = useTicketsByStatus('active')
  const { data: onlineOrders } = useOnlineOrders()

  // In this order: the first reads the marker of a ticket that was made here, and the last removes it.
  useTicketArrivalNotifications({ tickets, onlineOrders, enabled })
  useAutoPrintOnlineOrders({ onlineOrders, enabled })
  useReceivedTicketAutoPrint(printsReceived, enabled)
  return null
}
