import { useEffect, useRef } from 'react'

import { useIsOnline } from '@/hooks/useIsOnline'
import { showFailure, showToast } from '@/services/domain/app-functions'
import { toPaidOrder } from '@/services/domain/online-order-service/records'
import { KitchenAutoPrinter } from '@/services/domain/printing/kitchen-auto-printer'
import { describeUnprinted } from '@/services/domain/printing/kitchen-auto-printer/failure-text'
import { OnlineOrderAutoPrinter } from '@/services/domain/printing/online-order-auto-printer'
import type { AlsoWrite } from '@/services/domain/printing/own-rounds'
import {
  type DishChange,
  followReceivedRounds,
  forgetReceivedRounds,
  keepLookingForRounds,
  type Round,
  type RoundsPrinter,
} from '@/services/domain/printing/received-rounds'
import { dispatchAppNotification } from '@/services/notifications/app-notification-service'
import { randomUUID } from '@/services/platform/device/random'
import { useCurrentLocation } from '@/store/useLocationStore'
import { withoutNoise } from '@/utils/numbers'

import { getTicketDisplayName, isRecentEnoughToPrint, ticketItemToCartItem } from './received-tickets'

async function printTicket({ ticket, lines, isFirst, ...round }: Round, alsoWrite: AlsoWrite) {
  const ticketName = getTicketDisplayName(ticket)
  const meta = {
    ticketId: ticket.id,
    ticketCode: ticket.ticket_code,
    ticketName,
    // Somebody else may have ordered a further round.
    teamMemberName: isFirst ? ticket.created_by_name : null,
    isUpdate: !isFirst,
    date: isFirst && ticket.created_at ? new Date(ticket.created_at) : undefined,
  }
  const options = { ...round, alsoWrite }
  const result = await KitchenAutoPrinter.printRound(lines.map(ticketItemToCartItem), meta, options)
  if (result.status === 'failed' || result.status === 'waiting')
    showToast(describeUnprinted(result, ticketName), true)
}

async function print(round: Round, alsoWrite: AlsoWrite): Promise<void> {
  const { id: ticketId, ticket_code, web_order } = round.ticket
  try {
    if (web_order) {
      const context = { ticketId, ticketCode: ticket_code ?? '' }
      await OnlineOrderAutoPrinter.printOnlineOrder(toPaidOrder(web_order), [], context, alsoWrite)
    } else await printTicket(round, alsoWrite)
  } catch (error) {
    console.warn('[useReceivedTicketAutoPrint] Failed to print received ticket', ticketId, error)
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

const printer: RoundsPrinter = { isWanted: isRecentEnoughToPrint, print, tell: tellChanges }

/**
 * Prints what other registers order while this is on: new tickets, and what is added to them. It may be switched on while
 * nobody is signed in yet.
 */
export function useReceivedTicketAutoPrint(isSwitchedOn: boolean, isSignedIn: boolean): void {
  const locationId = useCurrentLocation()?.id
  const isOnline = useIsOnline()
  const wasOn = useRef(isSwitchedOn)
  useEffect(() => {
    if (wasOn.current && !isSwitchedOn) void forgetReceivedRounds()
    wasOn.current = isSwitchedOn
  }, [isSwitchedOn])

  const followed = isSwitchedOn && isSignedIn ? locationId : undefined
  useEffect(() => {
    if (followed) return followReceivedRounds(followed, printer)
  }, [followed])

  // At once, and not when the feed is back: guests have waited while there was no network.
  useEffect(() => {
    if (followed && isOnline) return keepLookingForRounds(followed, printer)
  }, [followed, isOnline])
}
