import type { AddressBookEntry } from './contacts'

export const hasAddressBook = false

export async function readAddressBook(): Promise<AddressBookEntry[]> {
  throw new Error('A browser has no address book.')
}
