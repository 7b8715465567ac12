import { skipToken, useQuery } from '@tanstack/react-query'

import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import { amountDueOf } from '@/services/domain/cart/ticket-total'
import { queryKeys } from '@/services/platform/query-keys'
import type { ListedTicket } from '@/types/ticket'

import { useTaxes } from './useTaxes'

type Owing = Pick<ListedTicket, 'status' | 'total_amount' | 'discount_amount' | 'items'>

/** What the ticket's bill and its charge come to. A closed ticket keeps its stored total: taxes may have changed since. */
export function useAmountDue({ status, total_amount, discount_amount, items }: Owing): number {
  // Only when they are stale: every card of the board asks.
  const { data: inForce, dataUpdatedAt } = useTaxes({ refetchOnMount: true })
  const mayLackTax = status === 'active' && inForce?.taxes.some((tax) => tax.collection_method === 'additive')
  const { data } = useQuery({
    queryKey: queryKeys.taxes.amountDue({ status, total_amount, discount_amount, items, dataUpdatedAt }),
    queryFn:
      inForce && mayLackTax && items
        ? () =>
            amountDueOf({ total_amount, discount_amount, items }, taxRulesOf(inForce.taxes, inForce.links))
        : skipToken,
  })
  return data ?? total_amount
}
