import { Avatar } from '@/components/ui/Avatar'
import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { QueryView } from '@/components/ui/list/QueryView'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { useSavedOrderItems } from '@/hooks/queries/useSavedOrders'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useNow } from '@/hooks/useNow'
import { lineNamesOf } from '@/services/domain/ticket-service/records'
import type { Ticket, TicketLine } from '@/types/ticket'
import { capitalized } from '@/utils/names'

import { formatCompletion, formatOrderTime, receiptTitle } from './order-texts'

interface OrderDetailsModalProps {
  order: Ticket
  onRecall: () => unknown
  onClose: () => void
}

/** A ticket keeps neither its tax nor what it was paid with, so neither is shown. */
export function OrderDetailsModal({ order, onRecall, onClose }: OrderDetailsModalProps) {
  const money = useCurrencyFormatter()
  const items = useSavedOrderItems(order)
  const now = useNow()
  const { status, total_amount, discount_amount } = order
  const isCompleted = status === 'completed'
  const isOpen = status === 'active' || status === 'scheduled'

  return (
    <CenteredModalSheet
      visible
      fitsContent
      size="compact"
      title={receiptTitle(order)}
      footer={isOpen && <Button label="Recall Order" onPress={onRecall} />}
      onClose={onClose}
    >
      <Page>
        <Row gap="sm">
          <StatusBadge label={capitalized(status)} tone="primary" />
          {isCompleted && <StatusBadge label="Paid" tone="success" />}
        </Row>
        <Section rows title="Details">
          <SettingRow title="Time" value={formatOrderTime(order.created_at, new Date(now))} />
        </Section>
        <QueryView query={items}>
          {(lines) => (
            <Section
              rows={lines.length > 0}
              title={`${capitalized(status)} (${lines.length})`}
              description={isCompleted ? formatCompletion(order.updated_at) : undefined}
            >
              {lines.map((line) => (
                <OrderLine key={line.id} line={line} />
              ))}
            </Section>
          )}
        </QueryView>
        <Section rows>
          <SettingRow title="Subtotal" value={money(total_amount + discount_amount)} />
          <SettingRow title="Total" value={money(total_amount)} />
        </Section>
      </Page>
    </CenteredModalSheet>
  )
}

function OrderLine({ line }: { line: TicketLine }) {
  const money = useCurrencyFormatter()
  const name = (line.item_id && lineNamesOf(line).item_name) || 'Custom Amount'
  return (
    <Row padding="lg">
      <Avatar square name={name} initials={name.slice(0, 2)} />
      <Label kind="strong" fill>{`${name} x ${line.quantity}`}</Label>
      <Label figure>{money(line.total_price)}</Label>
    </Row>
  )
}
