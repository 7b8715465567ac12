import { Label } from '@/components/ui/Label'
import { usePaymentModalLayout } from '@/hooks/layout/usePaymentModalLayout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'

interface AmountDueProps {
  amount: number
  size?: 'amountFontSize' | 'amountFontSizeLarge'
}

/** Large enough for the customer to read across the counter. */
export function AmountDue({ amount, size = 'amountFontSize' }: AmountDueProps) {
  const formatMoney = useCurrencyFormatter()
  const fontSize = usePaymentModalLayout()[size]
  return (
    <Label
      kind="display"
      figure
      center
      numberOfLines={1}
      adjustsFontSizeToFit
      style={{ fontSize, lineHeight: fontSize * 1.2 }}
    >
      {formatMoney(amount)}
    </Label>
  )
}
