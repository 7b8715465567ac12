import type { AddressBookEntry } from './contacts'

/** Tests fill it. */
export const addressBook = { entries: [] as AddressBookEntry[] }

export const hasAddressBook = true

export const readAddressBook = async (): Promise<AddressBookEntry[]> => addressBook.entries
