import { useState } from 'react'
import { StyleSheet, View } from 'react-native'

import { PasscodeOverrideModal } from '@/components/team/PasscodeOverrideModal'
import { EmptyState } from '@/components/ui/EmptyState'
import { Label } from '@/components/ui/Label'
import { RotatingLoader } from '@/components/ui/RotatingLoader'
import { usePreloadedDiscounts } from '@/hooks/queries/usePreloadedCatalog'
import { approvesDiscount } from '@/services/domain/cart/discount-approval'
import { isVariable } from '@/services/domain/discount-service/rules'
import type { CartDiscount } from '@/types/cart'
import type { Discount, DiscountType } from '@/types/catalog'

import { DiscountRow } from './DiscountRow'

interface PresetDiscountsProps {
  scope: 'item' | 'cart'
  applied?: CartDiscount | null
  onSelect: (discount: Discount) => void
}

const isFixed = (type: DiscountType) => type === 'percentage' || type === 'amount'

/**
 * A preset that was changed or deleted since it was chosen, or whose value was typed, is listed twice: as the sale
 * has it, and as it is now.
 */
function rowsOf(offered: Discount[], applied?: CartDiscount | null) {
  const isApplied = ({ id, type, amount }: Discount) =>
    id === applied?.id && type === applied.type && Number(amount) === Number(applied.amount) && isFixed(type)
  const rows = offered.map((discount) => ({ discount, isApplied: isApplied(discount) }))
  if (!applied?.id || rows.some((row) => row.isApplied)) return rows
  const current = offered.find(({ id }) => id === applied.id)
  const type = applied.type.replace('variable_', '')
  return [{ discount: { ...current, ...applied, type } as Discount, isApplied: true }, ...rows]
}

/** The location's discounts. A protected one is given only with an owner's or a manager's PIN. */
export function PresetDiscounts({ scope, applied, onSelect }: PresetDiscountsProps) {
  const { data, isLoading, error } = usePreloadedDiscounts()
  const [protectedDiscount, setProtectedDiscount] = useState<Discount | null>(null)
  const active = data.filter(({ is_active }) => is_active)

  if (isLoading) {
    return (
      <View style={styles.loading}>
        <RotatingLoader size={28} />
        <Label tone="muted">Loading discounts...</Label>
      </View>
    )
  }
  if (error && (scope === 'item' || active.length === 0)) {
    return <EmptyState iconName="warning-outline" title="Failed to load discounts" />
  }
  if (active.length === 0) {
    return (
      <EmptyState
        iconName="pricetag-outline"
        title="No discounts available"
        subtitle="Create discounts in the discount section"
      />
    )
  }
  return (
    <View style={styles.rows}>
      {rowsOf(active, applied).map(({ discount, isApplied }) => (
        <DiscountRow
          key={`${discount.id} ${isApplied}`}
          discount={discount}
          isApplied={isApplied}
          isForCartsOnly={scope === 'item' && isVariable(discount.type)}
          onPress={() => (discount.requires_passcode ? setProtectedDiscount(discount) : onSelect(discount))}
        />
      ))}
      <PasscodeOverrideModal
        visible={protectedDiscount !== null}
        title="Manager approval required"
        subtitle="Enter passcode"
        invalidMessage="Enter a valid owner or manager PIN"
        validateCode={approvesDiscount}
        onSuccess={() => {
          setProtectedDiscount(null)
          if (protectedDiscount) onSelect(protectedDiscount)
        }}
        onClose={() => setProtectedDiscount(null)}
      />
    </View>
  )
}

const styles = StyleSheet.create({
  rows: { gap: 10 },
  loading: { alignItems: 'center', gap: 12, paddingVertical: 48 },
})
