/*
 * Lists the printer profiles from the store, filtered by the search text, and opens the sheets to
 * create, edit or assign a printer to one. Rows only report what was pressed; this component turns
 * that into a store write or a change of the one `sheet` state. The saved printers come from the
 * parent and are used here just to turn an assigned id into a name.
 */
import { useState } from 'react'

import { EmptyState } from '@/components/ui/EmptyState'
import { Section } from '@/components/ui/screen/Section'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import type { SavedPrinter } from '@/services/domain/printing'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'

import { AssignPrinterToProfileModal } from '../profiles/AssignPrinterToProfileModal'
import { CreateProfileModal } from '../profiles/CreateProfileModal'
import { ProfileDetailsModal } from '../profiles/ProfileDetailsModal'
import { ProfileHeadings, ProfileRow } from './ProfileRow'
import { namedLike, type Search, Toolbar } from './Toolbar'

/**
 * Only editing and assigning carry a profile id, so checking the name is what makes
 * `sheet.profileId` available. A single value also rules out two of these sheets being open
 * together.
 */
type Sheet = { name: 'create' } | { name: 'edit' | 'assign'; profileId: string }

interface ProfilesTabProps extends Search {
  printers: SavedPrinter[]
  onConnectNew: () => void
}

export function ProfilesTab({ printers, search, onSearch, onConnectNew }: ProfilesTabProps) {
  // Taken without a selector, so the tab renders again on any store change, including writes made
  // from the edit sheet above it.
  const { profiles, assignPrinter, toggleEnabled } = usePrinterProfilesStore()
  const isTablet = useIsTablet()
  const [sheet, setSheet] = useState<Sheet | null>(null)
  const create = () => setSheet({ name: 'create' })
  const close = () => setSheet(null)
  // An empty result has two meanings, told apart further down by the search text: no match, or no
  // profiles at all, where creating one is offered.
  const shown = namedLike(profiles, search)

  return (
    <>
      <Toolbar
        search={search}
        onSearch={onSearch}
        placeholder="Search profiles"
        addLabel="Create profile"
        onAdd={create}
      />
      {shown.length > 0 ? (
        <Section rows>
          {isTablet && <ProfileHeadings />}
          {shown.map((profile) => (
            <ProfileRow
              key={profile.id}
              profile={profile}
              printerName={printers.find(({ id }) => id === profile.assignedPrinterId)?.name}
              onEdit={() => setSheet({ name: 'edit', profileId: profile.id })}
              onToggle={() => toggleEnabled(profile.id, !profile.enabled)}
              onAssign={() => setSheet({ name: 'assign', profileId: profile.id })}
            />
          ))}
        </Section>
      ) : search ? (
        <EmptyState iconName="search-outline" title="No matching profiles" />
      ) : (
        <EmptyState title="No profiles yet" actionLabel="Create profile" onAction={create} />
      )}
      {sheet?.name === 'create' && <CreateProfileModal onClose={close} />}
      {sheet?.name === 'edit' && (
        <ProfileDetailsModal profileId={sheet.profileId} onConnectNew={onConnectNew} onClose={close} />
      )}
      {sheet?.name === 'assign' && (
        <AssignPrinterToProfileModal
          onAssigned={(printerId) => {
            // The id comes from the sheet state, so the write has to name the profile before
            // close() clears that state for the next render.
            assignPrinter(sheet.profileId, printerId)
            close()
          }}
          onConnectNew={() => {
            // Dismisses the picker first, so it does not stay open over whatever the parent shows
            // for connecting a printer.
            close()
            onConnectNew()
          }}
          onClose={close}
        />
      )}
    </>
  )
}
