import { memo } from 'react'
import { StyleSheet, View } from 'react-native'

import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Divider, Row } from '@/components/ui/layout'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { SPACE, TOUCH_SIZE } from '@/constants/layout'
import { useAmountDue } from '@/hooks/queries/useAmountDue'
import { useUpdateTicketItemStatus } from '@/hooks/queries/useTicketWrites'
import { usePalette } from '@/hooks/theme/usePalette'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useNow } from '@/hooks/useNow'
import { formatTimeAgo } from '@/services/domain/ticket-service/ticket-age'
import { showAlert } from '@/services/platform/device/alert'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'
import type { TicketLine, TicketWithItems } from '@/types/ticket'

import { showDetail } from '../detail/selection'
import { LineTexts } from './LineTexts'
import { Paper, PaperHead } from './Paper'
import { listLinesOf } from './rules'
import {
  formatDisplayTicketId,
  hiddenLinesText,
  NO_MATCHING_LINES,
  ticketSubtitle,
  ticketTitle,
} from './texts'

const MARK_SIZE = 22

/** A line is ticked off by a tap; the rest of the card opens the ticket. */
export const TicketCard = memo(function TicketCard({ ticket }: { ticket: TicketWithItems }) {
  const money = useCurrencyFormatter()
  const total = useAmountDue([ticket])
  const { mutateAsync: setLineStatus } = useUpdateTicketItemStatus()
  const departmentIds = useTicketDisplaySettingsStore((settings) => settings.departmentFilterIds)
  const lines = listLinesOf(ticket.items, departmentIds)
  const hiddenCount = ticket.items.length - lines.length
  const isCompleted = ticket.status === 'completed'
  const isUnsent = ticket.sync_status === 'pending'
  const title = ticketTitle(ticket)
  const code = formatDisplayTicketId(ticket)
  const age = formatTimeAgo(ticket.created_at, useNow())
  const open = () => showDetail(ticket)

  function handleItemStatusChange({ id, status }: TicketLine) {
    setLineStatus({ itemId: id, status: status === 'completed' ? 'pending' : 'completed' }).catch((error) => {
      console.error('Error updating item status:', error)
      showAlert('Error', 'Failed to update item status. Please try again.')
    })
  }

  return (
    <Paper isUnsent={isUnsent}>
      <PressableOpacity accessibilityLabel={`${title}, ${code}`} onPress={open}>
        <PaperHead
          title={title}
          subtitle={ticketSubtitle(ticket)}
          age={age}
          tone={isCompleted ? 'success' : undefined}
        >
          {ticket.created_by_name ? (
            <Label kind="caption" numberOfLines={1}>
              {ticket.created_by_name}
            </Label>
          ) : null}
          <Label kind="overline" tone="muted">
            {ticket.ticket_source === 'online' ? 'ONLINE' : 'POS'}
          </Label>
          {isUnsent && <StatusBadge label="OFFLINE" tone="warning" icon="cloud-offline-outline" />}
          <Label kind="strong" figure>
            {code}
          </Label>
        </PaperHead>
      </PressableOpacity>
      {lines.map((line) => (
        <CardLine
          key={line.id}
          line={line}
          disabled={isCompleted}
          onPress={() => handleItemStatusChange(line)}
        />
      ))}
      <PressableOpacity onPress={open} style={styles.foot}>
        {lines.length === 0 && departmentIds.length > 0 && <Label tone="muted">{NO_MATCHING_LINES}</Label>}
        {hiddenCount > 0 && (
          <Label kind="caption" tone="muted" style={styles.hidden}>
            {hiddenLinesText(hiddenCount)}
          </Label>
        )}
        <Divider />
        <Row between padding="md">
          <Label kind="overline" tone="muted">
            TOTAL
          </Label>
          <Label kind="heading" figure>
            {money(total)}
          </Label>
        </Row>
      </PressableOpacity>
    </Paper>
  )
})

function CardLine({ line, ...press }: { line: TicketLine; disabled: boolean; onPress: () => void }) {
  const { success } = usePalette()
  const isServed = line.status === 'completed'
  return (
    <PressableOpacity
      {...press}
      accessibilityRole="checkbox"
      accessibilityLabel={`${line.quantity} ${line.item_name}`}
      aria-checked={isServed}
      style={[styles.line, isServed && { opacity: 0.65, backgroundColor: `${success}14` }]}
    >
      <Label kind="strong" figure>
        {line.quantity}
      </Label>
      <LineTexts line={line} />
      <View style={styles.mark}>
        {isServed && <Icon name="checkmark-circle" size={MARK_SIZE} tone="success" />}
      </View>
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  line: {
    minHeight: TOUCH_SIZE,
    flexDirection: 'row',
    gap: SPACE.md,
    paddingHorizontal: SPACE.md,
    paddingVertical: SPACE.sm,
  },
  mark: { width: MARK_SIZE },
  hidden: { paddingHorizontal: SPACE.md, paddingBottom: SPACE.sm },
  foot: { flexGrow: 1, justifyContent: 'flex-end' },
})
