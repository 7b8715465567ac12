import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet, Text, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Fonts } from '@/constants/Fonts'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePalette } from '@/hooks/theme/usePalette'
import { formatDisplayValue } from '@/services/domain/discount-service/rules'
import type { Discount } from '@/types/catalog'

interface DiscountRowProps {
  discount: Discount
  isApplied: boolean
  /** It is listed so that nobody searches for it. */
  isForCartsOnly: boolean
  onPress: () => void
}

export function DiscountRow({ discount, isApplied, isForCartsOnly, onPress }: DiscountRowProps) {
  const { primary, onPrimary, text, borderColor } = usePalette()
  const formatMoney = useCurrencyFormatter()
  const { name, type, amount } = discount

  const worth = type === 'amount' ? formatMoney(amount ?? 0) : formatDisplayValue(discount)
  const value = isForCartsOnly ? '—' : worth
  const detail = isForCartsOnly ? 'Cart-level only' : `${value} off`
  const color = isApplied ? onPrimary : text

  return (
    <PressableOpacity
      accessibilityLabel={`${name} ${detail}`}
      aria-selected={isApplied}
      disabled={isForCartsOnly}
      onPress={onPress}
      style={[
        styles.row,
        isApplied ? { borderColor: primary, backgroundColor: primary } : { borderColor },
        isForCartsOnly && styles.muted,
      ]}
    >
      <Ionicons name={isForCartsOnly ? 'ban-outline' : 'pricetag-outline'} size={22} color={color} />
      <View style={styles.texts}>
        <Text numberOfLines={2} style={[styles.name, { color }]}>
          {name}
        </Text>
        <Text style={[styles.detail, { color }, isForCartsOnly && styles.italic]}>{detail}</Text>
      </View>
      <Text style={[styles.value, { color }]}>{value}</Text>
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  row: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderWidth: 1.5,
    borderRadius: 12,
    borderCurve: 'continuous',
  },
  muted: { opacity: 0.6 },
  texts: { flex: 1, gap: 2 },
  name: { fontSize: 16, fontFamily: Fonts.semiBold },
  detail: { fontSize: 14, fontFamily: Fonts.regular, opacity: 0.8 },
  italic: { fontStyle: 'italic' },
  value: { fontSize: 16, fontFamily: Fonts.bold, fontVariant: ['tabular-nums'] },
})
