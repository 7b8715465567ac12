import { StyleSheet } from 'react-native'

import { AmountRow } from '@/components/ui/AmountRow'
import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'
import { SPACE } from '@/constants/layout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePOSCart } from '@/hooks/usePOSCart'
import { subtotalOf } from '@/services/domain/cart/cart-totals'

import { useCartDue } from './useCartDue'

/** What the lines come to. What is to be paid stands on the charge button. */
export function CartSummary({ onDiscount }: { onDiscount: () => void }) {
  const { borderColor } = usePalette()
  const formatMoney = useCurrencyFormatter()
  const subtotal = usePOSCart((cart) => subtotalOf(cart.items))
  const discountName = usePOSCart((cart) => cart.discount?.name)
  const discountAmount = usePOSCart((cart) => cart.discountAmount)
  const taxTotal = usePOSCart((cart) => cart.taxTotal)
  const { paid, takenOff } = useCartDue()
  const hasDiscount = discountAmount > 0
  return (
    <Column gap="xs" style={[styles.summary, { borderColor }]}>
      <AmountRow label="Total" amount={formatMoney(subtotal)} />
      {hasDiscount && <AmountRow label="Discount" amount={`-${formatMoney(discountAmount)}`} />}
      {taxTotal > 0 && <AmountRow label="Tax" amount={formatMoney(taxTotal)} />}
      {takenOff > 0 && <AmountRow label="Changed after a part was paid" amount={formatMoney(takenOff)} />}
      {paid > 0 && <AmountRow label="Paid" amount={`-${formatMoney(paid)}`} />}
      <Button
        compact
        variant="text"
        icon="pricetag-outline"
        label={discountName ?? (hasDiscount ? 'Manual discount' : 'Add discount')}
        accessibilityLabel={hasDiscount ? 'Edit discount' : 'Add discount'}
        onPress={onDiscount}
        style={styles.discount}
      />
    </Column>
  )
}

const styles = StyleSheet.create({
  summary: { paddingTop: SPACE.md, paddingHorizontal: SPACE.lg, borderTopWidth: StyleSheet.hairlineWidth },
  discount: { alignSelf: 'flex-start', maxWidth: '100%', paddingHorizontal: 0 },
})
