import { useShallow } from 'zustand/react/shallow'

import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { appEvents } from '@/services/platform/events'
import { listUnfinishedSales, paidAmountOf, useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import { askToFinish } from '../begin-payment'

/** The way back to each partly paid sale that was set aside for the next customer. Tickets have their own list. */
export function UnfinishedSale() {
  const formatMoney = useCurrencyFormatter()
  const splits = useSplitPaymentStore(useShallow(listUnfinishedSales))
  return (
    <Column gap="sm">
      {splits.map((split) => (
        <Button
          key={split.checkoutSessionId}
          variant="secondary"
          label={`Unfinished sale: ${formatMoney(split.totalAmount - paidAmountOf(split))} due`}
          onPress={() => askToFinish(split, () => appEvents.emit('OPEN_PAYMENT_METHODS_FOR_SPLIT'))}
        />
      ))}
    </Column>
  )
}
