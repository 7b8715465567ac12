import { StyleSheet } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Column, Divider, Row } from '@/components/ui/layout'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { useNow } from '@/hooks/useNow'
import { formatTimeAgo } from '@/services/domain/ticket-service/ticket-age'
import type { OnlineOrder } from '@/types/online-order'

import { Paper, PaperHead } from '../board/Paper'
import { customerOf, getOnlineStatusLook, orderCodeOf, orderLineName } from './order-texts'

export function OnlineOrderCard({
  order,
  onOpen,
}: {
  order: OnlineOrder
  onOpen: (order: OnlineOrder) => void
}) {
  const age = formatTimeAgo(order.created_at, useNow())
  const { label, tone } = getOnlineStatusLook(order.status)
  const [customer, code] = [customerOf(order), orderCodeOf(order)]
  return (
    <Paper>
      <PressableOpacity
        accessibilityLabel={`${customer}, ${code}, ${label}`}
        onPress={() => onOpen(order)}
        style={styles.grow}
      >
        <PaperHead title={customer} age={age} tone={tone}>
          <Label kind="overline" tone={tone}>
            {label}
          </Label>
          <Label kind="strong" figure>
            {code}
          </Label>
        </PaperHead>
        <Column padding="md" gap="sm" style={styles.grow}>
          {order.line_items.length === 0 && <Label tone="muted">No line items found.</Label>}
          {order.line_items.map((line, index) => (
            <Row key={index}>
              <Label kind="strong" figure>
                {line.quantity}
              </Label>
              <Label fill>{orderLineName(line)}</Label>
            </Row>
          ))}
        </Column>
        <Divider />
        <Column padding="md">
          <Label kind="overline" tone="muted" center>{`* ${code} *`}</Label>
        </Column>
      </PressableOpacity>
    </Paper>
  )
}

const styles = StyleSheet.create({ grow: { flexGrow: 1 } })
