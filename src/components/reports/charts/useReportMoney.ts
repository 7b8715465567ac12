import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'

import { abbreviated } from './formats'

/** An abbreviated amount has no currency symbol. */
export function useReportMoney() {
  const inFull = useCurrencyFormatter()
  return function formatCurrency(amount: number, abbreviate = false): string {
    return (abbreviate && abbreviated(amount)) || inFull(amount)
  }
}
