/*
 * Reads bills, vendors, categories, payments and the summary through React Query, and mirrors the
 * lists of bills, vendors and payments into the expense store. The keys defined here are shared
 * with the code that writes expenses, which refreshes by prefix. The last hook combines payments
 * under way with the state of the bill lists to tell whether the shown amounts are still current.
 */
import { notifyManager, skipToken, useIsMutating, useQuery, type UseQueryResult } from '@tanstack/react-query'
import { useEffect, useSyncExternalStore } from 'react'

import { expenseService } from '@/services/domain/expense-service'
import { summarize } from '@/services/domain/expense-service/figures'
import { queryClient } from '@/services/platform/query-client'
import { useAppStore } from '@/store/useAppStore'
import { useExpenseStore } from '@/store/useExpenseStore'
import { useCurrentLocation } from '@/store/useLocationStore'
import type { ExpenseFilter, NewExpensePayment } from '@/types/expense'

/**
 * The first word is the family and the second the kind of entry, so this prefix matches the bill
 * lists but not vendors, payments or the summary.
 */
const BILL_LISTS = ['expenses', 'expenses'] as const

/**
 * Every key starts with 'expenses', so invalidating `all` reaches the whole family. Missing ids
 * become empty strings, which keeps each part in its position.
 */
export const expenseKeys = {
  all: ['expenses'] as const,
  categories: () => ['expenses', 'categories'] as const,
  vendors: (profileId = '', locationId = '') => ['expenses', 'vendors', profileId, locationId] as const,
  vendor: (id = '') => ['expenses', 'vendor', id] as const,
  expenses: (profileId = '', locationId = '', filter: ExpenseFilter = 'all') =>
    [...BILL_LISTS, profileId, locationId, filter] as const,
  expense: (id = '') => ['expenses', 'expense', id] as const,
  payments: (expenseId = '') => ['expenses', 'payments', expenseId] as const,
  summary: (profileId = '', locationId = '') => ['expenses', 'summary', profileId, locationId] as const,
}

/**
 * Taken once when the module loads. The effect in `useMirror` depends on these functions, and a
 * new function at each render would make it copy each time.
 */
const { setExpenses, setVendors, setExpensePayments } = useExpenseStore.getState()

function useScope() {
  const profileId = useAppStore((state) => state.userProfile?.id) ?? ''
  const locationId = useCurrentLocation()?.id ?? ''
  return { profileId, locationId, isReady: Boolean(profileId && locationId) }
}

/** Copies the shown rows into the store. A late answer for another filter or location is not shown, and not copied. */
function useMirror<Rows>(query: UseQueryResult<Rows>, copy: (rows: Rows) => void) {
  const { data } = query
  useEffect(() => {
    // An empty list is truthy and is copied too, so it clears the old rows. Undefined, before the
    // first answer, is skipped.
    if (data) copy(data)
  }, [data, copy])
  return query
}

export function useExpenses(filter: ExpenseFilter = 'all') {
  const { profileId, locationId, isReady } = useScope()
  const query = useQuery({
    queryKey: expenseKeys.expenses(profileId, locationId, filter),
    // Without a profile or location the query still runs and answers with an empty list, which
    // then empties the store as well.
    queryFn: () => (isReady ? expenseService.getExpenses(profileId, locationId, filter) : []),
  })
  return useMirror(query, setExpenses)
}

export function useVendors() {
  const { profileId, locationId, isReady } = useScope()
  const query = useQuery({
    queryKey: expenseKeys.vendors(profileId, locationId),
    queryFn: () => (isReady ? expenseService.getVendors(profileId, locationId) : []),
  })
  return useMirror(query, setVendors)
}

export function useExpenseSummary() {
  const { profileId, locationId, isReady } = useScope()
  return useQuery({
    queryKey: expenseKeys.summary(profileId, locationId),
    // While not ready the query does not start by itself, but a manual refetch would still run it.
    // It then gets the summary of no bills.
    queryFn: () => (isReady ? expenseService.getExpenseSummary(profileId, locationId) : summarize([])),
    enabled: isReady,
  })
}

export const useExpenseCategories = () =>
  useQuery({
    queryKey: expenseKeys.categories(),
    queryFn: expenseService.getExpenseCategories,
    staleTime: 300_000,
  })

/**
 * Without an id, `skipToken` keeps the query from running, and the other branch can use the id as
 * a plain string.
 */
export const useExpense = (id?: string) =>
  useQuery({
    queryKey: expenseKeys.expense(id),
    queryFn: id ? () => expenseService.getExpense(id) : skipToken,
  })

export const useVendor = (id?: string) =>
  useQuery({ queryKey: expenseKeys.vendor(id), queryFn: id ? () => expenseService.getVendor(id) : skipToken })

export function useExpensePayments(expenseId?: string) {
  const query = useQuery({
    queryKey: expenseKeys.payments(expenseId),
    queryFn: () => (expenseId ? expenseService.getExpensePayments(expenseId) : []),
    enabled: Boolean(expenseId),
  })
  return useMirror(query, setExpensePayments)
}

const cache = queryClient.getQueryCache()
const followCache = (onChange: () => void) => cache.subscribe(notifyManager.batchCalls(onChange))
const isListOutdated = () =>
  cache.findAll({ queryKey: BILL_LISTS, type: 'active' }).some(({ state }) => state.isInvalidated)

/**
 * True from the sending of a payment, even if it fails, until the bills have been read again. Nobody can tell meanwhile
 * what remains to be paid, so no other payment is offered.
 */
export function useIsBillOutdated(expenseId: string): boolean {
  const paymentsUnderWay = useIsMutating({
    predicate: ({ state }) =>
      (state.variables as Partial<NewExpensePayment> | undefined)?.expense_id === expenseId,
  })
  // The first part holds for all bills, the second for this one. While a payment for bill A is
  // being sent, B is not held back by it; once the shown list is invalidated, both are.
  return useSyncExternalStore(followCache, isListOutdated) || paymentsUnderWay > 0
}
