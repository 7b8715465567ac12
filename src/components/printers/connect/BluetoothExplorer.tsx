/*
 * Shows the devices that the scan hook knows and lets the user connect to one of them. Each device
 * is looked up by address among the saved printers, which splits the list into new and saved ones,
 * both drawn with the same card. Scanning and stopping belong to the scan hook, pairing and saving
 * to useNewPrinter, so this screen just passes actions on. Because the split is computed at each
 * render, a device changes section once it has been saved and the saved printers are read again.
 */
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Label } from '@/components/ui/Label'
import { Card, Row } from '@/components/ui/layout'
import { Waiting } from '@/components/ui/list/QueryView'
import { Notice } from '@/components/ui/Notice'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { Footer } from '@/components/ui/screen/SideDrawer'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import type { DetectedDevice } from '@/services/domain/printing/bluetooth/devices'

import { findSavedPrinter } from './connect-device'
import { DeviceCard } from './DeviceCard'
import { type BluetoothScan, SCAN_SECONDS } from './useBluetoothScan'
import type { NewPrinter } from './useNewPrinter'
import { WorkButton } from './WorkButton'

interface BluetoothExplorerProps {
  /**
   * The caller owns the scan, so the devices found do not depend on this screen staying mounted.
   */
  scan: BluetoothScan
  /**
   * Supplies the saved printers for the split, the selected device for the highlight, and the
   * action that connects.
   */
  printer: NewPrinter
  onBack: () => void
}

export function BluetoothExplorer({ scan, printer, onBack }: BluetoothExplorerProps) {
  // The devices arrive merged and scored, with paired ones included, so the list can be filled
  // before any scan has run.
  const { bluetooth, devices, isScanning, handleStartScan, ensureScanStopped } = scan
  const isTablet = useIsTablet()
  // The same handler starts and stops. The buttons in header and footer stay enabled during a
  // scan, so a tap on "Scanning…" ends it, while the one in the card is disabled for that time.
  const scanButton = { work: isScanning && 'Scanning…', onPress: handleStartScan }
  // Gives the saved record and not just a yes or no: the filters use it as a truth value, and the
  // card needs the record for its status and action.
  const savedAs = (device: DetectedDevice) => findSavedPrinter(printer.savedPrinters, device)
  const savedDevices = devices.filter(savedAs)
  // The exact complement of the list above, so a device appears in one of the two sections and not
  // in both.
  const newDevices = devices.filter((device) => !savedAs(device))

  // With nothing selected, the optional chain gives undefined, which equals no device id, and no
  // card is highlighted. The handler catches its own failures and reports them, so the card can
  // call it without a catch.
  const renderDeviceItem = (device: DetectedDevice) => (
    <DeviceCard
      key={device.id}
      device={device}
      saved={savedAs(device)}
      isSelected={device.id === printer.selected?.id}
      onConnect={() => printer.handleConnectToDevice(device)}
    />
  )

  // The empty state needs both an empty list and no running scan. If the list holds two devices
  // and both are saved, the first section stays with its notice that nothing new was found, and
  // the two follow under the saved printers.
  return (
    <Screen
      title="Scan Bluetooth Devices"
      onBack={onBack}
      actions={isTablet && <WorkButton compact icon="refresh" label="Scan" {...scanButton} />}
    >
      <Page>
        <Card>
          <Section
            title="Discover nearby printers"
            description="We show nearby Bluetooth devices, including low-score printer candidates."
          >
            <WorkButton compact icon="scan" label="Start scan" disabled={isScanning} {...scanButton} />
          </Section>
        </Card>
        <Row wrap gap="sm">
          {bluetooth === 'ready' ? (
            <StatusBadge tone="success" icon="checkmark-circle" label="Bluetooth ready" />
          ) : (
            <StatusBadge tone="danger" icon="alert-circle" label="Bluetooth unavailable" />
          )}
          {isScanning ? (
            <StatusBadge tone="primary" icon="pulse" label="Scanning in progress" />
          ) : (
            <StatusBadge icon="time-outline" label="Last scan ready" />
          )}
          <StatusBadge label={`${devices.length} devices`} />
        </Row>
        {isScanning && (
          <Card gap="sm">
            <Waiting />
            <Label kind="heading" center>
              Scanning for nearby devices
            </Label>
            <Label tone="muted" center>
              {`Keep your printer powered on and in pairing mode. This usually takes about ${SCAN_SECONDS} seconds.`}
            </Label>
            <Button compact variant="secondary" label="Stop scanning" onPress={ensureScanStopped} />
          </Card>
        )}
        {devices.length > 0 || isScanning ? (
          <Section
            title="Detected Bluetooth devices"
            description="Low-score devices are shown too. Pick the printer you want to pair or connect."
          >
            {newDevices.map(renderDeviceItem)}
            {newDevices.length === 0 && (
              <Notice tone="muted" icon="print-outline" text="No new printers detected in this scan." />
            )}
          </Section>
        ) : (
          <EmptyState
            iconName="bluetooth"
            title="No devices found yet"
            subtitle={`Turn on your thermal printer, enable pairing mode, and ensure it’s within range. Tap scan to refresh the list. ${scan.advice}`}
            actionIcon="refresh"
            actionLabel="Scan again"
            onAction={handleStartScan}
          />
        )}
        {savedDevices.length > 0 && (
          <Section
            title="Saved printers nearby"
            description="Previously saved printers that are currently discoverable."
          >
            {savedDevices.map(renderDeviceItem)}
          </Section>
        )}
      </Page>
      {!isTablet && (
        <Footer>
          <WorkButton icon="scan" label="Scan for printers" {...scanButton} />
        </Footer>
      )}
    </Screen>
  )
}
