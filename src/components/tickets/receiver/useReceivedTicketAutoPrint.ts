import { useEffect, useRef } from 'react'

import { showToast } from '@/services/domain/app-functions'
import { KitchenAutoPrinter } from '@/services/domain/printing/kitchen-auto-printer'
import { describePrintFailure } from '@/services/domain/printing/kitchen-auto-printer/failure-text'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import type { TicketWithItems } from '@/types/ticket'

import {
  getTicketDisplayName,
  isOnlineOrderTicket,
  isRecentEnoughToPrint,
  ticketItemToCartItem,
} from './received-tickets'
import { useArrivals } from './useArrivals'

interface Options {
  /** Undefined until they are loaded. */
  tickets: readonly TicketWithItems[] | undefined
  enabled?: boolean
}

async function print(ticket: TicketWithItems) {
  const ticketName = getTicketDisplayName(ticket)
  try {
    const result = await KitchenAutoPrinter.printForNewTicket(ticket.items.map(ticketItemToCartItem), {
      ticketId: ticket.id,
      ticketCode: ticket.ticket_code,
      ticketName,
      teamMemberName: ticket.created_by_name,
      date: ticket.created_at ? new Date(ticket.created_at) : undefined,
    })
    if (result.status === 'failed') showToast(describePrintFailure(result.departments, ticketName), true)
  } catch (error) {
    console.warn('[useReceivedTicketAutoPrint] Failed to print received ticket', ticket.id, error)
  }
}

/** Prints each ticket that arrives from another register while this is on, once. */
export function useReceivedTicketAutoPrint({ tickets, enabled = true }: Options): void {
  const switchedAt = useRef(0)
  useEffect(() => {
    switchedAt.current = Date.now()
  }, [enabled])

  function receive(ticket: TicketWithItems) {
    if (isOnlineOrderTicket(ticket) || !isRecentEnoughToPrint(ticket, switchedAt.current)) return
    const { isLocalTicketId, consumeLocalTicketId } = useLocalTicketPrintGuardStore.getState()
    if (isLocalTicketId(ticket.id)) consumeLocalTicketId(ticket.id)
    else if (ticket.items.length > 0) void print(ticket)
  }

  useArrivals(enabled ? tickets : undefined, receive, enabled)
}
