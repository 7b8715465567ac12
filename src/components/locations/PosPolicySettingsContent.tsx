import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useAuth } from '@/hooks/useAuth'
import { useIsOnline } from '@/hooks/useIsOnline'
import { useCurrentLocation } from '@/store/useLocationStore'
import { usePosDeviceSettingsStore } from '@/store/usePosDeviceSettingsStore'

import { LocationPolicy } from './policy/LocationPolicy'

/** It does not scroll by itself: its host puts it into a `Page`. */
export function PosPolicySettingsContent() {
  const userId = useAuth().user?.id
  const location = useCurrentLocation()
  const isOnline = useIsOnline()
  if (!userId) return <Label tone="muted">Sign in to manage POS policies.</Label>

  return (
    <Column gap="lg">
      {!isOnline && (
        <Section rows>
          <SettingRow
            icon="cloud-offline-outline"
            tone="warning"
            title="You’re offline"
            subtitle="Connect to the internet to change the location policy. Device settings remain available offline."
          />
        </Section>
      )}
      <KeepAwake />
      {location ? (
        <LocationPolicy userId={userId} location={location} />
      ) : (
        <Section rows>
          <SettingRow
            icon="location-outline"
            title="No active location"
            subtitle="Select a location before configuring POS security."
          />
        </Section>
      )}
      <Label kind="caption" tone="muted">
        Turning this off does not clock out staff or remove queued transactions. Changes apply only to this
        location.
      </Label>
    </Column>
  )
}

function KeepAwake() {
  const { keepPosAwake, setKeepPosAwake } = usePosDeviceSettingsStore()
  return (
    <Column gap="sm">
      <Section rows>
        <SwitchRow
          icon={keepPosAwake ? 'sunny-outline' : 'moon-outline'}
          title="Keep POS awake"
          subtitle="Prevent this device’s screen from sleeping while the POS is open."
          accessibilityLabel="Keep POS awake on this device"
          value={keepPosAwake}
          onChange={setKeepPosAwake}
        />
      </Section>
      <Label kind="caption" tone="muted">
        This setting applies only to this device.
      </Label>
    </Column>
  )
}
