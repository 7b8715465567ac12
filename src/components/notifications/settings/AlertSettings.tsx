import type { ReactNode } from 'react'

import { Segments } from '@/components/ui/form/Segments'
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { useNotificationSettingsStore } from '@/store/useNotificationSettingsStore'

const SOUNDS = [
  { value: 'default', label: 'Default' },
  { value: 'none', label: 'None' },
] as const

const PATTERNS = [
  { value: 'short', label: 'Short' },
  { value: 'long', label: 'Long' },
] as const

export function AlertSettings() {
  const settings = useNotificationSettingsStore()
  return (
    <Section title="Alert Settings" rows>
      <Titled title="Sound">
        <Segments choices={SOUNDS} value={settings.sound} onChange={settings.setSound} />
      </Titled>
      <SwitchRow
        title="Vibration"
        value={settings.vibrationEnabled}
        onChange={settings.setVibrationEnabled}
      />
      <Titled title="Vibration Pattern">
        <Segments
          choices={PATTERNS}
          value={settings.vibrationPattern}
          onChange={settings.setVibrationPattern}
        />
      </Titled>
    </Section>
  )
}

function Titled({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Column padding="lg" gap="sm">
      <Label kind="strong">{title}</Label>
      {children}
    </Column>
  )
}
