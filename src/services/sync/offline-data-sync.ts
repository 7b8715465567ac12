/*
 * Checks the connection, then the session, and only then sends payments, stock movements and the
 * user's profile, in this order.
 */
import { syncPendingInventoryMovements } from '@/services/domain/payments/inventory-sync'
import { syncPendingOfflinePayments } from '@/services/domain/payments/offline-payment-sync'
import { ensureOnlineSupabaseSession, syncUserProfile } from '@/services/platform/offline-auth'
import { isOnline } from '@/services/platform/online'

/** Sends what was sold here while the backend was out of reach. True when it ran; never throws. */
export async function syncOfflineData(userId: string): Promise<boolean> {
  try {
    if (!(await isOnline())) {
      console.log('Cannot sync - device is offline')
      return false
    }
    if (!(await ensureOnlineSupabaseSession())) {
      console.log('Cannot sync - no valid online Supabase session')
      return false
    }
    // Payments and movements each have their own `try`, so a failure of the first does not keep
    // the second from being sent.
    try {
      console.log('Offline payment sync result:', await syncPendingOfflinePayments(userId))
    } catch (error) {
      console.error('Error syncing pending offline payments:', error)
    }
    try {
      console.log('Inventory ledger sync result:', await syncPendingInventoryMovements(userId))
    } catch (error) {
      console.error('Error syncing pending inventory movements:', error)
    }
    // A failure here makes the result false, even when the sales have been sent. A failed payment,
    // in contrast, still gives true.
    await syncUserProfile(userId)
    return true
  } catch (error) {
    console.error('Error syncing offline data:', error)
    return false
  }
}
