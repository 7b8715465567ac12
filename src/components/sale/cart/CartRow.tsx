import { memo } from 'react'
import { StyleSheet } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { grossAmountOf, lineDiscountOf } from '@/services/domain/cart/cart-line'
import type { CartLine } from '@/types/cart'

import { DiscountBadge } from './DiscountBadge'
import { lineTitle, modifierLabel } from './line-texts'
import { SwipeableCartRow, type OpenRowRef } from './SwipeableCartRow'

interface CartRowProps {
  line: CartLine
  formatMoney: (amount: number) => string
  openRowRef: OpenRowRef
  onEdit: (line: CartLine) => void
  onDelete: (lineId: string) => void
}

/** One line of the sale. The amount is that of all units with their options, before the line's discount. */
export const CartRow = memo(function CartRow({
  line,
  formatMoney,
  openRowRef,
  onEdit,
  onDelete,
}: CartRowProps) {
  const { background, borderColor } = usePalette()
  return (
    <SwipeableCartRow
      itemId={line.id}
      backgroundColor={background}
      openRowRef={openRowRef}
      onPress={() => onEdit(line)}
      onDelete={() => onDelete(line.id)}
    >
      <Row style={[styles.row, { borderColor }]}>
        <Column fill gap="xs">
          <Row gap={0}>
            <Label kind="strong" numberOfLines={2} style={styles.name}>
              {lineTitle(line)}
            </Label>
            <Label kind="strong" tone="primary" figure>{` x${line.quantity}`}</Label>
          </Row>
          {line.modifiers?.map((modifier) => (
            <Label key={modifier.option_id} kind="caption" tone="muted">
              {modifierLabel(modifier)}
              {modifier.price ? ` (${formatMoney(modifier.price)})` : ''}
            </Label>
          ))}
          {lineDiscountOf(line) > 0 && <DiscountBadge line={line} />}
        </Column>
        <Label kind="strong" figure>
          {formatMoney(grossAmountOf(line))}
        </Label>
      </Row>
    </SwipeableCartRow>
  )
})

const styles = StyleSheet.create({
  row: {
    minHeight: 64,
    paddingVertical: SPACE.md,
    paddingHorizontal: SPACE.lg,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  name: { flexShrink: 1 },
})
