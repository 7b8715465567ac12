import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'

import { persistedStoreStorage } from '@/services/platform/kv-storage'

const initialState = {
  activeKitchenStatus: 'open' as 'open' | 'completed' | 'online_orders',
  filters: {},
  pagination: { currentPage: 1, totalPages: 1, totalCount: 0, pageSize: 12 },
}

/** What the tickets tab shows, also after a restart. */
export const useTicketStore = create<typeof initialState & { reset: () => void }>()(
  persist((set) => ({ ...initialState, reset: () => set(initialState) }), {
    name: 'ticket-store',
    storage: createJSONStorage(() => persistedStoreStorage),
  }),
)
