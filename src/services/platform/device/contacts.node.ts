import type { AddressBookEntry } from './contacts'

/** Whoever runs the register on Node fills it. */
export const addressBook = { entries: [] as AddressBookEntry[] }

export const hasAddressBook = true

export const readAddressBook = async (): Promise<AddressBookEntry[]> => addressBook.entries
