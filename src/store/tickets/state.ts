/*
 * Defines the ticket store's state by its starting values. `TicketState` is inferred from them, so
 * a new field needs only an entry in `initialState`. The casts there widen null, 'open' and the
 * empty collections to all that a field may hold.
 */
import type { TeamMember } from '@/types/team'
import type { TicketListFilter, TicketWithItems } from '@/types/ticket'

export type TicketSegment = 'open' | 'completed' | 'online_orders'

export type TicketFilters = Omit<TicketListFilter, 'locationId'>

/**
 * `resetFilters` puts these very objects back into the state, so they must be replaced on change
 * and never modified in place.
 */
export const initialState = {
  ticketDetailVisible: false,
  selectedTicketForDetail: null as TicketWithItems | null,
  assignmentModalVisible: false,
  selectedTicketForAssignment: null as TicketWithItems | null,
  scheduleModalVisible: false,
  selectedTicketForScheduling: null as TicketWithItems | null,
  printOptionsVisible: false,
  ticketsToPrint: [] as TicketWithItems[],
  activeKitchenStatus: 'open' as TicketSegment,
  isPrinting: false,
  /** The id of that ticket. */
  isUpdatingTicket: null as string | null,
  selectedTicketIds: new Set<string>(),
  bulkActionMode: false,
  filters: {} as TicketFilters,
  pagination: { currentPage: 1, totalPages: 1, totalCount: 0, pageSize: 12 },

  /** The one added last comes first. */
  tickets: [] as TicketWithItems[],
  ticketsById: new Map<string, TicketWithItems>(),
  teamMembers: [] as TeamMember[],
  /** Of the last `setTickets`, in epoch ms. */
  lastFetchTime: null as number | null,
  error: null as string | null,
}

export type TicketState = typeof initialState

/**
 * Takes values and no updater function, which is why the actions read the current state through
 * `get`.
 */
export type SetTicketState = (changes: Partial<TicketState>) => void
