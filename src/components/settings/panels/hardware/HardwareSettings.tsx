import { useState } from 'react'

import { PrinterSettingsModal } from '@/components/printers/PrinterSettingsModal'
import { Button } from '@/components/ui/Button'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'

import { DeviceDetailsSheet } from './DeviceDetailsSheet'
import { useThisDevice } from './useThisDevice'

export function HardwareSettings() {
  const device = useThisDevice()
  const [sheet, setSheet] = useState<'details' | 'printers' | null>(null)
  const close = () => setSheet(null)

  return (
    <>
      <Section title="This device" rows>
        <SettingRow
          icon="tablet-landscape-outline"
          title={device.deviceName || 'Unknown Device'}
          subtitle={`${device.manufacturer || 'Unknown'} ${device.model || 'Unknown Model'}`}
          actions={<Button compact variant="text" label="View details" onPress={() => setSheet('details')} />}
        />
      </Section>
      <Section title="Connect and manage" rows>
        <SettingRow icon="print-outline" title="Printer Settings" onPress={() => setSheet('printers')} />
      </Section>
      {sheet === 'details' && <DeviceDetailsSheet device={device} onClose={close} />}
      {sheet === 'printers' && <PrinterSettingsModal isVisible onClose={close} />}
    </>
  )
}
