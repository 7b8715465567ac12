import type { TicketWithItems } from '@/types/ticket'
import { toCents } from '@/utils/money'

import { type TaxRules, totalsOf } from './cart-totals'
import { toCartLine, withCatalogFacts } from './ticket-lines'

type Totalled = Pick<TicketWithItems, 'total_amount' | 'discount_amount' | 'items'>

/** Merging and splitting store a total without additive taxes: here they are added. Any other total stays as agreed. */
export async function amountDueOf(ticket: Totalled, rules: TaxRules): Promise<number> {
  const stored = ticket.total_amount ?? 0
  const discount = ticket.discount_amount ?? 0
  const untaxed = ticket.items.reduce((sum, line) => sum + line.total_price, 0) - discount
  if (rules.taxes.length === 0 || toCents(stored) !== toCents(untaxed)) return stored
  return totalsOf(await withCatalogFacts(ticket.items.map(toCartLine)), discount, rules).total
}
