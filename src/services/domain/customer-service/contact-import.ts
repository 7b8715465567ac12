import { type AddressBookEntry, readAddressBook } from '@/services/platform/device/contacts'
import { askForPermissions } from '@/services/platform/device/permissions'
import { randomUUID } from '@/services/platform/device/random'
import { retryWithoutAnswer } from '@/services/domain/shared/backend-reads'

import { createCustomer } from '.'
import { homeCountry } from './home-country'
import { toInternational } from './phone-numbers'
import type { CustomerFields } from './records'

export interface ContactEntry {
  id: string
  name: string
  /** The first one, as the device has it. */
  phoneNumber: string
}

export const askForContacts = async (): Promise<boolean> =>
  (await askForPermissions(['android.permission.READ_CONTACTS'])).length === 0

const toEntry = ({ id, name, phoneNumbers }: AddressBookEntry): ContactEntry => ({
  id,
  name: name || 'Unknown',
  phoneNumber: phoneNumbers[0] ?? '',
})

/** Those with a phone number, by name. Null when the user does not allow it. */
export async function findContacts(): Promise<ContactEntry[] | null> {
  if (!(await askForContacts())) return null
  // One collator: `localeCompare` makes a new one for every pair on Android.
  const { compare } = new Intl.Collator()
  return (await readAddressBook())
    .filter(({ id, phoneNumbers }) => id && phoneNumbers.length > 0)
    .map(toEntry)
    .sort((one, other) => compare(one.name, other.name))
}

function toCustomer({ name, phoneNumber }: ContactEntry): CustomerFields {
  const [first_name = '', ...rest] = name.split(' ')
  return {
    first_name,
    last_name: rest.join(' '),
    phone_number: toInternational(phoneNumber, homeCountry().dialling_code),
    subscribe_to_marketing: false,
    appointment_notifications: 'none',
  }
}

/** One after the other; one that fails does not stop the rest. */
export async function importContacts(contacts: ContactEntry[], onProgress: (share: number) => void) {
  let failed = 0
  for (const [index, contact] of contacts.entries()) {
    const customer = { ...toCustomer(contact), id: randomUUID() }
    await retryWithoutAnswer(() => createCustomer(customer)).catch((error: unknown) => {
      console.error(`Error importing contact ${contact.name}:`, error)
      failed++
    })
    onProgress((index + 1) / contacts.length)
  }
  return { imported: contacts.length - failed, failed }
}
