import { use } from 'react'
import { useShallow } from 'zustand/react/shallow'

import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'
import { SPACE } from '@/constants/layout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { POSCartContext, usePOSCart } from '@/hooks/usePOSCart'
import { findSaleId } from '@/services/app/checkout/phone-requests/sale-id'
import { findAttachedCustomer } from '@/services/domain/cart/cart-ticket'
import { appEvents } from '@/services/platform/events'
import {
  listUnfinishedSales,
  paidAmountOf,
  type SplitPayment,
  useSplitPaymentStore,
} from '@/store/useSplitPaymentStore'

import { askToFinish } from '../begin-payment'

/** The way back to each partly paid sale but the cart's own. Tickets have their own list. */
export function UnfinishedSale() {
  const formatMoney = useCurrencyFormatter()
  const cart = use(POSCartContext)!
  const inCart = usePOSCart((cart) => findSaleId(cart.items))
  const splits = useSplitPaymentStore(
    useShallow((state) =>
      listUnfinishedSales(state).filter(({ ctx }) => !inCart || findSaleId(ctx?.cartItems ?? []) !== inCart),
    ),
  )
  if (splits.length === 0) return null

  function attach(id?: string) {
    cart.setState({ selectedCustomer: id ? { id } : null })
    if (!id) return
    void findAttachedCustomer(id).then((selectedCustomer) => {
      if (cart.getState().selectedCustomer?.id === id) cart.setState({ selectedCustomer })
    })
  }

  /** Back in the cart, it can also be sent as a ticket: the customer may have paid a deposit. */
  function goOn({ ctx }: SplitPayment) {
    const { items, startOverWith, applyDiscount } = cart.getState()
    if (items.length === 0 && ctx?.cartItems) {
      startOverWith(ctx.cartItems)
      applyDiscount(ctx.discount ?? 0)
      attach(ctx.customerId)
    }
    appEvents.emit('OPEN_PAYMENT_METHODS_FOR_SPLIT')
  }
  return (
    <Column gap="sm" style={{ paddingHorizontal: SPACE.lg, paddingVertical: SPACE.sm }}>
      {splits.map((split) => (
        <Button
          key={split.checkoutSessionId}
          variant="secondary"
          label={`Unfinished sale: ${formatMoney(split.totalAmount - paidAmountOf(split))} due`}
          onPress={() => askToFinish(split, () => goOn(split))}
        />
      ))}
    </Column>
  )
}
