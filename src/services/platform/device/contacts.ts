import { Contact, ContactField } from 'expo-contacts'

export interface AddressBookEntry {
  id: string
  name: string | null
  phoneNumbers: string[]
}

export const hasAddressBook: boolean = true

/** Needs the permission to read contacts. */
export async function readAddressBook(): Promise<AddressBookEntry[]> {
  const contacts = await Contact.getAllDetails([ContactField.FULL_NAME, ContactField.PHONES])
  return contacts.map(({ id, fullName, phones }) => ({
    id,
    name: fullName,
    phoneNumbers: (phones ?? []).map(({ number }) => number ?? ''),
  }))
}
