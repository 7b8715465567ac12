import { use, useState } from 'react'

import { POSCartContext } from '@/hooks/usePOSCart'

/** What the cart held when the screen opened. Anybody can write an address, so none says what is to be paid. */
export function useCartPayment() {
  const cart = use(POSCartContext)!
  const [payment] = useState(() => {
    const { total, items, selectedCustomer, discountAmount } = cart.getState()
    return { amount: total, cartItems: items, customerId: selectedCustomer?.id, discount: discountAmount }
  })
  return payment
}
