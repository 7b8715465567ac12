import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Chips } from '@/components/ui/Chips'
import { Field } from '@/components/ui/form/Field'
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { TextField } from '@/components/ui/form/TextField'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { useTablesWithStatus } from '@/hooks/queries/useTables'
import type { TicketRequest } from '@/services/app/cart-tickets'

const NEW = {
  title: 'New ticket',
  save: 'Save',
  saving: 'Saving...',
  print: 'Auto-print department tickets',
  printDetail: "Automatically print tickets to each department's kitchen printer",
}
const UPDATE: typeof NEW = {
  title: 'Update ticket',
  save: 'Update',
  saving: 'Updating...',
  print: 'Auto-print new items only',
  printDetail: 'Print only newly added items to department kitchen printers',
}

/** Shown until the tables are loaded: "No table" alone would pass for the whole list. */
const COMING = [{ value: '', label: 'Loading tables...', disabled: true }]

interface SaveTicketModalProps {
  onClose: () => void
  /** Closes the sheet when it has succeeded. */
  onSave: (request: TicketRequest) => void
  isLoading: boolean
  isUpdating: boolean
  initialTicketName: string
  initialAutoPrint: boolean
  initialTableId: string | null
}

/** Mounted only while it is open, so that it starts afresh each time. */
export function SaveTicketModal({
  onClose,
  onSave,
  isLoading,
  isUpdating,
  initialTicketName,
  initialAutoPrint,
  initialTableId,
}: SaveTicketModalProps) {
  const texts = isUpdating ? UPDATE : NEW
  const { data: tables = [], isPending } = useTablesWithStatus()
  const [name, setName] = useState(initialTicketName)
  const [autoPrint, setAutoPrint] = useState(initialAutoPrint)
  const [tableId, setTableId] = useState(initialTableId)
  const hasName = name.trim() !== ''

  function save() {
    if (hasName) onSave({ name: name.trim(), autoPrint, tableId })
  }
  function chooseTable(id: string | null) {
    setTableId(id)
    setName(tables.find((table) => table.id === id)?.name ?? initialTicketName)
  }
  const tableChoices = tables.map(({ id, name: tableName, status }) => {
    const isChosen = id === tableId
    // It may have been taken after it was chosen here.
    const isTaken = status === 'occupied' && id !== initialTableId
    const leading = <Icon name="people-outline" size={18} tone={isChosen ? 'onPrimary' : 'plain'} />
    const label = isTaken ? `${tableName} · busy` : tableName
    return { value: id, label, leading, disabled: isTaken && !isChosen }
  })

  return (
    <CenteredModalSheet
      visible
      size="compact"
      fitsContent
      title={texts.title}
      onClose={() => isLoading || onClose()}
      headerRightComponent={
        <Button
          compact
          label={isLoading ? texts.saving : texts.save}
          disabled={isLoading || (!hasName && 'Please enter a ticket name')}
          onPress={save}
        />
      }
    >
      <Page>
        <Label tone="muted">Please enter a ticket name or select a table below.</Label>
        <TextField
          autoFocus
          placeholder="Ticket name"
          maxLength={100}
          returnKeyType="done"
          editable={!isLoading}
          value={name}
          onChangeText={setName}
          onSubmitEditing={save}
        />
        {/* The tables may load late: what is below them must not move under a finger. */}
        {(isPending || tables.length > 0) && (
          <Field label="Table">
            <Chips<string | null>
              choices={[{ value: null, label: 'No table' }, ...(isPending ? COMING : tableChoices)]}
              value={tableId}
              onChange={chooseTable}
            />
          </Field>
        )}
        <Section rows>
          <SwitchRow
            title={texts.print}
            subtitle={texts.printDetail}
            disabled={isLoading}
            value={autoPrint}
            onChange={setAutoPrint}
          />
        </Section>
      </Page>
    </CenteredModalSheet>
  )
}
