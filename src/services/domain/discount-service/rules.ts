import { useAppStore } from '@/store/useAppStore'
import type { Discount, DiscountType } from '@/types/catalog'
import { DEFAULT_CURRENCY_SYMBOL } from '@/utils/money'
import { numberFormat } from '@/utils/number-format'

type Terms = Pick<Discount, 'type' | 'amount'>

const shopSymbol = () => useAppStore.getState().currencySymbol || DEFAULT_CURRENCY_SYMBOL

/** What a list shows beside the discount's name. */
export function formatDisplayValue({ type, amount }: Terms, symbol = shopSymbol()): string {
  switch (type) {
    case 'percentage':
      return `${Number(amount)}%`
    case 'amount':
      return `${symbol} ${Number(amount).toFixed(2)}`
    case 'variable_percentage':
      return 'Variable %'
    case 'variable_amount':
      return `Variable ${symbol}`
    default:
      return 'N/A'
  }
}

/** Null for a type that this version does not know. */
function measureOf({ type }: Terms): 'percentage' | 'amount' | null {
  if (type === 'percentage' || type === 'variable_percentage') return 'percentage'
  return type === 'amount' || type === 'variable_amount' ? 'amount' : null
}

/** What the cashier reads: "15% off". */
export function formatDiscountDisplay(discount?: Terms | null, symbol = shopSymbol()): string {
  const measure = discount && measureOf(discount)
  if (!measure) return ''
  const { type, amount } = discount
  if (amount == null) return type === measure ? '' : `${formatDisplayValue(discount, symbol)} off`
  return measure === 'percentage' ? `${amount}% off` : `${symbol}${numberFormat().format(amount)} off`
}

/** Unrounded. A fixed amount takes off no more than the price; a percentage is not limited. */
export function calculateDiscountAmount(price: number, discount?: Terms | null): number {
  const measure = discount && measureOf(discount)
  if (!measure || discount.amount == null) return 0
  return measure === 'percentage' ? (price * discount.amount) / 100 : Math.min(price, discount.amount)
}

export const applyDiscount = (price: number, discount?: Terms | null): number =>
  price - calculateDiscountAmount(price, discount)

/** Its value is entered at the sale. */
export const isVariable = (type: DiscountType): boolean => type.startsWith('variable_')
