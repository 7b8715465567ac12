import { Waiting } from '@/components/ui/list/QueryView'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useProfile } from '@/hooks/useProfile'
import { handleBack } from '@/services/domain/app-functions'

import { LOADING_DETAILS, useDeviceDetails } from './device/useDeviceDetails'

export function DeviceInfoScreen() {
  const device = useDeviceDetails()
  const { profile } = useProfile()
  return (
    <Screen title={device?.name ?? ''} onClose={handleBack}>
      {device ? (
        <Page>
          <Section rows title="Device details">
            <SettingRow title="Location" value={profile?.business_name || 'Tolmaris'} />
            <SettingRow title="Device ID" value={device.id} />
            <SettingRow title="Application" value={`Dunox\n${device.appVersion}`} />
            <SettingRow title="Device model" value={device.model} />
            <SettingRow title="OS version" value={device.system} />
          </Section>
        </Page>
      ) : (
        <Waiting text={LOADING_DETAILS} />
      )}
    </Screen>
  )
}
