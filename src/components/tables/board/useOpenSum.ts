import { useAmountDue } from '@/hooks/queries/useAmountDue'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { TableWithStatus } from '@/types/table'

/** What the guests at a table owe, as their tickets' cards say it. Null for a table without a ticket. */
export function useOpenSum({ openTickets }: TableWithStatus): string | null {
  const formatCurrency = useCurrencyFormatter()
  const due = useAmountDue(openTickets)
  return openTickets.length > 0 ? formatCurrency(due) : null
}
