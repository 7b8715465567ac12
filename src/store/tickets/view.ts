/*
 * Changes what the ticket screens show: dialogs, the selection, filters and pages. The actions
 * write only their own fields and leave the tickets alone.
 */
import type { TicketWithItems } from '@/types/ticket'

import {
  initialState,
  type SetTicketState,
  type TicketFilters,
  type TicketSegment,
  type TicketState,
} from './state'

type Shown = TicketWithItems | null

/** Dialogs, selection, filters and pages. */
export const viewActions = (set: SetTicketState, get: () => TicketState) => ({
  // The ticket defaults to null, so closing with `false` alone also lets go of the ticket. The
  // other dialogs work alike, with an empty list for printing.
  setTicketDetailVisible: (visible: boolean, ticket: Shown = null) =>
    set({ ticketDetailVisible: visible, selectedTicketForDetail: ticket }),
  setAssignmentModalVisible: (visible: boolean, ticket: Shown = null) =>
    set({ assignmentModalVisible: visible, selectedTicketForAssignment: ticket }),
  setScheduleModalVisible: (visible: boolean, ticket: Shown = null) =>
    set({ scheduleModalVisible: visible, selectedTicketForScheduling: ticket }),
  setPrintOptionsVisible: (visible: boolean, tickets: TicketWithItems[] = []) =>
    set({ printOptionsVisible: visible, ticketsToPrint: tickets }),
  setActiveKitchenStatus: (activeKitchenStatus: TicketSegment) => set({ activeKitchenStatus }),
  setIsPrinting: (isPrinting: boolean) => set({ isPrinting }),
  setIsUpdatingTicket: (isUpdatingTicket: string | null) => set({ isUpdatingTicket }),

  toggleTicketSelection: (id: string) => {
    // Works on a copy, since changing the current Set would leave its reference the same and alter
    // earlier states.
    const selectedTicketIds = new Set(get().selectedTicketIds)
    // `delete` returns false when the id was not there, and only then is it added.
    if (!selectedTicketIds.delete(id)) selectedTicketIds.add(id)
    set({ selectedTicketIds })
  },
  // Takes the whole loaded list, whatever the filters show.
  selectAllTickets: () => set({ selectedTicketIds: new Set(get().tickets.map(({ id }) => id)) }),
  clearSelection: () => set({ selectedTicketIds: new Set() }),
  // The selection is emptied when the mode is switched on as well as off.
  setBulkActionMode: (bulkActionMode: boolean) => set({ bulkActionMode, selectedTicketIds: new Set() }),

  // The page returns to 1 because the old number counted through another result; the totals stay
  // until `updatePagination` brings new ones.
  updateFilters: (changes: TicketFilters) =>
    set({ filters: { ...get().filters, ...changes }, pagination: { ...get().pagination, currentPage: 1 } }),
  // Puts the page size and the totals back as well, not just the current page.
  resetFilters: () => set({ filters: initialState.filters, pagination: initialState.pagination }),
  updatePagination: (changes: Partial<TicketState['pagination']>) =>
    set({ pagination: { ...get().pagination, ...changes } }),
})
