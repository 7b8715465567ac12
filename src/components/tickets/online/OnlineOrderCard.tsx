/*
 * Draws an online order as a paper card whose whole surface opens the order. The texts come from
 * shared helpers, so the card and the order sheet name customer, code and status alike. Times are
 * worked out from one current time per render.
 */
import { StyleSheet } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Column, Divider, Row } from '@/components/ui/layout'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { useNow } from '@/hooks/useNow'
import { whenPlaced } from '@/services/domain/online-order-service'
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
  // Age and placed time are both measured against this same moment, so they can't disagree within
  // one render.
  const now = useNow()
  const age = formatTimeAgo(order.created_at, now)
  // May be null, in which case the card has no subtitle and the spoken label skips it.
  const placed = whenPlaced(order, now)
  const { label, tone } = getOnlineStatusLook(order.status)
  const customer = customerOf(order)
  const code = orderCodeOf(order)
  // One label speaks for the whole card, joined from customer, code, status and placed time. Line
  // items are keyed by position, as two lines may well be the same dish.
  return (
    <Paper>
      <PressableOpacity
        accessibilityLabel={[customer, code, label, placed].filter(Boolean).join(', ')}
        onPress={() => onOpen(order)}
        style={styles.grow}
      >
        <PaperHead title={customer} subtitle={placed ?? undefined} age={age} tone={tone}>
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

/**
 * Lets the pressable and its item list take up spare height, which keeps the code at the foot of a
 * stretched card.
 */
const styles = StyleSheet.create({ grow: { flexGrow: 1 } })
