import { useAmountDue } from '@/hooks/queries/useAmountDue'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { TableWithStatus } from '@/types/table'

const NOTHING_OWED = { status: 'completed', total_amount: 0, discount_amount: 0 } as const

/** What the guests at a table owe, as their ticket's card says it. Null for a table without a ticket. */
export function useOpenSum({ openTicket }: TableWithStatus): string | null {
  const formatCurrency = useCurrencyFormatter()
  const due = useAmountDue(openTicket ?? NOTHING_OWED)
  return openTicket && formatCurrency(due)
}
