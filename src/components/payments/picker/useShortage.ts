import { useEffect, useState } from 'react'

import { useItems } from '@/hooks/queries/useItems'
import { findShortage } from '@/services/domain/payments/stock'
import type { CartLine } from '@/types/cart'

/** Which goods of the cart another register has sold: the cashier must know before the customer pays. */
export function useShortage(lines: CartLine[]) {
  const [message, setMessage] = useState<string | null>(null)
  // Updated by every sale in the shop.
  const { data: items } = useItems({ enabled: false })
  useEffect(() => {
    let isLatest = true
    void findShortage(lines).then(
      (shortage) => isLatest && setMessage(shortage),
      (error) => console.warn('The stock of a cart could not be read:', error),
    )
    return () => {
      isLatest = false
    }
  }, [lines, items])
  return message === null ? null : { title: 'Insufficient stock', message }
}
