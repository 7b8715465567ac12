import { announceOnlineOrder } from '@/services/app/online-order-intake'
import { notifyTicketReceived } from '@/services/notifications/app-notification-service'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import type { OnlineOrder } from '@/types/online-order'
import type { TicketWithItems } from '@/types/ticket'

import { getTicketDisplayName, isOnlineOrderTicket } from './received-tickets'
import { useArrivals } from './useArrivals'

interface Options {
  /** Both undefined until they are loaded. */
  tickets: readonly TicketWithItems[] | undefined
  onlineOrders: readonly OnlineOrder[] | undefined
  enabled?: boolean
}

function announceTicket(ticket: TicketWithItems) {
  const { prune, isLocalTicketId } = useLocalTicketPrintGuardStore.getState()
  prune()
  if (isLocalTicketId(ticket.id)) return
  void notifyTicketReceived({
    ticketId: ticket.id,
    ticketName: getTicketDisplayName(ticket),
    itemCount: ticket.items.length,
    source: isOnlineOrderTicket(ticket) ? 'online-order' : 'saved-ticket',
  })
}

export function useTicketArrivalNotifications({ tickets, onlineOrders, enabled = true }: Options): void {
  useArrivals(enabled ? tickets : undefined, announceTicket)
  useArrivals(enabled ? onlineOrders : undefined, (order) => {
    if (order.status === 'NEW') void announceOnlineOrder(order)
  })
}
