import { create } from 'zustand'

import { resetAtSignOut } from '@/store/account-stores'
import type { Expense, ExpenseFilter, ExpensePayment, ExpenseSort, Vendor } from '@/types/expense'

const initialState = {
  vendors: [] as Vendor[],
  selectedVendor: null as Vendor | null,
  expenses: [] as Expense[],
  selectedExpense: null as Expense | null,
  expensePayments: [] as ExpensePayment[],
  expenseFilter: 'all' as ExpenseFilter,
  expenseSortBy: 'oldest' as ExpenseSort,
}

interface ExpenseActions {
  /** Also renews the selected vendor from the list, or clears the selection. */
  setVendors(vendors: Vendor[]): void
  addVendor(vendor: Vendor): void
  updateVendor(id: string, vendor: Vendor): void
  deleteVendor(id: string): void
  setSelectedVendor(vendor: Vendor | null): void
  /** Also renews the selected expense from the list, or clears the selection. */
  setExpenses(expenses: Expense[]): void
  addExpense(expense: Expense): void
  updateExpense(id: string, expense: Expense): void
  deleteExpense(id: string): void
  setSelectedExpense(expense: Expense | null): void
  setExpensePayments(payments: ExpensePayment[]): void
  addExpensePayment(payment: ExpensePayment): void
  setExpenseFilter(filter: ExpenseFilter): void
  setExpenseSortBy(order: ExpenseSort): void
  reset(): void
}

const findCopy = <Row extends { id: string }>(rows: Row[], selected: Row | null) =>
  rows.find(({ id }) => id === selected?.id) ?? null

/** What the expenses screen shares between its panels. */
export const useExpenseStore = create<typeof initialState & ExpenseActions>()((set) => ({
  ...initialState,

  setVendors: (vendors) =>
    set((state) => ({ vendors, selectedVendor: findCopy(vendors, state.selectedVendor) })),
  addVendor: (vendor) => set(({ vendors }) => ({ vendors: [...vendors, vendor] })),
  updateVendor: (id, vendor) =>
    set(({ vendors, selectedVendor }) => ({
      vendors: vendors.map((one) => (one.id === id ? vendor : one)),
      selectedVendor: selectedVendor?.id === id ? vendor : selectedVendor,
    })),
  deleteVendor: (id) =>
    set(({ vendors, selectedVendor }) => ({
      vendors: vendors.filter((one) => one.id !== id),
      selectedVendor: selectedVendor?.id === id ? null : selectedVendor,
    })),
  setSelectedVendor: (selectedVendor) => set({ selectedVendor }),

  setExpenses: (expenses) =>
    set((state) => ({ expenses, selectedExpense: findCopy(expenses, state.selectedExpense) })),
  addExpense: (expense) => set(({ expenses }) => ({ expenses: [...expenses, expense] })),
  updateExpense: (id, expense) =>
    set(({ expenses, selectedExpense }) => ({
      expenses: expenses.map((one) => (one.id === id ? expense : one)),
      selectedExpense: selectedExpense?.id === id ? expense : selectedExpense,
    })),
  deleteExpense: (id) =>
    set(({ expenses, selectedExpense }) => ({
      expenses: expenses.filter((one) => one.id !== id),
      selectedExpense: selectedExpense?.id === id ? null : selectedExpense,
    })),
  setSelectedExpense: (selectedExpense) => set({ selectedExpense }),

  setExpensePayments: (expensePayments) => set({ expensePayments }),
  addExpensePayment: (payment) =>
    set(({ expensePayments }) => ({ expensePayments: [...expensePayments, payment] })),

  setExpenseFilter: (expenseFilter) => set({ expenseFilter }),
  setExpenseSortBy: (expenseSortBy) => set({ expenseSortBy }),
  reset: () => set(initialState),
}))

resetAtSignOut(() => useExpenseStore.getState().reset())
