import { getCachedUserId } from '@/services/platform/database/engine'
import { randomUUID } from '@/services/platform/device/random'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import type { PaymentContext } from '@/types/cart'

// Anybody can write an address. So what a payment route is to charge waits on this device, and its address carries only
// the id. It outlasts a reload, and ends with its sale.

export interface RoutePayment extends PaymentContext {
  /** The cash that the customer hands over; the exact amount, unless given. */
  amountTendered?: number
}

/** More than the steps that Back can lead through. */
const MOST_KEPT = 10

const key = () => scopedStorageKey('payment-contexts', getCachedUserId())
const listKept = () => kvStorage.getList<{ id: string; payment: RoutePayment }>(key())

/** Answers the id for the address. */
export function keepPaymentContext(payment: RoutePayment): string {
  const id = randomUUID()
  kvStorage.setJSON(key(), [...listKept(), { id, payment }].slice(-MOST_KEPT))
  return id
}

export const findPaymentContext = (id: string): RoutePayment | null =>
  listKept().find((kept) => kept.id === id)?.payment ?? null

/** The sale is paid or given up: no address charges it any more. */
export const forgetPaymentContexts = (): void => kvStorage.remove(key())
