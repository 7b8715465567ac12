import { memo } from 'react'
import { StyleSheet } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePOSCart } from '@/hooks/usePOSCart'
import { grossAmountOf, lineDiscountOf } from '@/services/domain/cart/cart-line'

import { DiscountBadge } from './DiscountBadge'
import { lineTitle, modifierLabel } from './line-texts'
import { SwipeableCartRow, type OpenRowRef } from './SwipeableCartRow'

interface CartRowProps {
  lineId: string
  openRowRef: OpenRowRef
  onEdit: (lineId: string) => void
  onDelete: (lineId: string) => void
}

export const CartRow = memo(function CartRow({ lineId, openRowRef, onEdit, onDelete }: CartRowProps) {
  const { background } = usePalette()
  return (
    <SwipeableCartRow
      lineId={lineId}
      backgroundColor={background}
      openRowRef={openRowRef}
      onPress={() => onEdit(lineId)}
      onDelete={() => onDelete(lineId)}
    >
      <LineContents lineId={lineId} />
    </SwipeableCartRow>
  )
})

/** One line of the sale. The amount is that of all units with their options, before the line's discount. */
function LineContents({ lineId }: { lineId: string }) {
  const { borderColor } = usePalette()
  const formatMoney = useCurrencyFormatter()
  const line = usePOSCart((cart) => cart.items.find(({ id }) => id === lineId))
  if (!line) return null
  return (
    <Row style={[styles.row, { borderColor }]}>
      <Column fill gap="xs">
        <Row gap="xs">
          <Label kind="strong" numberOfLines={2} style={styles.name}>
            {lineTitle(line)}
          </Label>
          <Label kind="strong" tone="primary" figure>{`x${line.quantity}`}</Label>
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
  )
}

const styles = StyleSheet.create({
  row: {
    minHeight: 64,
    paddingVertical: SPACE.md,
    paddingHorizontal: SPACE.lg,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  name: { flexShrink: 1, minWidth: 0 },
})
