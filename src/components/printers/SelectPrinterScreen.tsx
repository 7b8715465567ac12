import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Card } from '@/components/ui/layout'
import { Waiting } from '@/components/ui/list/QueryView'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useIsShown } from '@/hooks/useIsShown'
import { handleBack } from '@/services/domain/app-functions'
import { ThermalPrinterService } from '@/services/domain/printing'
import type { DetectedDevice } from '@/services/domain/printing/bluetooth/devices'
import { showAlert } from '@/services/platform/device/alert'

import { useBluetoothScan } from './connect/useBluetoothScan'
import { useNewPrinter } from './connect/useNewPrinter'

const PAIRING_STEPS = [
  '1. Turn on your thermal printer',
  '2. Go to Android Settings → Bluetooth',
  '3. Look for "Romeson ZJ80UB" or your printer name',
  '4. Tap to pair (PIN: usually 0000 or 1234)',
]

const testPrinter = ({ name, address }: DetectedDevice) =>
  ThermalPrinterService.testBluetoothConnection(address, name).then(
    () => showAlert('Test Successful', `Successfully connected to ${name}`),
    () =>
      showAlert(
        'Test Failed',
        `Could not connect to ${name}. Make sure the printer is paired and turned on.`,
      ),
  )

/** The Bluetooth devices in reach, likely printers first. The one that is chosen is connected and saved. */
export function SelectPrinterScreen() {
  const { devices, advice, isScanning, handleStartScan, ensureScanStopped } = useBluetoothScan()
  const isShown = useIsShown()
  const { handleConnectToDevice } = useNewPrinter(ensureScanStopped, () => isShown() && handleBack())
  const likelyFirst = [...devices].sort((a, b) => b.detectionScore - a.detectionScore)

  return (
    <Screen
      title="Select Bluetooth Printer"
      onBack={handleBack}
      actions={<IconButton icon="refresh" label="Scan" disabled={isScanning} onPress={handleStartScan} />}
    >
      <Page>
        <Label tone="muted">
          Select your Bluetooth thermal printer from the list below. Make sure your printer is paired with
          this device and turned on.
        </Label>
        <Card gap="sm">
          <Label kind="strong">📱 Pairing Instructions:</Label>
          <Label tone="muted">{PAIRING_STEPS.join('\n')}</Label>
        </Card>
        {isScanning && <Waiting text="Scanning for printers..." />}
        {devices.length === 0 && !isScanning && (
          <EmptyState
            iconName="print-outline"
            title="No printers found"
            subtitle={`Make sure your thermal printer is paired with this device and tap the scan button to refresh. ${advice}`}
          />
        )}
        <Section rows>
          {likelyFirst.map((device) => (
            <SettingRow
              key={device.id}
              icon={device.isLikelyThermalPrinter ? 'print-outline' : 'bluetooth'}
              title={device.name}
              subtitle={`Bluetooth • ${device.address}`}
              actions={
                <Button compact variant="secondary" label="Test" onPress={() => testPrinter(device)} />
              }
              onPress={() => handleConnectToDevice(device)}
            />
          ))}
        </Section>
      </Page>
    </Screen>
  )
}
