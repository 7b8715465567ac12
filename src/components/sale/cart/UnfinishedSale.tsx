import { Button } from '@/components/ui/Button'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { appEvents } from '@/services/platform/events'
import { listSplits, paidAmountOf, useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import { askToFinish } from '../begin-payment'

/** The way back to a partly paid sale that was set aside for the next customer. Tickets have their own list. */
export function UnfinishedSale() {
  const formatMoney = useCurrencyFormatter()
  const split = useSplitPaymentStore((state) =>
    listSplits(state).find(({ results, ctx }) => results.length > 0 && !findTicketIdOf(ctx?.cartItems)),
  )
  if (!split) return null
  const due = formatMoney(split.totalAmount - paidAmountOf(split))
  return (
    <Button
      variant="secondary"
      label={`Unfinished sale: ${due} due`}
      onPress={() => askToFinish(split, () => appEvents.emit('OPEN_PAYMENT_METHODS_FOR_SPLIT'))}
    />
  )
}
