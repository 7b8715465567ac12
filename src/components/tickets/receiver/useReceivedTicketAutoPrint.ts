import { useEffect, useRef } from 'react'

import { showToast } from '@/services/domain/app-functions'
import { KitchenAutoPrinter } from '@/services/domain/printing/kitchen-auto-printer'
import { describeUnprinted } from '@/services/domain/printing/kitchen-auto-printer/failure-text'
import {
  type AlsoWrite,
  forgetReceivedRounds,
  printReceivedRounds,
  type Round,
} from '@/services/domain/printing/received-rounds'
import { useCurrentLocation } from '@/store/useLocationStore'
import type { TicketWithItems } from '@/types/ticket'

import {
  getTicketDisplayName,
  isOnlineOrderTicket,
  isRecentEnoughToPrint,
  ticketItemToCartItem,
} from './received-tickets'

interface Options {
  /** Undefined until they are loaded. */
  tickets: readonly TicketWithItems[] | undefined
  /** When they were last read: they may be the same, and one was opened and paid meanwhile. */
  readAt?: number
  enabled?: boolean
  /** The register's setting. It may be on while nobody is signed in yet. */
  isSwitchedOn?: boolean
}

const isWanted = (ticket: TicketWithItems, startedAt: number) =>
  !isOnlineOrderTicket(ticket) && isRecentEnoughToPrint(ticket, startedAt)

async function print({ ticket, lines, isFirst }: Round, alsoWrite: AlsoWrite): Promise<boolean> {
  const ticketName = getTicketDisplayName(ticket)
  try {
    const meta = {
      ticketId: ticket.id,
      ticketCode: ticket.ticket_code,
      ticketName,
      teamMemberName: ticket.created_by_name,
      isUpdate: !isFirst,
      date: isFirst && ticket.created_at ? new Date(ticket.created_at) : undefined,
    }
    // The whole ticket tells this round from an equal one later.
    const result = await KitchenAutoPrinter.printRound(lines.map(ticketItemToCartItem), meta, {
      saved: ticket.items,
      waitsForPrinter: true,
      alsoWrite,
    })
    if (result.status === 'failed' || result.status === 'waiting')
      showToast(describeUnprinted(result, ticketName), true)
    return result.status !== 'skipped'
  } catch (error) {
    console.warn('[useReceivedTicketAutoPrint] Failed to print received ticket', ticket.id, error)
    return true
  }
}

/** Prints what arrives from other registers while this is on: new tickets, and what is added to them. */
export function useReceivedTicketAutoPrint({
  tickets,
  readAt,
  enabled = true,
  isSwitchedOn = enabled,
}: Options): void {
  const locationId = useCurrentLocation()?.id
  const wasOn = useRef(isSwitchedOn)
  useEffect(() => {
    if (wasOn.current && !isSwitchedOn) void forgetReceivedRounds()
    wasOn.current = isSwitchedOn
  }, [isSwitchedOn])

  useEffect(() => {
    if (!enabled || !tickets || !locationId) return
    printReceivedRounds(tickets, locationId, isWanted, print).catch((error) =>
      console.error('[useReceivedTicketAutoPrint] The received tickets could not be looked through:', error),
    )
  }, [enabled, tickets, readAt, locationId])
}
