/*
 * Lets the user rename a saved printer and read its device details. The typed name stays local
 * until "Save Name" passes it to the caller, and closing the sheet without that drops it.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { TextField } from '@/components/ui/form/TextField'
import { Label } from '@/components/ui/Label'
import { Card } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import type { SavedPrinter } from '@/services/domain/printing'

import { listDeviceInformation, PAPER_WIDTH_HINT } from '../printer-texts'

interface PrinterConfigurationSheetProps {
  printer: SavedPrinter
  /**
   * Gets the text exactly as typed, including surrounding spaces or an empty string, and is called
   * even when the name is unchanged.
   */
  onRename: (name: string) => Promise<void>
  onClose: () => void
}

export function PrinterConfigurationSheet({ printer, onRename, onClose }: PrinterConfigurationSheetProps) {
  // Seeded once from the printer. If the printer's name changes while the sheet is open, the field
  // keeps what was typed, whereas the device lines are built again from the current printer on
  // each render.
  const [name, setName] = useState(printer.name)
  return (
    <CenteredModalSheet visible fitsContent size="compact" title="Printer Configuration" onClose={onClose}>
      <Page>
        <TextField
          label="Display Name"
          placeholder="e.g. Kitchen Printer"
          hint={PAPER_WIDTH_HINT}
          value={name}
          onChangeText={setName}
        />
        <Button label="Save Name" onPress={() => onRename(name)} />
        <Section title="Device Information">
          <Card gap="xs">
            {listDeviceInformation(printer).map((line) => (
              <Label key={line} selectable>
                {line}
              </Label>
            ))}
          </Card>
        </Section>
      </Page>
    </CenteredModalSheet>
  )
}
