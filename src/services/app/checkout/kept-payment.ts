import { kvStorage } from '@/services/platform/kv-storage'
import type { CartLine } from '@/types/cart'

import type { RecordedSale } from './record-payment'

const KEY = 'payment-success'

interface KeptPayment {
  clientTxnId: string
  cartItems: CartLine[]
  /** Once it is recorded. */
  sale?: RecordedSale
}

// In a browser the parameters of a route are the page's address, and servers refuse one that holds a big cart: after
// a reload the lines are found here. So is the outcome, which is not worked out a second time.

export function keepPayment(clientTxnId: string | undefined, cartItems: CartLine[]): void {
  if (clientTxnId) kvStorage.setJSON(KEY, { clientTxnId, cartItems } satisfies KeptPayment)
}

export function findKeptPayment(clientTxnId: string | undefined): KeptPayment | null {
  const kept = clientTxnId ? kvStorage.getJSON<KeptPayment>(KEY) : null
  return kept?.clientTxnId === clientTxnId ? kept : null
}

/** Nothing happens when the next payment has taken its place. */
export function keepOutcome(clientTxnId: string | undefined, sale: RecordedSale): void {
  const kept = findKeptPayment(clientTxnId)
  if (kept) kvStorage.setJSON(KEY, { ...kept, sale })
}
