/*
 * Holds the words for two obstacles to reading contacts: one as plain text for the caller to show,
 * one as a function that raises its own alert.
 */
import { showAlert } from '@/services/platform/device/alert'

export const NO_ADDRESS_BOOK = {
  title: 'No Address Book',
  subtitle: 'A browser has no address book. Import contacts in the app on a phone or tablet.',
}

export const tellContactsRefused = () =>
  showAlert(
    'Permission Denied',
    'Permission to access contacts was denied. You need to allow access to import contacts.',
  )
