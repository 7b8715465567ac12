/*
 * Shows one printer profile for editing and writes changes straight to the profiles store. The
 * outer component looks the profile up by id and renders nothing when it is gone; the inner one
 * draws the form from that stored object, so each store write comes back as new props. The name is
 * the exception: it is held as a local draft until the field is left, submitted or the sheet
 * closes. Printer, departments and ticket layout are each picked in a nested sheet, and a single
 * state value says which one is open.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { confirm } from '@/components/ui/confirm'
import { PressField } from '@/components/ui/form/Field'
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { TextField } from '@/components/ui/form/TextField'
import { Icon } from '@/components/ui/Icon'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { DEFAULT_KITCHEN_PROFILE_ID } from '@/store/printer-profiles/defaults'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import type { PrinterProfile } from '@/types/printer-profile'

import { AssignPrinterToProfileModal } from './AssignPrinterToProfileModal'
import { SelectDepartmentsModal } from './SelectDepartmentsModal'
import { TaskRows } from './TaskRows'
import { InPersonTicketOptionsModal } from './ticket-options'
import { useSavedPrinters } from './useSavedPrinters'

interface Exits {
  onConnectNew: () => void
  onClose: () => void
}

/** Every control stores its change at once. */
export function ProfileDetailsModal({ profileId, ...exits }: Exits & { profileId: string }) {
  // Selecting by id instead of taking a profile object as a prop keeps the form in step with the
  // store. After a delete the lookup yields undefined and the form disappears.
  const profile = usePrinterProfilesStore((state) => state.profiles.find(({ id }) => id === profileId))
  return profile ? <ProfileDetails profile={profile} {...exits} /> : null
}

function ProfileDetails({ profile, onConnectNew, onClose }: Exits & { profile: PrinterProfile }) {
  const { id, name, enabled, assignedPrinterId, capabilities } = profile
  // Profiles without a stored department list are treated as having an empty one, so the count and
  // the department sheet need no null check.
  const { departmentIds = [] } = profile.options
  const store = usePrinterProfilesStore()
  // Passing the assigned id as the version makes the hook read the saved printers again whenever
  // the assignment changes, so a printer saved a moment ago can be found by name. The result is
  // undefined while the list is still null or when no saved printer has that id.
  const printer = useSavedPrinters(assignedPrinterId)?.find((saved) => saved.id === assignedPrinterId)
  // Null means the name is only displayed; a string, even an empty one, means the text field is
  // open with that draft.
  const [typedName, setTypedName] = useState<string | null>(null)
  const [sheet, setSheet] = useState<'printer' | 'departments' | 'options' | null>(null)
  const closeSheet = () => setSheet(null)
  // Departments that no profile claims print on the default kitchen profile, so an empty list
  // there reads as "Fallback" and not as missing setup.
  const withoutDepartments = id === DEFAULT_KITCHEN_PROFILE_ID ? 'Fallback' : 'None assigned'

  // Blank or unchanged drafts are dropped and the old name stays. With the name "Bar", a draft of
  // " Grill " is stored as "Grill", while "   " trims to an empty string and changes nothing. When
  // no draft is open the optional chain gives undefined, so calling this from close() is harmless.
  function handleNameSave() {
    if (typedName?.trim() && typedName !== name) store.renameProfile(id, typedName.trim())
    setTypedName(null)
  }

  function close() {
    // A field is not told that it was left when its sheet closes.
    handleNameSave()
    onClose()
  }

  async function handleDelete() {
    const isSure = await confirm({
      title: 'Delete Profile',
      message: `Are you sure you want to delete "${name}"?`,
      confirmText: 'Delete',
      isDestructive: true,
    })
    if (!isSure) return
    // Goes on to onClose directly and not through close(), because close() would first try to save
    // a pending name for a profile that was just removed.
    store.deleteProfile(id)
    onClose()
  }

  return (
    <CenteredModalSheet visible fitsContent size="compact" title="Edit Profile" onClose={close}>
      <Page>
        {typedName === null ? (
          <PressField label="Profile Name" text={name} icon="pencil" onPress={() => setTypedName(name)} />
        ) : (
          <TextField
            label="Profile Name"
            autoFocus
            returnKeyType="done"
            value={typedName}
            onChangeText={setTypedName}
            onBlur={handleNameSave}
            onSubmitEditing={handleNameSave}
          />
        )}
        <Section rows>
          <SwitchRow
            title="Profile Status"
            subtitle={enabled ? 'Active' : 'Inactive'}
            value={enabled}
            onChange={(isOn) => store.toggleEnabled(id, isOn)}
          />
        </Section>
        <Section rows title="ASSIGNED PRINTER">
          <SettingRow
            leading={<Icon name="print-outline" size={22} tone={assignedPrinterId ? 'primary' : 'muted'} />}
            title={printer?.name ?? 'No printer selected'}
            subtitle={assignedPrinterId ? 'Tap to change' : 'Tap to assign a printer'}
            onPress={() => setSheet('printer')}
          />
        </Section>
        <TaskRows
          capabilities={capabilities}
          onChange={(flag, isOn) => store.setCapability(id, flag, isOn)}
        />
        {capabilities.in_person_order_tickets && (
          <Section rows title="KITCHEN SETTINGS">
            <SettingRow
              title="Departments"
              value={departmentIds.length > 0 ? `${departmentIds.length} Selected` : withoutDepartments}
              onPress={() => setSheet('departments')}
            />
            <SettingRow title="Ticket Layout Options" value="Configure" onPress={() => setSheet('options')} />
          </Section>
        )}
        <Button variant="danger" icon="trash-outline" label="Delete Profile" onPress={handleDelete} />
      </Page>
      {sheet === 'printer' && (
        <AssignPrinterToProfileModal
          onAssigned={(printerId) => {
            // The new id returns through the store as assignedPrinterId, which also triggers a
            // fresh read of the saved printers above.
            store.updateProfile(id, { assignedPrinterId: printerId })
            closeSheet()
          }}
          onConnectNew={() => {
            // Closes the nested sheet before handing over, so that the picker is not still open
            // when the caller starts connecting a printer.
            closeSheet()
            onConnectNew()
          }}
          onClose={closeSheet}
        />
      )}
      {sheet === 'departments' && (
        <SelectDepartmentsModal
          selectedIds={departmentIds}
          currentProfileId={id}
          onSave={(chosen) => {
            store.assignDepartments(id, chosen)
            closeSheet()
          }}
          onClose={closeSheet}
        />
      )}
      {sheet === 'options' && <InPersonTicketOptionsModal profileId={id} onClose={closeSheet} />}
    </CenteredModalSheet>
  )
}
