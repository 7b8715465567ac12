import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { TicketLine } from '@/types/ticket'

import { formatItemUnitPrice, formatModifierLabel } from './texts'

/** What stands between a line's quantity and its end, on a card and in the detail. */
export function LineTexts({ line }: { line: TicketLine }) {
  const money = useCurrencyFormatter()
  return (
    <Column fill gap={0}>
      <Row gap="xs" wrap>
        <Label kind="strong" style={{ flexShrink: 1 }}>
          {line.item_name}
        </Label>
        {line.is_new && <StatusBadge label="NEW" tone="success" />}
      </Row>
      <Label kind="caption" tone="muted">
        {formatItemUnitPrice(line, money)}
      </Label>
      {line.modifiers.map((modifier, index) => (
        <Label key={index} kind="caption">
          {formatModifierLabel(modifier, money)}
        </Label>
      ))}
      {line.note ? (
        <Label kind="caption" tone="primary">
          {line.note}
        </Label>
      ) : null}
    </Column>
  )
}
