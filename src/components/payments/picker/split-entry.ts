import { findMoneyDoubt, parseAmount } from '@/utils/amount'
import { toCents } from '@/utils/money'

export const MIN_SPLITS = 2
export const MAX_SPLITS = 10

/** The first payment is null unless it can be taken. */
export function readFirstPayment(typed: string, amount: number) {
  const entered = findMoneyDoubt(typed) ? 0 : (parseAmount(typed) ?? 0)
  return {
    firstPayment: entered > 0 && toCents(entered) <= toCents(amount) ? entered : null,
    remainder: entered > 0 ? Math.max(0, amount - entered) : amount,
  }
}

/** Any number is brought within the bounds. Null for what is none. */
export function readSplitCount(typed: string): number | null {
  const count = Number.parseInt(typed || '0', 10)
  return Number.isNaN(count) ? null : Math.min(Math.max(count, MIN_SPLITS), MAX_SPLITS)
}
