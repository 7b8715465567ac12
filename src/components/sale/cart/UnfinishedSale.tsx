import { useShallow } from 'zustand/react/shallow'

import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'
import { SPACE } from '@/constants/layout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePOSCart } from '@/hooks/usePOSCart'
import { findSaleId } from '@/services/app/checkout/phone-requests/sale-id'
import { appEvents } from '@/services/platform/events'
import { listUnfinishedSales, paidAmountOf, useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import { askToFinish } from '../begin-payment'

/** The way back to each partly paid sale but the cart's own. Tickets have their own list. */
export function UnfinishedSale() {
  const formatMoney = useCurrencyFormatter()
  const inCart = usePOSCart((cart) => findSaleId(cart.items))
  const splits = useSplitPaymentStore(
    useShallow((state) =>
      listUnfinishedSales(state).filter(({ ctx }) => !inCart || findSaleId(ctx?.cartItems ?? []) !== inCart),
    ),
  )
  if (splits.length === 0) return null
  return (
    <Column gap="sm" style={{ paddingHorizontal: SPACE.lg, paddingVertical: SPACE.sm }}>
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
