import { create } from 'zustand'

import type { Database } from '@/types/database'

type Row<Table extends keyof Database['public']['Tables']> = Database['public']['Tables'][Table]['Row']

const initialState = {
  vendors: [] as Row<'pos_vendors'>[],
  selectedVendor: null as Row<'pos_vendors'> | null,
  expenses: [] as Row<'pos_expenses'>[],
  selectedExpense: null as Row<'pos_expenses'> | null,
  expensePayments: [] as Row<'pos_expense_payments'>[],
  expenseFilter: 'all' as 'all' | 'outstanding' | 'paid' | 'overdue',
  expenseSortBy: 'oldest' as 'oldest' | 'newest' | 'amount',
}

/** What the expenses screen shares between its panels. */
export const useExpenseStore = create<typeof initialState & { reset: () => void }>()((set) => ({
  ...initialState,
  reset: () => set(initialState),
}))
