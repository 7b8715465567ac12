import { kvStorage } from '@/services/platform/kv-storage'
import type { CartLine } from '@/types/cart'

import type { RecordedSale } from './record-payment'

const KEY = 'payment-success'

interface KeptPayment {
  clientTxnId?: string
  cartItems: CartLine[]
  /** Once it is recorded. */
  sale?: RecordedSale
}

// In a browser the parameters of a route are the page's address, and servers refuse one that holds a big cart: after
// a reload the lines are found here. So is the outcome, which is not worked out a second time.

export function keepPayment(payment: KeptPayment): void {
  if (payment.clientTxnId) kvStorage.setJSON(KEY, payment)
}

export function findKeptPayment(clientTxnId?: string): KeptPayment | null {
  const kept = clientTxnId ? kvStorage.getJSON<KeptPayment>(KEY) : null
  return kept?.clientTxnId === clientTxnId ? kept : null
}
