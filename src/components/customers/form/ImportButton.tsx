/*
 * Offers the contact import after three checks in order: the right to create customers, the
 * presence of an address book, and the permission to read it. The first that fails ends the
 * attempt and leaves the open sheets as they are.
 */
import { useRouter } from 'expo-router'

import { Button } from '@/components/ui/Button'
import { askForContacts } from '@/services/domain/customer-service/contact-import'
import { showAlert } from '@/services/platform/device/alert'
import { hasAddressBook } from '@/services/platform/device/contacts'

import { NO_ADDRESS_BOOK, tellContactsRefused } from '../contact-access'
import { useCustomerRights } from '../useCustomerRights'

/** `onLeave` closes the sheets that would cover the import. */
export function ImportButton({ onLeave }: { onLeave?: () => void }) {
  const router = useRouter()
  const { mayCreate } = useCustomerRights()

  async function open() {
    if (!mayCreate()) return
    if (!hasAddressBook) return showAlert(NO_ADDRESS_BOOK.title, NO_ADDRESS_BOOK.subtitle)
    try {
      // A refusal is an ordinary falsy answer with its own message. Only a request that throws
      // reaches the catch below.
      if (!(await askForContacts())) return tellContactsRefused()
    } catch (error) {
      console.error('Error requesting contacts permission:', error)
      return showAlert('Error', 'Failed to access contacts. Please try again.')
    }
    // Runs after the checks, so a refusal closes nothing, and before the push, so the sheets are
    // told to close before the import opens.
    onLeave?.()
    router.push('/(auth)/(modals)/import-contacts')
  }

  return <Button variant="secondary" icon="people-outline" label="Import from contacts" onPress={open} />
}
