import { PickerSection } from '@/components/ui/form/PickerSection'
import { TextField } from '@/components/ui/form/TextField'
import { Label } from '@/components/ui/Label'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'

interface ManualDiscountProps {
  text: string
  onChangeText: (text: string) => void
  onSubmit: () => void
  /** The name of the variable discount whose value is typed. */
  name?: string
  isPercent: boolean
  /** The most that may be typed, as it is shown. */
  limit: string
  /** The amount now applied; 0 when there is none. */
  current: number
}

export function ManualDiscount({
  text,
  onChangeText,
  onSubmit,
  name,
  isPercent,
  limit,
  current,
}: ManualDiscountProps) {
  const formatMoney = useCurrencyFormatter()
  return (
    <>
      {name ? <Label kind="heading">{name}</Label> : null}
      <PickerSection title="DISCOUNT AMOUNT" hint={`MAX ${limit}`}>
        <TextField
          accessibilityLabel="Discount amount"
          placeholder="0.00"
          keyboardType="decimal-pad"
          style={{ textAlign: 'center' }}
          selectTextOnFocus
          suffix={isPercent && '%'}
          value={text}
          onChangeText={onChangeText}
          onSubmitEditing={onSubmit}
        />
        {current > 0 && <Label kind="strong" center>{`CURRENT: ${formatMoney(current)}`}</Label>}
      </PickerSection>
    </>
  )
}
