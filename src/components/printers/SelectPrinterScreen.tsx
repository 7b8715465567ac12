import { useEffect, useState } from 'react'

import { Button } from '@/components/ui/Button'
import { confirm } from '@/components/ui/confirm'
import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Card } from '@/components/ui/layout'
import { Waiting } from '@/components/ui/list/QueryView'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { handleBack } from '@/services/domain/app-functions'
import { ThermalPrinterService } from '@/services/domain/printing'
import { PermissionService } from '@/services/domain/printing/permission-service'
import { showAlert } from '@/services/platform/device/alert'
import { pause } from '@/utils/time'

interface SamplePrinter {
  name: string
  address: string
}

const SAMPLES: SamplePrinter[] = [
  { name: 'Romeson ZJ80UB', address: '00:11:22:33:44:55' },
  { name: 'EPSON TM-T82', address: '00:11:22:33:44:56' },
  { name: 'EPSON TM-T88VI', address: '00:11:22:33:44:57' },
]

const SCAN_SAMPLES: SamplePrinter[] = [
  { name: 'Brother QL-820NWB', address: '00:11:22:33:44:58' },
  { name: 'Zebra ZD220', address: '00:11:22:33:44:59' },
]

const SCAN_MS = 2000

const PAIRING_STEPS = [
  '1. Turn on your thermal printer',
  '2. Go to Android Settings → Bluetooth',
  '3. Look for "Romeson ZJ80UB" or your printer name',
  '4. Tap to pair (PIN: usually 0000 or 1234)',
]

const SUPPORTED_MODELS = [
  '• Romeson ZJ80UB (Your specific model)',
  '• EPSON TM-T82, TM-T88VI, TM-T20III',
  '• Brother QL series',
  '• Zebra ZD series',
  '• Most ESC/POS compatible thermal printers',
]

const testPrinter = ({ name, address }: SamplePrinter) =>
  ThermalPrinterService.testBluetoothConnection(address, name).then(
    () => showAlert('Test Successful', `Successfully connected to ${name}`),
    () =>
      showAlert(
        'Test Failed',
        `Could not connect to ${name}. Make sure the printer is paired and turned on.`,
      ),
  )

async function selectPrinter({ name, address }: SamplePrinter) {
  const question = { title: 'Select Printer', message: `Use ${name} for printing?`, confirmText: 'Select' }
  if (!(await confirm(question))) return
  showAlert(
    'Printer Selected',
    `${name} has been selected. Please return to the previous screen and enter this information:\n\nName: ${name}\nAddress: ${address}`,
    [{ text: 'OK', onPress: handleBack }],
  )
}

/** A guide to pairing, with sample printers. It finds and saves no real one: `ConnectPrinterModal` does. */
export function SelectPrinterScreen() {
  const [printers, setPrinters] = useState(SAMPLES)
  const [isScanning, setScanning] = useState(false)
  const [isPermitted, setPermitted] = useState(false)

  useEffect(() => {
    void PermissionService.requestThermalPrinterPermissions().then(({ allGranted }) => {
      setPermitted(allGranted)
      if (allGranted) return
      showAlert(
        'Bluetooth Permission Required',
        'This app needs Bluetooth permissions to connect to thermal printers. Please enable them in settings.',
      )
    })
  }, [])

  async function scan() {
    if (!isPermitted) {
      return showAlert('Permission Required', 'Bluetooth permissions are required to scan for printers.')
    }
    setScanning(true)
    await pause(SCAN_MS)
    setPrinters([...printers, ...SCAN_SAMPLES])
    setScanning(false)
  }

  return (
    <Screen
      title="Select Bluetooth Printer"
      onBack={handleBack}
      actions={<IconButton icon="refresh" label="Scan" onPress={scan} />}
    >
      <Page>
        <Label tone="muted">
          Select your Romeson ZJ80UB or other Bluetooth thermal printer from the list below. Make sure your
          printer is paired with this device and turned on.
        </Label>
        <Guide title="📱 Pairing Instructions:" lines={PAIRING_STEPS} />
        {isScanning && <Waiting text="Scanning for printers..." />}
        <Section rows>
          {printers.map((printer, index) => (
            <SettingRow
              key={index}
              icon="print-outline"
              title={printer.name}
              subtitle={`Bluetooth • ${printer.address}`}
              note={
                printer.name.includes('Romeson') && (
                  <Label kind="overline" tone="success">
                    ⭐ Your Model - Recommended
                  </Label>
                )
              }
              actions={
                <Button compact variant="secondary" label="Test" onPress={() => testPrinter(printer)} />
              }
              onPress={() => selectPrinter(printer)}
            />
          ))}
        </Section>
        <Guide title="✅ Supported Models:" lines={SUPPORTED_MODELS} />
      </Page>
    </Screen>
  )
}

function Guide({ title, lines }: { title: string; lines: string[] }) {
  return (
    <Card gap="sm">
      <Label kind="strong">{title}</Label>
      <Label tone="muted">{lines.join('\n')}</Label>
    </Card>
  )
}
