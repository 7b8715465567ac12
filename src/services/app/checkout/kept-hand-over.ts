import { generateClientTxnId } from '@/services/domain/payments/payment-record'
import { getCachedUserId } from '@/services/platform/database/engine'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'

import type { PaymentSuccessParams } from './payment-success-params'
import type { Progress } from './recording'

// Anybody can write an address, and on Android any app can send one. So a payment reaches its success screen on the
// device, and the address carries only the id under which it waits there. It outlasts a reload, not a sign-out.

export interface KeptHandOver {
  /** Also the identity of the sale that is recorded from it. */
  id: string
  params: PaymentSuccessParams
  /** Once its money is safe: a reload shows this, and works nothing out again. */
  outcome?: Progress
}

const key = () => scopedStorageKey('payment-success', getCachedUserId())

/** Takes the place of the one before. Answers its id. */
export function keepHandOver(params: PaymentSuccessParams): string {
  const id = generateClientTxnId()
  kvStorage.setJSON(key(), { id, params } satisfies KeptHandOver)
  return id
}

export function findHandOver(id: string | undefined): KeptHandOver | null {
  const kept = kvStorage.getJSON<KeptHandOver>(key())
  return id && kept?.id === id ? kept : null
}

/** Nothing happens when the next payment has taken its place. */
export function keepOutcome(id: string, outcome: Progress): void {
  const kept = findHandOver(id)
  if (kept) kvStorage.setJSON(key(), { ...kept, outcome })
}

/** Its address opens nothing from now on. */
export function forgetHandOver(id: string): void {
  if (findHandOver(id)) kvStorage.remove(key())
}
