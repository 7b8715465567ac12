import { localeMoney, type MoneyOptions, plainMoney } from '@/utils/money'
import { useAppStore } from './useAppStore'

/** An amount after the business's currency symbol, the same on every device: for what is sent to others. */
export const formatCurrency = (amount: number | null | undefined, options?: MoneyOptions): string =>
  plainMoney(amount, useAppStore.getState().currencySymbol, options)

/** As the screens write it with `useCurrencyFormatter`: for the alerts of services. */
export function formatMoney(amount: number): string {
  const { currencyCode: code, currencySymbol: symbol } = useAppStore.getState()
  return localeMoney(amount, { code, symbol })
}
