import { router } from 'expo-router'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { MANUAL_STATUS_OPTIONS } from '@/constants/tables'
import { useUpdateTableStatus } from '@/hooks/queries/useTables'
import type { ManualTableStatus, TableWithStatus } from '@/types/table'

import { lookOf, seatsWord } from '../table-rules'
import { StatusDot } from './StatusDot'
import { useOpenSum } from './useOpenSum'

interface TableSheetProps {
  table: TableWithStatus
  onClose: () => void
}

export function TableSheet({ table, onClose }: TableSheetProps) {
  const { status, label } = lookOf(table.status)
  const Content = status === 'occupied' ? OpenOrder : StatusChoice
  return (
    <CenteredModalSheet
      visible
      fitsContent
      size="compact"
      title={table.name || 'Table'}
      subtitle={`${table.seats} ${seatsWord(table.seats)} · ${label}`}
      onClose={onClose}
    >
      <Page>
        <Content table={table} onClose={onClose} />
      </Page>
    </CenteredModalSheet>
  )
}

function OpenOrder({ table, onClose }: TableSheetProps) {
  const sum = useOpenSum(table)

  function viewTickets() {
    onClose()
    router.dismissTo('/(auth)/(tabs)/tickets')
  }

  return (
    <>
      <Section rows>
        <SettingRow
          icon="receipt-outline"
          title={table.openTicketName || 'Open order'}
          subtitle={sum}
          actions={<Button compact label="View" onPress={viewTickets} />}
        />
      </Section>
      <Column gap="xs">
        <Label kind="strong">This table has an open order</Label>
        <Label tone="muted">Close or move the order from the Tickets screen to free this table.</Label>
      </Column>
    </>
  )
}

function StatusChoice({ table, onClose }: TableSheetProps) {
  const { mutate, isPending, variables } = useUpdateTableStatus()
  const may = usePermissionGuard('pos')
  const choose = (status: ManualTableStatus) =>
    may('update') && mutate({ id: table.id, status }, { onSettled: onClose })

  return (
    <Section title="Set status">
      {MANUAL_STATUS_OPTIONS.map((status) => {
        const { label, color, tint, tone } = lookOf(status)
        const isCurrent = status === lookOf(table.status).status
        return (
          <Button
            key={status}
            variant="secondary"
            label={label}
            icon={isCurrent ? <Icon name="checkmark-circle" tone={tone} /> : <StatusDot color={color} />}
            aria-selected={isCurrent}
            {...(isCurrent && { bgColor: tint, borderColor: color, borderWidth: 2 })}
            disabled={isPending}
            loading={isPending && variables.status === status}
            onPress={() => choose(status)}
          />
        )
      })}
    </Section>
  )
}
