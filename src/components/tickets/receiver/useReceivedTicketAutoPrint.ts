import { useEffect, useRef } from 'react'

import { showFailure, showToast } from '@/services/domain/app-functions'
import { KitchenAutoPrinter } from '@/services/domain/printing/kitchen-auto-printer'
import { describeUnprinted } from '@/services/domain/printing/kitchen-auto-printer/failure-text'
import {
  type AlsoWrite,
  type DishChange,
  forgetReceivedRounds,
  printReceivedRounds,
  type Round,
} from '@/services/domain/printing/received-rounds'
import { dispatchAppNotification } from '@/services/notifications/app-notification-service'
import { randomUUID } from '@/services/platform/device/random'
import { useCurrentLocation } from '@/store/useLocationStore'
import type { TicketWithItems } from '@/types/ticket'
import { withoutNoise } from '@/utils/numbers'

import {
  getTicketDisplayName,
  isOnlineOrderTicket,
  isRecentEnoughToPrint,
  ticketItemToCartItem,
} from './received-tickets'

interface Options {
  /** When the open tickets were last read. */
  readAt: number
  enabled?: boolean
  /** The register's setting. It may be on while nobody is signed in yet. */
  isSwitchedOn?: boolean
}

const isWanted = (ticket: TicketWithItems, startedAt: number) =>
  !isOnlineOrderTicket(ticket) && isRecentEnoughToPrint(ticket, startedAt)

async function print({ ticket, lines, isFirst }: Round, alsoWrite: AlsoWrite): Promise<void> {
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
  } catch (error) {
    console.warn('[useReceivedTicketAutoPrint] Failed to print received ticket', ticket.id, error)
  }
}

function describeChange({ line, isLess }: DishChange): string | null {
  const item = ticketItemToCartItem(line)
  // The kitchen has served it, or another register prints for its department.
  if (line.status === 'completed' || KitchenAutoPrinter.leavesOut([item])) return null
  const [dish] = KitchenAutoPrinter.mapCartItems([item])
  const { itemName, modifiers = [], note } = dish!
  const wish = [...modifiers, note].filter(Boolean).join(', ') || 'no note'
  return isLess ? `${itemName} less` : `${itemName}: ${wish}`
}

/** Only new dishes are printed. The notification stays, should nobody be at the register. */
function tellChanges(changes: readonly DishChange[]) {
  for (const ticket of new Set(changes.map((change) => change.ticket))) {
    const sums = new Map<string, number>()
    for (const change of changes) {
      const text = change.ticket === ticket && describeChange(change)
      if (text) sums.set(text, withoutNoise((sums.get(text) ?? 0) + change.quantity))
    }
    if (sums.size === 0) continue
    const texts = [...sums].map(([text, quantity]) => `${quantity} x ${text}`)
    const body = `Tell the kitchen what has changed on "${getTicketDisplayName(ticket)}": ${texts.join('; ')}.`
    showFailure(body)
    void dispatchAppNotification({
      category: 'ticket.received',
      channelId: 'ticket-received',
      eventKey: `ticket-changed:${randomUUID()}`,
      title: 'Order changed',
      body,
    })
  }
}

/** Prints what arrives from other registers while this is on: new tickets, and what is added to them. */
export function useReceivedTicketAutoPrint({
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
    if (!enabled || !readAt || !locationId) return
    printReceivedRounds(locationId, isWanted, print, tellChanges).catch((error) =>
      console.error('[useReceivedTicketAutoPrint] The received tickets could not be looked through:', error),
    )
  }, [enabled, readAt, locationId])
}
