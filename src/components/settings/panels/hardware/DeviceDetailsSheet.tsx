import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import type { CollectedDeviceInfo } from '@/services/domain/device-registry-service'

interface DeviceDetailsSheetProps {
  device: Partial<CollectedDeviceInfo>
  onClose: () => void
}

export function DeviceDetailsSheet({ device, onClose }: DeviceDetailsSheetProps) {
  const system = `${device.osName || 'Unknown'} ${device.osVersion ?? ''}`.trim()
  return (
    <CenteredModalSheet visible fitsContent size="compact" title="Device details" onClose={onClose}>
      <Page>
        <Section rows>
          <SettingRow title="Name" value={device.deviceName || 'Unknown Device'} />
          <SettingRow title="Model" value={device.model || 'Unknown'} />
          <SettingRow title="Manufacturer" value={device.manufacturer || 'Unknown'} />
          <SettingRow title="Platform / OS" value={`${device.platform || 'Unknown'} • ${system}`} />
          <SettingRow title="Device serial number" value={device.serialNumber || 'Unavailable'} />
          <SettingRow title="IMEI" value={device.imei || 'Unavailable'} />
          <SettingRow title="IP address" value={device.ipAddress || 'Unavailable'} />
          <SettingRow title="App version" value={`${device.appVersion || '0'} (${device.appBuild || '0'})`} />
          <SettingRow title="Device UID" value={device.deviceUid || 'Unknown'} />
        </Section>
      </Page>
    </CenteredModalSheet>
  )
}
