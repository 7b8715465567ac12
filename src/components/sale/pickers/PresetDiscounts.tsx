import { useState } from 'react'
import { StyleSheet, View } from 'react-native'

import { PasscodeOverrideModal } from '@/components/team/PasscodeOverrideModal'
import { EmptyState } from '@/components/ui/EmptyState'
import { Label } from '@/components/ui/Label'
import { RotatingLoader } from '@/components/ui/RotatingLoader'
import { usePreloadedDiscounts } from '@/hooks/queries/usePreloadedCatalog'
import { approvesDiscount } from '@/services/domain/cart/discount-approval'
import { isVariable } from '@/services/domain/discount-service/rules'
import type { Discount } from '@/types/catalog'

import { DiscountRow } from './DiscountRow'

interface PresetDiscountsProps {
  scope: 'item' | 'cart'
  appliedDiscountId?: string | null
  onSelect: (discount: Discount) => void
}

/** The location's discounts. A protected one is given only with an owner's or a manager's PIN. */
export function PresetDiscounts({ scope, appliedDiscountId, onSelect }: PresetDiscountsProps) {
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
      {active.map((discount) => (
        <DiscountRow
          key={discount.id}
          discount={discount}
          isApplied={discount.id === appliedDiscountId}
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
