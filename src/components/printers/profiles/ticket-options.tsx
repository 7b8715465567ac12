/*
 * Offers the ticket layout switches in one shared sheet with two wrappers that differ in where the
 * values live. The create wrapper collects them in local state and hands them over on "Done"; the
 * other reads and writes a stored profile directly. Both the rows and the option type are derived
 * from a single table.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'

/**
 * `as const` keeps each key as a literal type, which the option type below is built from.
 */
const OPTIONS = [
  {
    key: 'singleItemPerTicket',
    title: 'Single item per ticket',
    subtitle: 'Print each item on a separate ticket',
  },
  {
    key: 'combineIdenticalItems',
    title: 'Combine identical items',
    subtitle: 'Group same items into one line',
  },
  {
    key: 'printKitchenNames',
    title: 'Print kitchen names',
    subtitle: 'Use kitchen names instead of display names',
  },
  { key: 'removeTopMargin', title: 'Remove top margin', subtitle: 'Reduce paper waste at start of ticket' },
] as const

/**
 * Adding an entry to OPTIONS adds a required boolean here too, so code that builds a full set of
 * options must then supply it.
 */
export type LayoutOptions = Record<(typeof OPTIONS)[number]['key'], boolean>

interface OptionsSheetProps {
  /**
   * Partial because a stored profile may lack some keys; a missing one is shown as off.
   */
  options: Partial<LayoutOptions>
  onChange: (key: keyof LayoutOptions, value: boolean) => void
  /**
   * Separate from onClose because in the create case finishing saves the draft while closing drops
   * it.
   */
  onDone: () => void
  onClose: () => void
}

function OptionsSheet({ options, onChange, onDone, onClose }: OptionsSheetProps) {
  return (
    <CenteredModalSheet
      visible
      fitsContent
      size="compact"
      title="Ticket Layout Options"
      headerRightComponent={<Button compact variant="text" label="Done" onPress={onDone} />}
      onClose={onClose}
    >
      <Page>
        <Section rows>
          {OPTIONS.map(({ key, ...texts }) => (
            <SwitchRow
              key={key}
              {...texts}
              value={Boolean(options[key])}
              onChange={(value) => onChange(key, value)}
            />
          ))}
        </Section>
      </Page>
    </CenteredModalSheet>
  )
}

interface CreateModalProps {
  initialOptions: LayoutOptions
  onSave: (options: LayoutOptions) => void
  onClose: () => void
}

/** For a profile that is being created: only "Done" keeps the changes. */
export function InPersonTicketOptionsCreateModal({ initialOptions, onSave, onClose }: CreateModalProps) {
  // Starts from initialOptions and ignores later changes of that prop. Each flip copies the object
  // with one key replaced, so the caller's initial object is not altered.
  const [options, setOptions] = useState(initialOptions)
  return (
    <OptionsSheet
      options={options}
      onChange={(key, value) => setOptions({ ...options, [key]: value })}
      onDone={() => onSave(options)}
      onClose={onClose}
    />
  )
}

/** For a stored profile: each change is stored at once. */
export function InPersonTicketOptionsModal({
  profileId,
  onClose,
}: {
  profileId: string
  onClose: () => void
}) {
  // Since the switches read the stored profile, a flip becomes visible through the store. Nothing
  // is pending here, which is why "Done" and closing do the same.
  const { profiles, setOption } = usePrinterProfilesStore()
  const profile = profiles.find(({ id }) => id === profileId)
  // The profile can vanish from the store while the sheet is mounted; nothing is drawn then.
  if (!profile) return null
  return (
    <OptionsSheet
      options={profile.options}
      onChange={(key, value) => setOption(profileId, key, value)}
      onDone={onClose}
      onClose={onClose}
    />
  )
}
