import type { QueryKey } from '@tanstack/react-query'

import { refreshTables } from '@/services/domain/cart/ticket-caches'
import { subscribeToTicketCreated } from '@/services/domain/kds-push-service'
import { followChanges } from '@/services/platform/change-feed'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { TicketStatus } from '@/types/ticket'

/** Collects the changes of one save: the ticket's row and those of its lines. */
const QUIET_MS = 250

const { tickets } = queryKeys

/** Reads again what is shown of the tickets and of the tables they occupy; the rest when it is next shown. */
export async function invalidateRealtimeTicketQueries(locationId?: string | null): Promise<void> {
  const refresh = (queryKey: QueryKey) => queryClient.invalidateQueries({ queryKey })
  await Promise.all([
    // After the lists: the status of a table comes from the copies that they leave on the device.
    refresh(tickets.lists()).then(refreshTables),
    refresh(tickets.details()),
    refresh(tickets.stats(locationId)),
  ])
}

// One timer for all followers: they hear the same events, and one reload serves them all.
let timer: ReturnType<typeof setTimeout> | undefined
let followers = 0

/**
 * Reads the ticket queries again when another register of the location has changed tickets, or without a location any of
 * the owner's. Returns the function that stops this.
 */
export function followTickets(ownerId: string, status: TicketStatus, locationId?: string): () => void {
  function scheduleRefresh() {
    clearTimeout(timer)
    timer = setTimeout(() => void invalidateRealtimeTicketQueries(locationId), QUIET_MS)
  }

  const filter = locationId ? `location_id=eq.${locationId}` : `user_id=eq.${ownerId}`
  const stopChanges = followChanges({
    name: `pos-tickets-${locationId ?? 'all'}-${status}`,
    tables: [
      { table: 'saved_orders', filter },
      { table: 'saved_order_items', filter },
    ],
    collectMs: 0,
    onBurst: scheduleRefresh,
  })
  const stopBroadcast = subscribeToTicketCreated(locationId, scheduleRefresh)
  followers++

  return () => {
    stopChanges()
    stopBroadcast()
    if (--followers === 0) clearTimeout(timer)
  }
}
