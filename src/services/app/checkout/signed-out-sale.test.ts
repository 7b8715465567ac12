/*
 * Makes a cash sale during which the session is lost and the cached data is cleared, then works as
 * another owner and after that as the first one again. The sale has to outlast the clearing, stay
 * out of the second account and reach the first one exactly once. Both accounts go through the
 * same takeover and sync, so they differ only in who is signed in.
 */
import { openShop, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { aSoda, readStock, sodas, stockOnBackend, stockOnDevice } from '@test/soda'

import { syncPendingInventoryMovements } from '@/services/domain/payments/inventory-sync'
import { syncPendingOfflinePayments } from '@/services/domain/payments/offline-payment-sync'
import { queryClient } from '@/services/platform/query-client'
import { forgetStoredSession } from '@/services/platform/stored-session'
import { supabase } from '@/services/platform/supabase'
import { teamService } from '@/services/domain/team-service'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'

import { clearAllCachedDataOnSignOut, takeOverRegister } from '../session/sign-out'
import { readPaymentSuccessParams } from './payment-success-params'
import { recordPayment } from './record-payment'

/** Takes the register over, sends what waits there, and answers the account's sales. */
async function workAs(userId: string) {
  await takeOverRegister(userId, queryClient)
  await syncPendingOfflinePayments(userId)
  await syncPendingInventoryMovements(userId)
  return (await supabase.from('payments').select('location_id, payment_items(quantity)').throwOnError()).data
}

test('a sale that a sign-out overtakes goes to its own account, not to the next', async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  const owner = await signInNewOwner()
  // Fetched before the sale, because the stored session is forgotten halfway through it. It is
  // what signs this owner in again at the end.
  const { session } = (await supabase.auth.getSession()).data
  const location_id = openShop()
  const soda = aSoda(owner)
  await stockOnBackend(soda)
  await stockOnDevice(soda)
  usePosRuntimePolicyStore.setState((state) => ({
    decision: { ...state.decision, mode: 'online-verified' },
    terminalLocked: false,
  }))
  // While the sale asks who is clocked in, the backend refuses the session.
  jest.spyOn(teamService, 'getCurrentActiveSession').mockImplementationOnce(async () => {
    // Runs inside the sale, so the sign-out falls between its start and its recording. The null
    // answer also means that nobody is clocked in.
    await forgetStoredSession()
    await clearAllCachedDataOnSignOut(queryClient)
    return null
  })

  const cash = {
    amount: '2000',
    paymentMethod: 'Cash',
    pending: '1',
    cartItems: JSON.stringify([sodas(soda, 2)]),
  }
  await recordPayment({ ...readPaymentSuccessParams(cash), clientTxnId: randomUUID() })
  // The first owner's sale is still unsent here, and this sync must not send it under the new
  // account.
  expect(await workAs(await signInNewOwner())).toEqual([])

  await supabase.auth.setSession(session!)
  expect(await workAs(owner)).toEqual([{ location_id, payment_items: [{ quantity: 2 }] }])
  // The stock follows the sale: 8 are left once the two sodas are taken off.
  expect(await readStock(soda.variation.id)).toBe(8)
})
