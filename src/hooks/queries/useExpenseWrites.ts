/*
 * Writes bills, vendors and bill payments through the shared write hook. The writes that create a
 * record look up the profile, the user and, except for payments, the location when they run, not
 * when the component renders. After a success the expense store is changed first. A new bill and a
 * new or changed vendor then also go straight into the cached lists, and the affected query keys
 * are named for a refresh.
 */
import { expenseService } from '@/services/domain/expense-service'
import { getCurrentUserId } from '@/services/platform/database/records'
import { queryClient } from '@/services/platform/query-client'
import { useAppStore } from '@/store/useAppStore'
import { useExpenseStore } from '@/store/useExpenseStore'
import { useLocationStore } from '@/store/useLocationStore'
import type {
  Expense,
  ExpenseFilter,
  NewExpense,
  NewExpensePayment,
  NewVendor,
  Vendor,
} from '@/types/expense'
import { codeOf, reasonOf } from '@/utils/errors'

import { withSaved } from './shown-lists'
import { expenseKeys } from './useExpenses'
import { type RecordEdit, useWrite } from './useWrite'

const FOREIGN_KEY_VIOLATION = '23503'

/**
 * Getters, not values: each call reads the current state, so a write started after a change of
 * location uses the new location.
 */
const store = useExpenseStore.getState
const getProfileId = () => useAppStore.getState().userProfile?.id
const getLocationId = () => useLocationStore.getState().currentLocation?.id
const vendorList = () => expenseKeys.vendors(getProfileId(), getLocationId())

/**
 * The profile and location are read before the wait for the user id, so a change of location
 * during that wait does not redirect the write. If one of the three is missing it throws, and the
 * service is not called. The order of the result matters: the create calls spread it as their last
 * arguments.
 */
async function requireScope() {
  const [profileId, locationId, userId] = [getProfileId(), getLocationId(), await getCurrentUserId()]
  if (!profileId || !locationId || !userId) throw new Error('Missing profile or location information')
  return [profileId, locationId, userId] as const
}

/**
 * Returns a handler, so the message is built from the actual error at the time of the failure.
 */
const failing = (fallback: string) => (error: Error) => ({
  title: 'Error',
  message: reasonOf(error, fallback),
})

/** After a lost answer the record may be stored: it must show, or it is entered a second time. */
const readAgain = () => void queryClient.invalidateQueries({ queryKey: expenseKeys.all })

/** Whoever doesn't see a new bill in the list enters it again, and pays it twice. */
function showBill(bill: Expense) {
  // A bill belongs to the list of all bills and to the list of its own status. Lists for other
  // filters are not touched here.
  for (const filter of ['all', bill.status] as ExpenseFilter[]) {
    const key = expenseKeys.expenses(getProfileId(), getLocationId(), filter)
    // A list that was never read stays undefined, and React Query then writes nothing. A list
    // holding just this bill would pass for the complete one.
    queryClient.setQueryData<Expense[]>(key, (bills) => bills && withSaved(bills, bill))
  }
}

const showVendor = (vendor: Vendor) =>
  queryClient.setQueryData<Vendor[]>(vendorList(), (vendors) => vendors && withSaved(vendors, vendor))

export const useCreateExpense = () =>
  useWrite({
    write: async (fields: NewExpense) => expenseService.createExpense(fields, ...(await requireScope())),
    onDone(bill) {
      store().addExpense(bill)
      showBill(bill)
    },
    refresh: [expenseKeys.all],
    onFailed: readAgain,
    success: { title: 'Expense created', message: 'Expense has been created successfully' },
    failure: failing('Failed to create expense'),
  })

export const useUpdateExpense = () =>
  useWrite({
    write: ({ id, edit }: RecordEdit<typeof expenseService.updateExpense>) =>
      expenseService.updateExpense(id, edit),
    isRepeatable: true,
    onDone: (bill) => store().updateExpense(bill.id, bill),
    refresh: [expenseKeys.all],
    success: { title: 'Expense updated', message: 'Expense has been updated successfully' },
    failure: failing('Failed to update expense'),
  })

export const useDeleteExpense = () =>
  useWrite({
    write: expenseService.deleteExpense,
    isRepeatable: true,
    // The variable is an object holding the bill's id, whereas deleting a vendor takes the bare
    // id.
    onDone: (_, { id }) => store().deleteExpense(id),
    refresh: [expenseKeys.all],
    onFailed: readAgain,
    success: { title: 'Expense deleted', message: 'Expense has been deleted successfully' },
    failure: failing('Failed to delete expense'),
  })

export const useCreateVendor = () =>
  useWrite({
    write: async (fields: NewVendor) => expenseService.createVendor(fields, ...(await requireScope())),
    onDone(vendor) {
      store().addVendor(vendor)
      showVendor(vendor)
    },
    // A function, so the key is built from the profile and location at the time of the refresh. A
    // plain array would keep those of the last render.
    refresh: () => [vendorList()],
    onFailed: readAgain,
    success: { title: 'Vendor created', message: 'Vendor has been created successfully' },
    failure: failing('Failed to create vendor'),
  })

export const useUpdateVendor = () =>
  useWrite({
    write: ({ id, edit }: RecordEdit<typeof expenseService.updateVendor>) =>
      expenseService.updateVendor(id, edit),
    isRepeatable: true,
    onDone(vendor) {
      store().updateVendor(vendor.id, vendor)
      showVendor(vendor)
    },
    // The vendor's own entry has a separate key that the list key does not cover, so both are
    // named.
    refresh: ({ id }) => [vendorList(), expenseKeys.vendor(id)],
    onFailed: readAgain,
    success: { title: 'Vendor updated', message: 'Vendor has been updated successfully' },
    failure: failing('Failed to update vendor'),
  })

export const useDeleteVendor = () =>
  useWrite({
    write: expenseService.deleteVendor,
    isRepeatable: true,
    onDone: (_, id) => store().deleteVendor(id),
    refresh: () => [vendorList()],
    success: { title: 'Vendor deleted', message: 'Vendor has been deleted successfully' },
    // The database refuses to delete a vendor that bills still refer to. That error code gets a
    // message the user can act on; other errors get the general one.
    failure: (error) =>
      codeOf(error) === FOREIGN_KEY_VIOLATION
        ? { title: 'Error', message: 'A vendor with bills cannot be deleted.' }
        : failing('Failed to delete vendor')(error),
  })

export const useCreateExpensePayment = () =>
  useWrite({
    async write(fields: NewExpensePayment) {
      // Unlike `requireScope`, this asks for no location, so a payment can be recorded while none
      // is chosen.
      const [profileId, userId] = [getProfileId(), await getCurrentUserId()]
      if (!profileId || !userId) throw new Error('Missing profile information')
      return expenseService.createExpensePayment(fields, profileId, userId)
    },
    isRepeatable: true,
    onDone: (payment) => store().addExpensePayment(payment),
    refresh: [expenseKeys.all],
    onFailed: readAgain,
    success: { title: 'Payment recorded', message: 'Payment has been recorded successfully' },
    failure: failing('Failed to record payment'),
  })
