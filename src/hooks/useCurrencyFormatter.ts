import { useCallback } from 'react'
import { useCurrencyCode, useCurrencySymbol } from '@/store/useAppStore'
import { localeMoney, type MoneyOptions } from '@/utils/money'

/** Writes amounts in the business's currency, as the device's locale does. */
export function useCurrencyFormatter() {
  const symbol = useCurrencySymbol()
  const code = useCurrencyCode()
  return useCallback(
    (amount: number | null | undefined, options?: MoneyOptions) =>
      localeMoney(amount, { code, symbol }, options),
    [code, symbol],
  )
}
