import { memo } from 'react'
import { StyleSheet, View } from 'react-native'

import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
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
  const { background, borderColor, primary, text } = usePalette()
  return (
    <SwipeableCartRow
      itemId={line.id}
      backgroundColor={background}
      openRowRef={openRowRef}
      onPress={() => onEdit(line)}
      onDelete={() => onDelete(line.id)}
    >
      <View style={[styles.row, { borderColor }]}>
        <View style={styles.texts}>
          <ThemedText numberOfLines={2} style={styles.name}>
            {lineTitle(line)}
            <ThemedText style={[styles.name, { color: primary }]}>{` x${line.quantity}`}</ThemedText>
          </ThemedText>
          {line.modifiers?.map((modifier) => (
            <ThemedText key={modifier.option_id} style={[styles.detail, { color: `${text}99` }]}>
              {modifierLabel(modifier)}
              {modifier.price ? ` (${formatMoney(modifier.price)})` : ''}
            </ThemedText>
          ))}
          {lineDiscountOf(line) > 0 && <DiscountBadge line={line} />}
        </View>
        <ThemedText style={styles.amount}>{formatMoney(grossAmountOf(line))}</ThemedText>
      </View>
    </SwipeableCartRow>
  )
})

const styles = StyleSheet.create({
  row: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 12,
    paddingHorizontal: 16,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  texts: { flex: 1, gap: 3 },
  name: { fontSize: 16, lineHeight: 21, fontFamily: Fonts.bold },
  detail: { fontSize: 13, lineHeight: 18 },
  amount: { fontSize: 16, lineHeight: 21, fontFamily: Fonts.bold, fontVariant: ['tabular-nums'] },
})
