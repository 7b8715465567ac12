import { create } from 'zustand'

import { resetAtSignOut } from '@/store/account-stores'
import type { TransactionRecord } from '@/types/transaction'

const initialState = {
  transactions: [] as TransactionRecord[],
  filteredTransactions: [] as TransactionRecord[],
  selectedTransaction: null as TransactionRecord | null,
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

type State = typeof initialState

interface Actions {
  setTransactions: (records: TransactionRecord[]) => void
  appendTransactions: (records: TransactionRecord[]) => void
  setFilteredTransactions: (records: TransactionRecord[]) => void
  setSelectedTransaction: (record: TransactionRecord | null) => void
  setSearchQuery: (text: string) => void
  setPaginationState: (paging: Partial<Pick<State, 'currentPage' | 'hasMore' | 'totalCount'>>) => void
  setLoadingStates: (flags: Partial<Pick<State, 'isLoading' | 'isLoadingMore' | 'refreshing'>>) => void
  updateTransaction: (id: number, changes: Partial<TransactionRecord>) => void
  addTransaction: (record: TransactionRecord) => void
  calculateTotalReceived: () => void
  resetState: () => void
  resetPagination: () => void
}

const receivedOf = (records: TransactionRecord[]) =>
  records
    .filter(({ payment_status }) => payment_status === 'Success' || payment_status === 'completed')
    .reduce((sum, { amount }) => sum + Number(amount), 0)

function matching(records: TransactionRecord[], text: string) {
  const wanted = text.toLowerCase()
  return records.filter(({ reference, mobile_no, product, client_username, payment_status, items }) =>
    [
      reference,
      mobile_no,
      product,
      client_username,
      payment_status,
      ...items.map((line) => line.itemName),
    ].some((field) => field?.toLowerCase().includes(wanted)),
  )
}

/** The sales that the history has loaded. */
export const useTransactionStore = create<State & Actions>()((set) => ({
  ...initialState,

  setTransactions: (records) =>
    set(({ selectedTransaction: selected }) => ({
      transactions: records,
      filteredTransactions: records,
      selectedTransaction: records.find(({ id }) => id === selected?.id) ?? selected,
      lastUpdated: new Date(),
      totalReceived: receivedOf(records),
    })),

  appendTransactions: (records) =>
    set((state) => {
      const loadedIds = new Set(state.transactions.map(({ id }) => id))
      const added = records.filter(({ id }) => !loadedIds.has(id))
      const transactions = [...state.transactions, ...added]
      return {
        transactions,
        filteredTransactions: [...state.filteredTransactions, ...added],
        lastUpdated: new Date(),
        totalReceived: receivedOf(transactions),
      }
    }),

  setFilteredTransactions: (filteredTransactions) => set({ filteredTransactions }),
  setSelectedTransaction: (selectedTransaction) => set({ selectedTransaction }),

  setSearchQuery: (searchQuery) =>
    set(({ transactions }) => ({
      searchQuery,
      filteredTransactions: searchQuery ? matching(transactions, searchQuery) : transactions,
    })),

  setPaginationState: (paging) => set(paging),
  setLoadingStates: (flags) => set(flags),

  updateTransaction: (id, changes) =>
    set((state) => {
      if (!state.transactions.some((record) => record.id === id)) return state
      const merge = (record: TransactionRecord) => (record.id === id ? { ...record, ...changes } : record)
      return {
        transactions: state.transactions.map(merge),
        filteredTransactions: state.filteredTransactions.map(merge),
        selectedTransaction: state.selectedTransaction && merge(state.selectedTransaction),
      }
    }),

  addTransaction: (record) =>
    set((state) => ({
      transactions: [record, ...state.transactions],
      filteredTransactions: [record, ...state.filteredTransactions],
      totalCount: state.totalCount + 1,
      totalReceived: state.totalReceived + receivedOf([record]),
    })),

  calculateTotalReceived: () => set(({ transactions }) => ({ totalReceived: receivedOf(transactions) })),
  resetState: () => set(initialState),
  resetPagination: () => set({ currentPage: 0, hasMore: true, totalCount: 0 }),
}))

resetAtSignOut(() => useTransactionStore.getState().resetState())
