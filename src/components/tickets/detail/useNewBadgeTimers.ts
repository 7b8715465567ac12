import { useEffect, useState } from 'react'

import { clearNewLineFlags } from '@/services/domain/ticket-service/new-lines'
import type { Ticket } from '@/types/ticket'

import { patchShownTicket } from './selection'

const BADGE_LIFE_MS = 180_000

async function clearNewItemBadges(ticketId: string) {
  try {
    await clearNewLineFlags(ticketId)
    patchShownTicket(ticketId, ({ items }) => ({ items: items?.map((line) => ({ ...line, is_new: false })) }))
  } catch (error) {
    console.warn('[TicketsScreen] Failed to clear new item badges:', error)
  }
}

/** A ticket's lines stop being new a while after its detail was shown, whether or not it still is. */
export function useNewBadgeTimers(shown: Ticket | null): void {
  const [timers] = useState(() => new Map<string, ReturnType<typeof setTimeout>>())

  useEffect(() => {
    if (!shown) return
    const clear = () => {
      timers.delete(shown.id)
      void clearNewItemBadges(shown.id)
    }
    clearTimeout(timers.get(shown.id))
    timers.set(shown.id, setTimeout(clear, BADGE_LIFE_MS))
  }, [shown, timers])

  useEffect(() => () => timers.forEach((timer) => clearTimeout(timer)), [timers])
}
