import { StyleSheet } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Column, Divider, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { useAmountDue } from '@/hooks/queries/useAmountDue'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useNow } from '@/hooks/useNow'
import { formatTimeAgo } from '@/services/domain/ticket-service/ticket-age'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'
import type { TicketWithItems } from '@/types/ticket'

import { LineTexts } from '../board/LineTexts'
import { listLinesOf } from '../board/rules'
import {
  formatDisplayTicketId,
  hiddenLinesText,
  NO_MATCHING_LINES,
  ticketSubtitle,
  ticketTitle,
} from '../board/texts'

/** The total is the whole ticket's, also where this device shows only some departments. */
export function TicketFacts({ ticket }: { ticket: TicketWithItems }) {
  const money = useCurrencyFormatter()
  const total = useAmountDue([ticket])
  const departmentIds = useTicketDisplaySettingsStore((settings) => settings.departmentFilterIds)
  const lines = listLinesOf(ticket.items, departmentIds)
  const hiddenCount = ticket.items.length - lines.length
  const subtitle = ticketSubtitle(ticket)
  const age = formatTimeAgo(ticket.created_at, useNow())
  return (
    <>
      <Column gap="xs">
        <Label kind="title">{ticketTitle(ticket)}</Label>
        {subtitle && <Label kind="strong">{subtitle}</Label>}
        <Row wrap>
          <Label tone="muted">{`Ticket ID: ${formatDisplayTicketId(ticket)}`}</Label>
          {ticket.sync_status === 'pending' && (
            <StatusBadge label="OFFLINE SYNC" tone="warning" icon="cloud-offline-outline" />
          )}
        </Row>
        <Label tone="muted">{`Created ${age}`}</Label>
        {ticket.created_by_name ? <Label tone="muted">{`Server: ${ticket.created_by_name}`}</Label> : null}
        <Label tone="muted">{`Source: ${ticket.ticket_source === 'online' ? 'Online Order' : 'POS Station'}`}</Label>
      </Column>
      <Section title={`Order Items (${lines.length})`}>
        {lines.length === 0 && hiddenCount > 0 && <Label tone="muted">{NO_MATCHING_LINES}</Label>}
        {lines.map((line) => (
          <Row key={line.id} style={styles.line}>
            <Label kind="strong" figure>{`${line.quantity}x`}</Label>
            <LineTexts line={line} />
            <Label figure>{money(line.total_price)}</Label>
          </Row>
        ))}
        {hiddenCount > 0 && <Label tone="muted">{hiddenLinesText(hiddenCount)}</Label>}
      </Section>
      <Divider />
      <Row>
        <Label kind="heading" fill>
          Total Amount
        </Label>
        <Label kind="title" figure>
          {money(total)}
        </Label>
      </Row>
    </>
  )
}

const styles = StyleSheet.create({ line: { alignItems: 'flex-start' } })
