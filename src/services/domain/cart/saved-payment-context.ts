import { getCachedUserId } from '@/services/platform/database/engine'
import { randomUUID } from '@/services/platform/device/random'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import type { PaymentContext } from '@/types/cart'

// Anybody can type an address into a browser. So this device stores what a payment screen is to charge, and the address
// carries only its id. It outlasts a reload, and ends with its sale.

export interface RoutePayment extends PaymentContext {
  /** The cash that the customer hands over; by default the exact amount. */
  amountTendered?: number
}

/** Enough for all screens that Back can lead through. */
const MOST_SAVED = 10

const key = () => scopedStorageKey('payment-contexts', getCachedUserId())
const listSaved = () => kvStorage.getList<{ id: string; payment: RoutePayment }>(key())

/** Returns the id for the address. */
export function savePaymentContext(payment: RoutePayment): string {
  const id = randomUUID()
  kvStorage.setJSON(key(), [...listSaved(), { id, payment }].slice(-MOST_SAVED))
  return id
}

export const findPaymentContext = (id: string): RoutePayment | null =>
  listSaved().find((saved) => saved.id === id)?.payment ?? null

/** The sale is paid or given up: no address charges it any more. */
export const forgetPaymentContexts = (): void => kvStorage.remove(key())
