import { createCustomer, updateCustomer } from '@/services/domain/customer-service'
import { type ContactEntry, importContacts } from '@/services/domain/customer-service/contact-import'
import type { CustomerFields } from '@/services/domain/customer-service/records'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import { queryKeys } from '@/services/platform/query-keys'

import { useWrite } from './useWrite'

const refresh = [queryKeys.customers.lists()]
const onFailed = () => showAlert('Error', 'Failed to save customer data')

export const useCreateCustomer = (online = true) =>
  useWrite({
    write: async (fields: CustomerFields) => {
      const customer = await createCustomer(fields, online)
      if (!customer) throw new Error('The customer could not be stored on this device')
      return customer
    },
    onDone: (customer) => appEvents.emit('CUSTOMER_CREATED', customer),
    refresh,
    onFailed,
  })

export const useUpdateCustomer = (id: string) =>
  useWrite({ write: (fields: CustomerFields) => updateCustomer(id, fields), refresh, onFailed })

export const useImportContacts = (onProgress: (share: number) => void) =>
  useWrite({
    write: (contacts: ContactEntry[]) => importContacts(contacts, onProgress),
    refresh,
    onFailed: () => showAlert('Error', 'Failed to import contacts. Please try again.'),
  })
