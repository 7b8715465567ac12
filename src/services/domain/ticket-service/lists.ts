import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { writeTransaction } from '@/services/platform/database/transaction'
import { mayBeOnline } from '@/services/platform/online'
import { findSignedInUser } from '@/services/platform/push-pending'
import type { TicketListFilter, TicketStatus, TicketWithItems } from '@/types/ticket'

import { fetchTicket, fetchTicketsById, fetchTicketsWithItems } from './backend-reads'
import { filterOutPendingCompletionTickets } from './completion-pending'
import { hasPendingLocalTicket } from './outbox'
import { logged } from './logged'
import { getOfflineTicketById, readKnownTickets } from './offline-reads'
import { cacheTicketsWithItems } from './read-cache'

// Tickets with their lines, from wherever they are to be had

const warnUncached = (error: unknown) => console.warn('[useTickets] Failed to cache synced tickets:', error)

const readKnown = (userId: string, filter: TicketListFilter) =>
  writeTransaction((tx) => readKnownTickets(tx, userId, filter))

/**
 * Leaves the list in the read cache, and answers what is there then: a slow answer may be older than what was saved here
 * meanwhile. It is whole or it fails: without a network, tickets are charged from it.
 */
export async function fetchRemoteTicketsWithItems(userId: string, filter: TicketListFilter = {}) {
  // Without a session the row rules answer an empty list, which would empty the cache.
  if (!(await findSignedInUser())) throw new Error('User not authenticated')
  const askedAt = new Date().toISOString()
  const locationId = filter.locationId || getCurrentLocationId()
  const scope = { ...filter, userId, locationId, searchQuery: null }
  const fetchAll = logged('Error fetching tickets with their items:', fetchTicketsWithItems)
  const tickets = await fetchAll(scope)
  try {
    await cacheTicketsWithItems(tickets, scope, askedAt)
    return await readKnown(userId, scope)
  } catch (error) {
    // A full disk takes no copies.
    warnUncached(error)
    return tickets
  }
}

async function fetchOrReadKnown(userId: string, filter: TicketListFilter, isOnline?: boolean) {
  if (!(isOnline ?? (await mayBeOnline()))) return readKnown(userId, filter)
  try {
    return await fetchRemoteTicketsWithItems(userId, filter)
  } catch (error) {
    const known = await readKnown(userId, filter)
    if (known.length === 0) throw error
    return known
  }
}

/**
 * The backend's tickets with this device's changes laid over them, but for those that are being paid. Offline, or when
 * the backend fails, the read cache stands in for it. The search text narrows only what is on the device.
 */
export const fetchTicketsCacheFirst = async (
  userId: string,
  filter: TicketListFilter = {},
  isOnline?: boolean,
): Promise<TicketWithItems[]> =>
  filterOutPendingCompletionTickets(await fetchOrReadKnown(userId, filter, isOnline))

export const fetchTicketsByStatusCacheFirst = (
  userId: string,
  status: TicketStatus,
  range?: Pick<TicketListFilter, 'dateFrom' | 'dateTo'>,
  locationId?: string | null,
  isOnline?: boolean,
) => fetchTicketsCacheFirst(userId, { ...range, status, locationId }, isOnline)

/** To be looked at: the device's copy if there is one. Null also when the backend fails. */
export async function findTicket(id: string): Promise<TicketWithItems | null> {
  const known = await getOfflineTicketById(id)
  if (known || !(await mayBeOnline())) return known
  return fetchTicket(id).catch((error) => {
    console.warn('[TicketService] The ticket cannot be read:', error)
    return null
  })
}

/** To be worked on: the backend's, unless it was changed here or the device is offline. Throws when the backend fails. */
export async function findLatestTicket(id: string): Promise<TicketWithItems | null> {
  if (!(await mayBeOnline()) || (await hasPendingLocalTicket(id))) return getOfflineTicketById(id)
  const askedAt = new Date().toISOString()
  const ticket = await fetchTicket(id)
  if (ticket) await cacheTicketsWithItems([ticket], {}, askedAt).catch(warnUncached)
  return ticket
}

/** As `findLatestTicket`, many at once and not copied. Those that are nowhere are left out. */
export async function findLatestTickets(ids: readonly string[]): Promise<TicketWithItems[]> {
  const isOnline = await mayBeOnline()
  const changedHere = await Promise.all(ids.map(async (id) => !isOnline || (await hasPendingLocalTicket(id))))
  const kept = await Promise.all(ids.filter((_, index) => changedHere[index]).map(getOfflineTicketById))
  const others = ids.filter((_, index) => !changedHere[index])
  return [...kept.filter((ticket) => ticket !== null), ...(await fetchTicketsById(others))]
}
