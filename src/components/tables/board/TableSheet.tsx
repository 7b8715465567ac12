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
import { useAmountDue } from '@/hooks/queries/useAmountDue'
import { useUpdateTableStatus } from '@/hooks/queries/useTables'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { ManualTableStatus, TableWithStatus } from '@/types/table'
import type { TicketWithItems } from '@/types/ticket'

import { lookOf, seatsWord } from '../table-rules'
import { StatusDot } from './StatusDot'

interface TableSheetProps {
  table: TableWithStatus
  onClose: () => void
}

export function TableSheet({ table, onClose }: TableSheetProps) {
  const { status, label } = lookOf(table.status)
  const Content = status === 'occupied' ? OpenOrders : StatusChoice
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

function OpenTicket({ ticket, onView }: { ticket: TicketWithItems; onView: () => void }) {
  const formatCurrency = useCurrencyFormatter()
  return (
    <SettingRow
      icon="receipt-outline"
      title={ticket.ticket_name || 'Open order'}
      subtitle={formatCurrency(useAmountDue([ticket]))}
      actions={<Button compact label="View" onPress={onView} />}
    />
  )
}

function OpenOrders({ table: { openTickets }, onClose }: TableSheetProps) {
  function viewTickets() {
    onClose()
    router.dismissTo('/(auth)/(tabs)/tickets')
  }

  return (
    <>
      <Section rows>
        {openTickets.map((ticket) => (
          <OpenTicket key={ticket.id} ticket={ticket} onView={viewTickets} />
        ))}
      </Section>
      <Column gap="xs">
        <Label kind="strong">
          {openTickets.length > 1
            ? `This table has ${openTickets.length} open orders`
            : 'This table has an open order'}
        </Label>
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
