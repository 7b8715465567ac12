import { create } from 'zustand'

import { resetAtSignOut } from '@/store/account-stores'
import type { Database } from '@/types/database'

type Payment = Database['public']['Tables']['payments']['Row']

const initialState = {
  transactions: [] as Payment[],
  filteredTransactions: [] as Payment[],
  selectedTransaction: null as Payment | null,
  currentPage: 0,
  hasMore: true,
  totalCount: 0,
  pageSize: 20,
  searchQuery: '',
  isLoading: false,
  isLoadingMore: false,
  refreshing: false,
  lastUpdated: null as Date | null,
  totalReceived: 0,
}

/** The sales that the history has loaded. */
export const useTransactionStore = create<typeof initialState & { resetState: () => void }>()((set) => ({
  ...initialState,
  resetState: () => set(initialState),
}))

resetAtSignOut(() => useTransactionStore.getState().resetState())
