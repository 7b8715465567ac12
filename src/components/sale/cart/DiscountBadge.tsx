import { StyleSheet, View } from 'react-native'

import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { lineDiscountOf } from '@/services/domain/cart/cart-line'
import type { CartLine } from '@/types/cart'

/** What the line's own discount takes off. */
export function DiscountBadge({ line }: { line: CartLine }) {
  const formatMoney = useCurrencyFormatter()
  const { success } = usePalette()
  return (
    <View style={[styles.badge, { backgroundColor: `${success}1f` }]}>
      <ThemedText style={[styles.text, { color: success }]}>
        {`${line.itemDiscount?.name ?? 'Manual discount'}: -${formatMoney(lineDiscountOf(line))}`}
      </ThemedText>
    </View>
  )
}

const styles = StyleSheet.create({
  badge: {
    alignSelf: 'flex-start',
    paddingVertical: 3,
    paddingHorizontal: 8,
    borderRadius: 6,
  },
  text: { fontSize: 13, lineHeight: 18, fontFamily: Fonts.bold },
})
