import type { ComponentProps } from 'react'

import { CheckRow } from '@/components/ui/form/CheckRow'
import { useAmountDue } from '@/hooks/queries/useAmountDue'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'

interface TicketCheckRowProps extends Omit<ComponentProps<typeof CheckRow>, 'value'> {
  ticket: Parameters<typeof useAmountDue>[0][number]
}

/** A ticket to be chosen, with the sum that its card shows. */
export function TicketCheckRow({ ticket, ...row }: TicketCheckRowProps) {
  const formatCurrency = useCurrencyFormatter()
  return <CheckRow {...row} value={formatCurrency(useAmountDue([ticket]))} />
}
