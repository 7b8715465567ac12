/*
 * Shows one discount as a pressable settings row; a press hands the caller the discount's id
 * rather than the record.
 */
import { SettingRow } from '@/components/ui/screen/SettingRow'
import type { Discount } from '@/types/catalog'

export function DiscountListItem({
  discount,
  onPress,
}: {
  discount: Discount
  onPress: (id: string) => void
}) {
  return (
    <SettingRow
      icon="pricetag-outline"
      title={discount.name}
      value={discount.displayValue}
      onPress={() => onPress(discount.id)}
    />
  )
}
