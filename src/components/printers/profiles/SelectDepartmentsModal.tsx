/*
 * Lets the user choose which departments a kitchen profile prints, working on a local draft that
 * reaches the caller only through "Save". Rows come from the departments already held in the POS
 * store, or from a query when that store has none, plus a fixed "Uncategorized" row. Departments
 * held by other kitchen profiles are marked with the holder's name. Closing compares the draft
 * with the ids passed in and asks before dropping a difference.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { confirm } from '@/components/ui/confirm'
import { toggled } from '@/components/ui/form/choice'
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { DISCARD } from '@/components/ui/form/useFormFlow'
import { Label } from '@/components/ui/Label'
import { Waiting } from '@/components/ui/list/QueryView'
import { Notice } from '@/components/ui/Notice'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { UNCATEGORIZED_ID } from '@/constants/departments'
import { useDepartments } from '@/hooks/queries/useDepartments'
import { departmentsOf } from '@/store/printer-profiles/departments'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { isKitchenProfile, usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'

interface SelectDepartmentsProps {
  selectedIds: string[]
  /** Left out while the profile is being created. */
  currentProfileId?: string
  /**
   * Receives the complete new list and not a difference; closing the sheet afterwards is up to the
   * caller.
   */
  onSave: (departmentIds: string[]) => void
  onClose: () => void
}

export function SelectDepartmentsModal({
  selectedIds,
  currentProfileId,
  onSave,
  onClose,
}: SelectDepartmentsProps) {
  // The prop only seeds the draft. Later changes to selectedIds do not reset it, so the sheet has
  // to be mounted anew for each opening.
  const [selection, setSelection] = useState(selectedIds)
  const profiles = usePrinterProfilesStore((state) => state.profiles)
  const active = usePOSDataStore((state) => state.activeDepartments)
  // Decides the source of the rows: with an empty store the query is enabled, and its loading and
  // error states are shown only then.
  const isFetched = active.length === 0
  const fetched = useDepartments({ includeInactive: true, enabled: isFetched })

  // Until the query delivers, the list holds just the "Uncategorized" row. That row also keeps
  // allIds from being empty, so "Select all" cannot show as on merely because there is nothing to
  // check.
  const rows = [
    ...(isFetched ? (fetched.data ?? []) : active),
    { id: UNCATEGORIZED_ID, name: 'Uncategorized' },
  ]
  const allIds = rows.map(({ id }) => id)
  // Maps a department id to the name of the other kitchen profile holding it: a profile "Bar" with
  // d1 and d2 gives d1 → Bar and d2 → Bar. The edited profile is skipped so that its own
  // departments carry no transfer note. Should two profiles list the same id, the later one
  // supplies the name.
  const holders = new Map(
    profiles
      .filter((profile) => profile.id !== currentProfileId && isKitchenProfile(profile))
      .flatMap((profile) => departmentsOf(profile).map((id) => [id, profile.name] as const)),
  )

  /** Asks before changes are lost: the sheet below saves its switches at once, this one only by "Save". */
  async function close() {
    // Compares as sets, ignoring order: [a, b] against [b, a] is unchanged, while [a, b] against
    // [a, c] has equal lengths but lacks b. This relies on neither list holding duplicates.
    const hasChanges =
      selection.length !== selectedIds.length || selectedIds.some((id) => !selection.includes(id))
    if (!hasChanges || (await confirm(DISCARD))) onClose()
  }

  return (
    <CenteredModalSheet
      visible
      fitsContent
      size="compact"
      title="Departments to print"
      headerRightComponent={<Button compact label="Save" onPress={() => onSave(selection)} />}
      onClose={close}
    >
      <Page>
        {isFetched && fetched.isError && (
          <Notice tone="warning" text="Could not load the departments.">
            <Button compact variant="text" label="Try Again" onPress={fetched.refetch} />
          </Notice>
        )}
        <Section rows>
          <SwitchRow
            title="Select all"
            value={allIds.every((id) => selection.includes(id))}
            onChange={(isOn) => setSelection(isOn ? allIds : [])}
          />
          {isFetched && fetched.isLoading && <Waiting />}
          {rows.map(({ id, name }) => (
            <SwitchRow
              key={id}
              title={name || 'Unnamed'}
              subtitle={holders.has(id) ? `Assigned to ${holders.get(id)}; selecting transfers it` : null}
              value={selection.includes(id)}
              onChange={() => setSelection(toggled(selection, id))}
            />
          ))}
        </Section>
        <Label kind="caption" tone="muted">
          Each department can belong to one printer profile. Departments without an assignment print on the
          default Kitchen profile.
        </Label>
      </Page>
    </CenteredModalSheet>
  )
}
