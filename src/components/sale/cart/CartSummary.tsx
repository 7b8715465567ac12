import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePOSCart } from '@/hooks/usePOSCart'
import { subtotalOf } from '@/services/domain/cart/cart-totals'

interface CartSummaryProps {
  discountLabel: string
  onDiscount: () => void
}

/** What the lines come to. What is to be paid stands on the charge button. */
export function CartSummary({ discountLabel, onDiscount }: CartSummaryProps) {
  const { primary, borderColor } = usePalette()
  const formatMoney = useCurrencyFormatter()
  const subtotal = usePOSCart((cart) => subtotalOf(cart.items))
  const discountAmount = usePOSCart((cart) => cart.discountAmount)
  const taxTotal = usePOSCart((cart) => cart.taxTotal)
  return (
    <View style={[styles.summary, { borderColor }]}>
      <SummaryRow label="Total" amount={formatMoney(subtotal)} />
      {discountAmount > 0 && <SummaryRow label="Discount" amount={`-${formatMoney(discountAmount)}`} />}
      {taxTotal > 0 && <SummaryRow label="Tax" amount={formatMoney(taxTotal)} />}
      <PressableOpacity
        accessibilityLabel={discountAmount > 0 ? 'Edit discount' : 'Add discount'}
        hitSlop={6}
        onPress={onDiscount}
        style={styles.discount}
      >
        <Ionicons name="pricetag-outline" size={18} color={primary} />
        <ThemedText numberOfLines={1} style={[styles.discountLabel, { color: primary }]}>
          {discountLabel}
        </ThemedText>
      </PressableOpacity>
    </View>
  )
}

function SummaryRow({ label, amount }: { label: string; amount: string }) {
  return (
    <View style={styles.row}>
      <ThemedText style={styles.label}>{label}</ThemedText>
      <ThemedText style={styles.amount}>{amount}</ThemedText>
    </View>
  )
}

const styles = StyleSheet.create({
  summary: { gap: 6, paddingTop: 12, paddingHorizontal: 16, borderTopWidth: StyleSheet.hairlineWidth },
  row: { flexDirection: 'row', justifyContent: 'space-between', gap: 12 },
  label: { fontSize: 15, lineHeight: 20 },
  amount: { fontSize: 15, lineHeight: 20, fontFamily: Fonts.bold, fontVariant: ['tabular-nums'] },
  discount: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 40, alignSelf: 'flex-start' },
  discountLabel: { flexShrink: 1, fontSize: 15, lineHeight: 20, fontFamily: Fonts.bold },
})
