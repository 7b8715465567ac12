import { useEffect, useState } from 'react'

import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { toggled } from '@/components/ui/form/choice'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { Waiting } from '@/components/ui/list/QueryView'
import { ProgressBar } from '@/components/ui/ProgressBar'
import { Screen } from '@/components/ui/screen/Screen'
import { useContacts } from '@/hooks/queries/useCustomers'
import { useImportContacts } from '@/hooks/queries/useCustomerWrites'
import { useBackAction } from '@/hooks/useBackAction'
import { handleBack } from '@/services/domain/app-functions'
import { showAlert } from '@/services/platform/device/alert'
import { hasAddressBook } from '@/services/platform/device/contacts'

import { NO_ADDRESS_BOOK, tellContactsRefused } from './contact-access'
import { useCustomerRights } from './useCustomerRights'
import { useFailureAlert } from './useFailureAlert'

export function ImportContactsScreen() {
  if (hasAddressBook) return <ContactImport />
  return (
    <Screen title="Import Contacts" onClose={handleBack}>
      <EmptyState iconName="people-outline" {...NO_ADDRESS_BOOK} />
    </Screen>
  )
}

function tellOutcome({ imported, failed }: { imported: number; failed: number }) {
  const done = `Successfully imported ${imported} contacts`
  if (failed > 0) showAlert('Import Completed With Errors', `${done}. Failed to import ${failed} contacts.`)
  else showAlert('Import Successful', `${done} as customers.`)
}

function ContactImport() {
  const query = useContacts()
  const [search, setSearch] = useState('')
  const [tickedIds, setTickedIds] = useState<string[]>([])
  const [progress, setProgress] = useState(0)
  const importing = useImportContacts(setProgress)
  const { mayCreate } = useCustomerRights()
  const isImporting = importing.isPending
  const isRefused = query.data === null

  useFailureAlert(query.isError, 'Failed to fetch contacts. Please try again.')
  useBackAction(() => undefined, isImporting)
  useEffect(() => {
    if (!isRefused) return
    tellContactsRefused()
    handleBack()
  }, [isRefused])

  const contacts = query.data ?? []
  const wanted = search.toLowerCase()
  const shown = contacts.filter(
    ({ name, phoneNumber }) => name.toLowerCase().includes(wanted) || phoneNumber.includes(search),
  )

  async function handleImportContacts() {
    if (!mayCreate()) return
    tellOutcome(await importing.mutateAsync(contacts.filter(({ id }) => tickedIds.includes(id))))
    handleBack()
  }

  return (
    <Screen
      title="Import Contacts"
      onClose={() => isImporting || handleBack()}
      actions={
        <Button
          compact
          label={`Import (${tickedIds.length})`}
          disabled={
            importing.isSuccess || (tickedIds.length === 0 && 'Please select at least one contact to import.')
          }
          onPress={handleImportContacts}
        />
      }
    >
      {isImporting && <ProgressBar label="Importing contacts" share={progress} />}
      {query.isPending ? (
        <Waiting text="Loading contacts..." />
      ) : (
        <QueryList
          query={query}
          isLocal
          rows={shown}
          keyOf={({ id }) => id}
          search={{ placeholder: 'Search contacts...', value: search, onChange: setSearch }}
          header={
            <Column padding="lg">
              <Label tone="muted">{`${shown.length} Contacts Found`}</Label>
            </Column>
          }
          empty={{ iconName: 'people-outline', title: 'No contacts with a phone number' }}
          renderRow={({ id, name, phoneNumber }) => (
            <CheckRow
              title={name}
              subtitle={phoneNumber}
              isChecked={tickedIds.includes(id)}
              isSelected={tickedIds.includes(id)}
              onPress={() => setTickedIds((ids) => toggled(ids, id))}
            />
          )}
        />
      )}
    </Screen>
  )
}
