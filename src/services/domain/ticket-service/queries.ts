import { requireUserId } from '@/services/domain/shared/backend-reads'
import { followChanges, type RowChange } from '@/services/platform/change-feed'
import { mayBeOnline } from '@/services/platform/online'
import type { Ticket, TicketCounts, TicketListFilter, TicketRecord, TicketStatus } from '@/types/ticket'

import { fetchTickets, selectTickets } from './backend-reads'
import { fetchTicketsCacheFirst } from './lists'
import type { LocalFilter } from './local-tables'
import { logged } from './logged'
import { listPendingTickets } from './offline-reads'
import { isOrderOf } from './records'

// Tickets without their lines. Offline, some of these functions answer only what waits to be sent, and others fail.

type Optional = string | null | undefined

const listTickets = async (filter: LocalFilter): Promise<Ticket[]> =>
  (await mayBeOnline()) ? fetchTickets(filter) : listPendingTickets(filter)

/** Offline too, as on the tickets tab. */
export const getTicketsForTeamMember = logged(
  'Error fetching tickets for team member:',
  async (memberId: string, status?: TicketStatus, locationId?: Optional, isOnline?: boolean) => {
    if (!memberId) return []
    const tickets = await fetchTicketsCacheFirst(await requireUserId(), { status, locationId }, isOnline)
    return tickets.filter(isOrderOf(memberId))
  },
)

export const getTicketsWithTeamInfo = logged(
  'Error fetching tickets with team info:',
  (
    userId: string,
    status?: TicketStatus,
    assignedTo?: Optional,
    createdBy?: Optional,
    locationId?: Optional,
    dateFrom?: Optional,
    dateTo?: Optional,
  ) => listTickets({ userId, status, assignedTo, createdBy, locationId, dateFrom, dateTo }),
)

export const searchTickets = logged(
  'Error searching tickets:',
  async (userId: string, searchQuery: string, filter: TicketListFilter = {}): Promise<Ticket[]> => {
    const search = { ...filter, userId, searchQuery }
    if (!(await mayBeOnline())) return listPendingTickets(search)
    const { data, error } = await selectTickets(search).order('created_at', { ascending: false }).limit(100)
    if (error) throw error
    return data
  },
)

interface PageOptions extends Pick<TicketListFilter, 'status' | 'assignedTo' | 'createdBy' | 'locationId'> {
  page?: number
  pageSize?: number
  sortBy?: keyof TicketRecord
  sortOrder?: 'asc' | 'desc'
}

export const getPaginatedTickets = logged(
  'Error fetching paginated tickets:',
  async (userId: string, options: PageOptions = {}) => {
    const { page = 1, pageSize = 12, sortBy = 'created_at', sortOrder, ...filter } = options
    const { data, count, error } = await selectTickets({ ...filter, userId }, { count: 'exact' })
      .order(sortBy, { ascending: sortOrder === 'asc' })
      .order('id')
      .range((page - 1) * pageSize, page * pageSize - 1)
    if (error) throw error
    const totalCount = count ?? 0
    return { tickets: data, totalCount, totalPages: Math.ceil(totalCount / pageSize), currentPage: page }
  },
)

// Counts

/** The backend counts: a shop's tickets of years are too many to be read for it. */
async function countOnBackend(filter: LocalFilter): Promise<TicketCounts> {
  const count = async (status?: TicketStatus) => {
    const answer = await selectTickets({ ...filter, status }, { count: 'exact', head: true })
    if (answer.error) throw answer.error
    return answer.count ?? 0
  }
  const counting = [count('active'), count('completed'), count('scheduled'), count()] as const
  const [active, completed, scheduled, total] = await Promise.all(counting)
  return { active, completed, scheduled, total }
}

async function countOnDevice(filter: LocalFilter): Promise<TicketCounts> {
  const tickets = await listPendingTickets(filter)
  const count = (status: TicketStatus) => tickets.filter((ticket) => ticket.status === status).length
  const total = tickets.length
  return { active: count('active'), completed: count('completed'), scheduled: count('scheduled'), total }
}

/** Voided tickets count in the total. */
export const getTicketsCounts = logged(
  'Error fetching ticket counts:',
  (userId: string, locationId?: Optional) => countOnBackend({ userId, locationId }),
)

export const getTeamMemberTicketStats = logged(
  'Error fetching team member ticket stats:',
  async (memberId: string, locationId?: Optional) =>
    ((await mayBeOnline()) ? countOnBackend : countOnDevice)({ memberId, locationId }),
)

/** Voided tickets count nowhere. */
export async function getTicketStats(userId: string, locationId?: Optional): Promise<TicketCounts> {
  const counts = await ((await mayBeOnline()) ? countOnBackend : countOnDevice)({ userId, locationId })
  return { ...counts, total: counts.active + counts.completed + counts.scheduled }
}

/** Returns the function that ends the feed. */
export function subscribeToTicketChanges(
  userId: string,
  locationId: Optional,
  onChange: (change: RowChange) => void,
): () => void {
  // The feed takes only one condition, so the location is checked here. Of a deleted row it has nothing but the id.
  const isHere = (change: RowChange) =>
    !locationId || change.eventType === 'DELETE' || change.new.location_id === locationId
  try {
    return followChanges({
      name: 'ticket-changes',
      tables: [{ table: 'saved_orders', filter: `user_id=eq.${userId}` }],
      collectMs: 0,
      onBurst: ({ changes }) => changes.filter(isHere).forEach((change) => onChange(change)),
    })
  } catch (error) {
    console.error('Error setting up ticket subscription:', error)
    throw error
  }
}
