/*
 * Lists the saved printers with search, testing, deletion and a configuration sheet. The data and
 * the actions on it come from `list`, and the search text belongs to the parent; this component
 * only remembers which printer is being configured. Each row turns its buttons into calls on
 * `list` for its own printer.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Waiting } from '@/components/ui/list/QueryView'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { usePress } from '@/components/ui/usePress'
import { SPACE } from '@/constants/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import type { SavedPrinter } from '@/services/domain/printing'

import { addressOf } from '../printer-texts'
import { PrinterConfigurationSheet } from './PrinterConfigurationSheet'
import { namedLike, type Search, Toolbar } from './Toolbar'
import type { PrinterList } from './usePrinterList'

export function PrintersTab({
  list,
  search,
  onSearch,
  onAdd,
}: Search & { list: PrinterList; onAdd: () => void }) {
  // Keeps the id and not the printer object, so the open sheet always receives the current entry
  // from the list, for example after a rename.
  const [configuredId, setConfiguredId] = useState<string | null>(null)
  // If the printer is deleted or the list is still null, this is undefined and the sheet is not
  // rendered, even though the id is still set.
  const configured = list.printers?.find(({ id }) => id === configuredId)
  const shown = namedLike(list.printers ?? [], search)

  // What stands below the rows is chosen in order: a running check shows the waiting text, even
  // under rows already present; otherwise visible rows need nothing more. With no rows, a search
  // text leads to "No matching printers", and only an empty search offers to add the first
  // printer. Testing `search` earlier would hide the difference between no match and no printers.
  return (
    <>
      <Toolbar
        search={search}
        onSearch={onSearch}
        placeholder="Search printers"
        addLabel="Add Printer"
        onAdd={onAdd}
      />
      {shown.length > 0 && (
        <Section rows>
          {shown.map((printer) => (
            <PrinterRow
              key={printer.id}
              printer={printer}
              onConfigure={() => setConfiguredId(printer.id)}
              onTest={() => list.handleTestPrinter(printer)}
              onDelete={() => list.handleDeletePrinter(printer)}
            />
          ))}
        </Section>
      )}
      {list.isChecking ? (
        <Waiting text="Checking printers..." />
      ) : shown.length > 0 ? null : search ? (
        <EmptyState
          iconName="search-outline"
          title="No matching printers"
          subtitle="Try adjusting your search terms"
        />
      ) : (
        <EmptyState
          iconName="print-outline"
          title="No thermal printers connected"
          subtitle="Connect your Romeson ZJ80UB or other thermal printer to get started"
          actionLabel="Add Your First Printer"
          onAction={onAdd}
        />
      )}
      {configured && (
        <PrinterConfigurationSheet
          printer={configured}
          onRename={(name) => list.handleRenamePrinter(configured.id, name)}
          onClose={() => setConfiguredId(null)}
        />
      )}
    </>
  )
}

interface PrinterRowProps {
  printer: SavedPrinter
  onConfigure: () => void
  /**
   * The promise is passed on to usePress, whose busy flag switches the button to "Testing..." and
   * disables it against a second press.
   */
  onTest: () => Promise<void>
  onDelete: () => Promise<void>
}

/**
 * Each row has its own busy state, so testing one printer leaves the test buttons of the others
 * usable.
 */
function PrinterRow({ printer, onConfigure, onTest, onDelete }: PrinterRowProps) {
  const { name, connectionType, isConnected, lastConnected } = printer
  const isTablet = useIsTablet()
  const { press: test, isBusy: isTesting } = usePress(onTest)
  // Built once and placed in one of two spots: inside the row on a tablet, or on a line of its own
  // below it on a phone, where the test button also stretches to fill the width.
  const buttons = (
    <>
      <IconButton icon="information-circle-outline" label={`Configure ${name}`} onPress={onConfigure} />
      <Button
        compact
        fill={!isTablet}
        variant="secondary"
        icon={isTesting ? 'hourglass-outline' : 'flash-outline'}
        label={isTesting ? 'Testing...' : 'Test'}
        disabled={isTesting}
        onPress={test}
      />
      <IconButton icon="trash-outline" tone="danger" label={`Delete ${name}`} onPress={onDelete} />
    </>
  )
  // The last connection is optional, and its note is left out when there is no date. The whole row
  // opens the configuration as well, in addition to the information button.
  return (
    <Column gap={0}>
      <SettingRow
        title={name}
        subtitle={`${connectionType} • ${addressOf(printer)}`}
        note={
          lastConnected && (
            <Label
              kind="caption"
              tone="muted"
            >{`Last connected: ${lastConnected.toLocaleDateString()}`}</Label>
          )
        }
        trailing={
          <StatusBadge
            label={isConnected ? 'Connected' : 'Not connected'}
            tone={isConnected ? 'success' : 'danger'}
          />
        }
        actions={isTablet && buttons}
        onPress={onConfigure}
      />
      {!isTablet && (
        <Row gap="sm" padding="lg" style={{ paddingTop: SPACE.xs }}>
          {buttons}
        </Row>
      )}
    </Column>
  )
}
