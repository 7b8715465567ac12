/*
 * Stores new and changed customers, assigns payments to them and imports contacts. All four writes
 * refresh the customer lists and tell a failure in an alert. A new customer is also put into the
 * cached directory and announced as an event, and an edit is merged into the cached rows, so both
 * show before the lists are read again.
 */
import { createCustomer, updateCustomer } from '@/services/domain/customer-service'
import { type ContactEntry, importContacts } from '@/services/domain/customer-service/contact-import'
import type { CustomerFields, CustomerRow } from '@/services/domain/customer-service/records'
import { updatePaymentRecord } from '@/services/domain/payments/payment-changes'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Edit } from '@/utils/changes'
import { isGone, messageOf } from '@/utils/errors'

import { changeRows } from './shown-lists'
import { orFail, useWrite } from './useWrite'

const refresh = [queryKeys.customers.lists()]
const NOT_SAVED = 'Failed to save customer data'
/**
 * A record that is gone brings its own message; every other error gets the general text.
 */
const onFailed = (error: Error) => showAlert('Error', isGone(error) ? messageOf(error) : NOT_SAVED)

/** Shows a new customer before the directory is read again: a cashier who does not see them makes a second card. */
const showInDirectory = (customer: CustomerRow) =>
  queryClient.setQueriesData<CustomerRow[]>(
    { queryKey: queryKeys.customers.lists(), predicate: ({ queryKey }) => 'online' in Object(queryKey[2]) },
    (rows) => rows && [customer, ...rows.filter(({ id }) => id !== customer.id)],
  )

/**
 * The caller may choose the text of the alert, which is then shown whatever the error says.
 */
export const useCreateCustomer = (online = true, failure = NOT_SAVED) =>
  useWrite({
    write: async (fields: CustomerFields) => {
      const customer = await createCustomer(fields, online)
      // An empty result has to become an error, or onDone would list and announce a customer that
      // was not stored.
      if (!customer) throw new Error('The customer could not be stored on this device')
      return customer
    },
    // Only list entries with `online` in their key get the new row. Others under the same prefix
    // may hold something else, such as the directory's total, which is a number.
    onDone(customer) {
      showInDirectory(customer)
      appEvents.emit('CUSTOMER_CREATED', customer)
    },
    refresh,
    onFailed: () => showAlert('Error', failure),
  })

export const useUpdateCustomer = (id: string) =>
  useWrite({
    write: (edit: Edit<CustomerFields>) => updateCustomer(id, edit),
    // The saved fields go over the old row, so fields that the answer leaves out keep their listed
    // value.
    onDone: (saved) =>
      changeRows<CustomerRow>(queryKeys.customers.lists(), (row) =>
        row.id === id ? { ...row, ...saved } : row,
      ),
    refresh,
    onFailed,
  })

/** Assigns recorded payments to a customer. */
export const useSetPaymentCustomer = (online: boolean) =>
  useWrite({
    async write({ customer, references }: { customer: CustomerRow; references: string[] }) {
      // One payment after another, and the first error ends the loop. If the second of three
      // fails, the first stays assigned and the third is not tried.
      for (const reference of references)
        await orFail(
          updatePaymentRecord(reference, { customer_id: customer.id }, online),
          'Payment not found',
        )
    },
    refresh,
    onFailed: () => showAlert('Error', 'Failed to add customer'),
  })

export const useImportContacts = (onProgress: (share: number) => void) =>
  useWrite({
    // Progress goes straight to the caller's function; unlike the removal of a category, this hook
    // keeps no state for it.
    write: (contacts: ContactEntry[]) => importContacts(contacts, onProgress),
    refresh,
    onFailed: () => showAlert('Error', 'Failed to import contacts. Please try again.'),
  })
