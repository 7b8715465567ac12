/*
 * Draws one switch for each entry of TASKS and reports a flip to the caller as flag and new value.
 */
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Icon } from '@/components/ui/Icon'
import { Section } from '@/components/ui/screen/Section'
import type { PrinterCapability, PrinterProfile } from '@/types/printer-profile'

import { TASKS } from './tasks'

interface TaskRowsProps {
  capabilities: PrinterProfile['capabilities']
  /**
   * When left out, the rows show titles only.
   */
  withSubtitles?: boolean
  onChange: (flag: PrinterCapability, isOn: boolean) => void
}

/**
 * Keeps no state of its own: the switches and icon tones follow `capabilities`, so a flip shows
 * only once the caller passes updated values back. A flag that is not set counts as off.
 */
export function TaskRows({ capabilities, withSubtitles, onChange }: TaskRowsProps) {
  return (
    <Section rows title="PRINTING TASKS">
      {TASKS.map(({ flag, icon, title, subtitle }) => (
        <SwitchRow
          key={flag}
          leading={<Icon name={icon} size={22} tone={capabilities[flag] ? 'primary' : 'muted'} />}
          title={title}
          subtitle={withSubtitles ? subtitle : null}
          value={Boolean(capabilities[flag])}
          onChange={(isOn) => onChange(flag, isOn)}
        />
      ))}
    </Section>
  )
}
