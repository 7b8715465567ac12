import type { Expense, ExpenseSummary } from '@/types/expense'
import { toCents } from '@/utils/money'

type Amounts = Pick<Expense, 'amount' | 'paid_amount'>

/** In whole cents, as the backend counts. Below 0 when the bill was lowered after it had been paid. */
export const remainingOf = ({ amount, paid_amount }: Amounts): number =>
  (toCents(amount) - toCents(paid_amount)) / 100

/** How much is paid, in percent. */
export const progressOf = ({ amount, paid_amount }: Amounts): number =>
  amount > 0 ? (paid_amount / amount) * 100 : 0

export function summarize(bills: (Amounts & Pick<Expense, 'status'>)[]): ExpenseSummary {
  const summary = { total: 0, paid: 0, outstanding: 0, overdue: 0 }
  for (const { amount, paid_amount, status } of bills) {
    summary.total += amount
    summary.paid += paid_amount
    if (status === 'outstanding' || status === 'partial') summary.outstanding += amount - paid_amount
    if (status === 'overdue') summary.overdue += amount - paid_amount
  }
  return summary
}
