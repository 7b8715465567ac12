import { type MoneyOptions, plainMoney } from '@/utils/money'
import { useAppStore } from './useAppStore'

/** An amount in the business's currency, also outside the screens. Screens use `useCurrencyFormatter`. */
export const formatCurrency = (amount: number | null | undefined, options?: MoneyOptions): string =>
  plainMoney(amount, useAppStore.getState().currencySymbol, options)
