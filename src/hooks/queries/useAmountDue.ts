import { skipToken, useQuery } from '@tanstack/react-query'

import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import { amountDueOf } from '@/services/domain/cart/ticket-total'
import { queryKeys } from '@/services/platform/query-keys'
import type { ListedTicket } from '@/types/ticket'

import { useTaxes } from './useTaxes'

type Owing = Pick<ListedTicket, 'status' | 'total_amount' | 'discount_amount' | 'items'>

/**
 * What these tickets come to together, as on their bills and at their charge. A closed ticket keeps its stored total:
 * taxes may have changed since.
 */
export function useAmountDue(tickets: readonly Owing[]): number {
  // Read again only when they are stale, since every card of the board asks.
  const { data: inForce, dataUpdatedAt } = useTaxes({ refetchOnMount: true })
  const owing = tickets.map(({ status, total_amount, discount_amount, items }) => ({
    status,
    total_amount,
    discount_amount,
    items,
  }))
  const mayLackTax =
    owing.some(({ status, items }) => status === 'active' && items) &&
    inForce?.taxes.some((tax) => tax.collection_method === 'additive')
  const { data } = useQuery({
    queryKey: queryKeys.taxes.amountDue({ owing, dataUpdatedAt }),
    queryFn:
      inForce && mayLackTax
        ? async () => {
            const rules = taxRulesOf(inForce.taxes, inForce.links)
            const amounts = await Promise.all(
              owing.map(({ items, ...ticket }) =>
                items && ticket.status === 'active'
                  ? amountDueOf({ ...ticket, items }, rules)
                  : ticket.total_amount,
              ),
            )
            return sumOf(amounts)
          }
        : skipToken,
  })
  return data ?? sumOf(owing.map(({ total_amount }) => total_amount))
}

const sumOf = (amounts: readonly number[]) => amounts.reduce((sum, amount) => sum + amount, 0)
