import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'
import { useShallow } from 'zustand/react/shallow'

import { persistedStoreStorage } from '@/services/platform/kv-storage'
import { resetAtSignOut } from '@/store/account-stores'

import { listActions } from './tickets/list'
import { initialState, type TicketState } from './tickets/state'
import { viewActions } from './tickets/view'

type TicketStore = TicketState &
  ReturnType<typeof viewActions> &
  ReturnType<typeof listActions> & { reset: () => void }

/** What the tickets tab shows. Its segment, filters and page are there again after a restart. */
export const useTicketStore = create<TicketStore>()(
  persist(
    (set, get) => ({
      ...initialState,
      ...viewActions(set, get),
      ...listActions(set, get),
      reset: () => set(initialState),
    }),
    {
      name: 'ticket-store',
      storage: createJSONStorage(() => persistedStoreStorage),
      partialize: ({ filters, pagination, activeKitchenStatus }) => ({
        filters,
        pagination,
        activeKitchenStatus,
      }),
    },
  ),
)

resetAtSignOut(() => useTicketStore.getState().reset(), useTicketStore)

export const useTicketSelectors = {
  useTickets: () => useTicketStore((store) => store.tickets),
  useFilteredTickets: () => useTicketStore(useShallow((store) => store.getFilteredTickets())),
  useTicketById: (id: string) => useTicketStore((store) => store.getTicketById(id)),
  useSelectedTickets: () => useTicketStore(useShallow((store) => store.getSelectedTickets())),
  useOpenTicketsCount: () => useTicketStore((store) => store.getOpenTicketsCount()),
  useCompletedTicketsCount: () => useTicketStore((store) => store.getCompletedTicketsCount()),
  useIsLoading: () => useTicketStore((store) => store.isUpdatingTicket !== null),
  useFilters: () => useTicketStore((store) => store.filters),
  usePagination: () => useTicketStore((store) => store.pagination),
}
