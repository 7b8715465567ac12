/*
 * Draws the form for adding a printer, over Bluetooth or the network, and keeps no state of its
 * own. Field values, the chosen device and the test action come from useNewPrinter, the Bluetooth
 * state from the scan hook, and scanning is handed to the caller. The chosen mode decides whether
 * the pairing section or the address fields are shown, while name and test button serve both
 * modes. Reasons for not scanning or not testing travel as texts, which also serve as the disabled
 * value of the buttons.
 */
import { Button } from '@/components/ui/Button'
import { Segments } from '@/components/ui/form/Segments'
import { TextField } from '@/components/ui/form/TextField'
import { Icon } from '@/components/ui/Icon'
import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { Footer } from '@/components/ui/screen/SideDrawer'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { printersUnavailableReason } from '@/services/platform/device/printer-support'

import { PAPER_WIDTH_HINT } from '../printer-texts'
import { type BluetoothState, INITIALIZATION_FAILED, NOT_READY } from './useBluetoothScan'
import type { NewPrinter } from './useNewPrinter'
import { WorkButton } from './WorkButton'

/**
 * The values are the connection types that a saved printer knows, and the form compares them
 * below. With "as const" they stay literal types instead of widening to string.
 */
const MODES = [
  { value: 'Bluetooth', label: 'Bluetooth', icon: 'bluetooth' },
  { value: 'Network', label: 'Network (LAN)', icon: 'wifi' },
] as const

/**
 * One entry for each BluetoothState, so a new state needs a line here too. A false whyNoScan
 * leaves the scan buttons enabled, and a text disables them and says why. When Bluetooth is
 * unavailable, the reason given by the platform comes before the general message about a failed
 * start.
 */
const BLUETOOTH_TEXTS = {
  starting: { status: 'Bluetooth services are starting…', whyNoScan: NOT_READY },
  ready: { status: 'Tap scan to choose a printer', whyNoScan: false },
  unavailable: {
    status: 'Bluetooth unavailable',
    whyNoScan: printersUnavailableReason ?? INITIALIZATION_FAILED,
  },
}

interface AddPrinterFormProps {
  bluetooth: BluetoothState
  /**
   * Carries state as well as actions: the fields are spread into the inputs, each with its value
   * and its change handler.
   */
  printer: NewPrinter
  /**
   * Both scan buttons call this, and both are disabled while whyNoScan holds a text.
   */
  onScan: () => void
  onBack: () => void
}

export function AddPrinterForm({ bluetooth, printer, onScan, onBack }: AddPrinterFormProps) {
  const { fields, selected, whyNoTest, isTesting, handleTestConnection } = printer
  // The status line is seen just until a device is selected, after which the row shows the address
  // of that device.
  const { status, whyNoScan } = BLUETOOTH_TEXTS[bluetooth]
  const isTablet = useIsTablet()
  // The name needs its capital letter, or JSX would take it for a built-in element. Going from Row
  // to Column mounts the address fields anew, but the typed text survives because it lives in
  // useNewPrinter.
  const Fields = isTablet ? Row : Column
  // Built once and placed by screen size: within the page on a tablet, in the footer on a phone.
  // While idle, work is false and the button keeps its own label and icon. While a test runs,
  // disabled is plain true, and otherwise it is the missing requirement or false.
  const testButton = (
    <WorkButton
      icon="flash"
      label="Run test print"
      work={isTesting && 'Testing…'}
      disabled={isTesting || whyNoTest}
      onPress={handleTestConnection}
    />
  )

  // The flash button in the header exists on tablets alone and is disabled just during a test. A
  // tap with something missing is still answered, because handleTestConnection checks whyNoTest
  // itself and shows it as an alert.
  return (
    <Screen
      title="Add Printer"
      onBack={onBack}
      actions={
        isTablet && (
          <IconButton icon="flash" label="Test print" disabled={isTesting} onPress={handleTestConnection} />
        )
      }
    >
      <Page>
        {printersUnavailableReason && <Notice tone="warning" text={printersUnavailableReason} />}
        <Card>
          <Section
            title="Add a thermal printer"
            description="Pair once, then print receipts, order tickets, and labels without extra steps."
          >
            <Row gap="sm">
              <StatusBadge tone="primary" icon="lock-closed" label="Secure pairing" />
              <StatusBadge tone="primary" icon="pulse" label="Live status" />
            </Row>
            <Button
              compact
              icon="scan"
              label={bluetooth === 'starting' ? 'Initializing…' : 'Scan devices'}
              disabled={whyNoScan}
              onPress={onScan}
            />
          </Section>
        </Card>
        <Column gap="sm">
          <Label kind="overline" tone="muted">
            CHOOSE CONNECTION MODE
          </Label>
          <Segments choices={MODES} {...fields.mode} />
        </Column>
        <Section
          title="Printer name"
          description="Give this printer a friendly name so your team can recognize it instantly."
        >
          <TextField
            accessibilityLabel="Printer name"
            placeholder="Kitchen ticket printer"
            hint={PAPER_WIDTH_HINT}
            {...fields.name}
          />
        </Section>
        {fields.mode.value === 'Bluetooth' ? (
          <Section
            rows
            title="Bluetooth pairing"
            description="Scan for printers nearby or reconnect to a paired device."
            action={<Button compact variant="secondary" label="Scan" disabled={whyNoScan} onPress={onScan} />}
          >
            <SettingRow
              leading={
                <Icon
                  name={selected ? 'checkmark-circle' : 'ellipse-outline'}
                  tone={selected ? 'success' : 'muted'}
                />
              }
              title={selected?.name ?? 'No device selected'}
              subtitle={selected ? `Connected to ${selected.address}` : status}
            />
          </Section>
        ) : (
          <Section
            title="Network details"
            description="Enter the printer’s IP address and port (9100 is typical for ESC/POS printers)."
          >
            <Fields>
              <TextField
                fill={isTablet}
                label="IP address"
                placeholder="192.168.1.120"
                keyboardType="numeric"
                {...fields.ipAddress}
              />
              <TextField
                fill={isTablet}
                label="Port"
                placeholder="9100"
                keyboardType="numeric"
                {...fields.port}
              />
            </Fields>
          </Section>
        )}
        {isTablet && testButton}
        <Label kind="caption" tone="muted">
          Tip: Make sure the printer isn’t connected to another device and that Bluetooth or LAN is enabled on
          the printer itself.
        </Label>
      </Page>
      {!isTablet && <Footer>{testButton}</Footer>}
    </Screen>
  )
}
