/*
 * Lets the user pick a saved printer, go on to connect a new one, or take the printer away. It
 * stores nothing: each choice is reported through a callback, and the caller decides what follows,
 * including when the sheet closes.
 */
import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { EmptyState } from '@/components/ui/EmptyState'
import { Waiting } from '@/components/ui/list/QueryView'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'

import { addressOf } from '../printer-texts'
import { useSavedPrinters } from './useSavedPrinters'

interface AssignPrinterProps {
  /** With null for no printer. The caller stores the choice. */
  onAssigned: (printerId: string | null) => void
  /**
   * Offered even when no printer is saved, so an empty list is not a dead end.
   */
  onConnectNew: () => void
  onClose: () => void
}

export function AssignPrinterToProfileModal({ onAssigned, onConnectNew, onClose }: AssignPrinterProps) {
  // No value yet means that the list is still loading. An empty array is truthy, so it gets past
  // the waiting sign and shows the empty state.
  const printers = useSavedPrinters()
  // The button that reports null appears once at least one printer is saved, and otherwise the
  // empty state takes its place. Tapping a row reports the id alone, not the whole record.
  return (
    <CenteredModalSheet visible fitsContent size="compact" title="Select Printer" onClose={onClose}>
      {printers ? (
        <Page>
          <Section rows>
            <SettingRow icon="add-circle" tone="primary" title="Connect New Printer" onPress={onConnectNew} />
            {printers.map((printer) => (
              <SettingRow
                key={printer.id}
                icon={printer.connectionType === 'Bluetooth' ? 'bluetooth' : 'wifi'}
                title={printer.name}
                subtitle={`${printer.connectionType.toUpperCase()} • ${addressOf(printer)}`}
                onPress={() => onAssigned(printer.id)}
              />
            ))}
          </Section>
          {printers.length > 0 ? (
            <Button variant="danger" label="Disconnect Printer" onPress={() => onAssigned(null)} />
          ) : (
            <EmptyState iconName="print-outline" title="No printers saved yet" />
          )}
        </Page>
      ) : (
        <Waiting />
      )}
    </CenteredModalSheet>
  )
}
