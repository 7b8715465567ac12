import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { writeTransaction } from '@/services/platform/database/transaction'
import { mayBeOnline } from '@/services/platform/online'
import { findSignedInUser } from '@/services/platform/sending'
import type { TicketListFilter, TicketStatus, TicketWithItems } from '@/types/ticket'

import { fetchTicket, fetchTicketsById, fetchTicketsWithItems } from './backend-reads'
import { filterOutPendingCompletionTickets } from './completion-pending'
import { hasPendingLocalTicket } from './outbox'
import { logged } from './logged'
import { getOfflineTicketById, readDeviceTickets } from './offline-reads'
import { cacheTicketsWithItems } from './read-cache'

// Tickets with their lines, from the backend or from this device

const warnUncached = (error: unknown) => console.warn('[useTickets] Failed to cache synced tickets:', error)

const readFromDevice = (userId: string, filter: TicketListFilter) =>
  writeTransaction((tx) => readDeviceTickets(tx, userId, filter))

/**
 * Stores the list in the read cache and answers from there: what was saved here during a slow request is newer than the
 * backend's answer. Stores all of the list or fails, because offline, tickets are charged from it.
 */
export async function fetchRemoteTicketsWithItems(userId: string, filter: TicketListFilter = {}) {
  // Without a session the backend answers an empty list, which would empty the cache.
  if (!(await findSignedInUser())) throw new Error('User not authenticated')
  const askedAt = new Date().toISOString()
  const locationId = filter.locationId || getCurrentLocationId()
  const scope = { ...filter, userId, locationId, searchQuery: null }
  const fetchAll = logged('Error fetching tickets with their items:', fetchTicketsWithItems)
  const tickets = await fetchAll(scope)
  try {
    await cacheTicketsWithItems(tickets, scope, askedAt)
    return await readFromDevice(userId, scope)
  } catch (error) {
    // The disk may be full: the list is shown all the same.
    warnUncached(error)
    return tickets
  }
}

async function fetchOrReadFromDevice(userId: string, filter: TicketListFilter, isOnline?: boolean) {
  if (!(isOnline ?? (await mayBeOnline()))) return readFromDevice(userId, filter)
  try {
    return await fetchRemoteTicketsWithItems(userId, filter)
  } catch (error) {
    const tickets = await readFromDevice(userId, filter)
    if (tickets.length === 0) throw error
    return tickets
  }
}

/**
 * The backend's tickets with this device's changes, without those that are being paid. Offline, or when the backend
 * fails, from the read cache. The search text is applied only to tickets from this device.
 */
export const fetchTicketsCacheFirst = async (
  userId: string,
  filter: TicketListFilter = {},
  isOnline?: boolean,
): Promise<TicketWithItems[]> =>
  filterOutPendingCompletionTickets(await fetchOrReadFromDevice(userId, filter, isOnline))

export const fetchTicketsByStatusCacheFirst = (
  userId: string,
  status: TicketStatus,
  range?: Pick<TicketListFilter, 'dateFrom' | 'dateTo'>,
  locationId?: string | null,
  isOnline?: boolean,
) => fetchTicketsCacheFirst(userId, { ...range, status, locationId }, isOnline)

/** For showing a ticket: this device's copy if there is one. Null also when the backend fails. */
export async function findTicket(id: string): Promise<TicketWithItems | null> {
  const copy = await getOfflineTicketById(id)
  if (copy || !(await mayBeOnline())) return copy
  return fetchTicket(id).catch((error) => {
    console.warn('[TicketService] The ticket cannot be read:', error)
    return null
  })
}

/**
 * For changing a ticket: the backend's, unless it was changed here or the device is offline. Throws when that fails.
 */
export async function findLatestTicket(id: string): Promise<TicketWithItems | null> {
  if (!(await mayBeOnline()) || (await hasPendingLocalTicket(id))) return getOfflineTicketById(id)
  const askedAt = new Date().toISOString()
  const ticket = await fetchTicket(id)
  if (ticket) await cacheTicketsWithItems([ticket], {}, askedAt).catch(warnUncached)
  return ticket
}

/** As `findLatestTicket`, for many at once and without storing them. Tickets that are not found are left out. */
export async function findLatestTickets(ids: readonly string[]): Promise<TicketWithItems[]> {
  const isOnline = await mayBeOnline()
  const changedHere = await Promise.all(ids.map(async (id) => !isOnline || (await hasPendingLocalTicket(id))))
  const copies = await Promise.all(ids.filter((_, index) => changedHere[index]).map(getOfflineTicketById))
  const others = ids.filter((_, index) => !changedHere[index])
  return [...copies.filter((ticket) => ticket !== null), ...(await fetchTicketsById(others))]
}
