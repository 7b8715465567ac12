import { requireOwner } from '@/services/domain/shared/owner'
import { appEvents } from '@/services/platform/events'

import { isLocalPaymentId } from './local-payment-id'
import { sendEarlierSales } from './send-sale'
import { changeOnBackend, changeOnDevice, type PaymentChange } from './stored-payments'

const ANNOUNCE_AFTER_MS = 500

export function announceChange(paymentId: number, details?: { creditSale: true }): void {
  setTimeout(
    () => appEvents.emit('TRANSACTION_UPDATED', { paymentId, timestamp: Date.now(), ...details }),
    ANNOUNCE_AFTER_MS,
  )
}

/** Moves a sale to another time. Throws unless it was moved. */
export async function updatePaymentCreationDate(
  paymentId: number,
  createdAt: string,
  isOnline = true,
): Promise<true> {
  try {
    const userId = await requireOwner()
    const isLocal = isLocalPaymentId(paymentId)
    if (!isLocal && !isOnline) throw new Error('Internet connection is required for this action.')
    const change = isLocal ? changeOnDevice : changeOnBackend
    if (!(await change(userId, { id: paymentId }, { created_at: createdAt })))
      throw new Error('Payment not found')
    if (isLocal && isOnline) void sendEarlierSales()
    announceChange(paymentId)
    return true
  } catch (error) {
    console.error('Error updating payment creation date', error)
    throw error
  }
}

/** Offline, false when this device has no such payment. Online, a payment that is nowhere is a failure. */
export async function updatePaymentRecord(
  reference: string,
  change: PaymentChange,
  isOnline = true,
): Promise<boolean> {
  try {
    const userId = await requireOwner()
    if (isOnline && (await changeOnBackend(userId, { reference }, change))) return true
    // Online too: the sale may not have been sent yet.
    const isChanged = await changeOnDevice(userId, { reference }, change)
    if (!isChanged && isOnline) throw new Error('Payment not found')
    return isChanged
  } catch (error) {
    console.error('Error updating payment record', error)
    throw error
  }
}
