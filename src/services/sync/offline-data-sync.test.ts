/*
 * Sells on the device and checks when `syncOfflineData` sends the sale: only with a connection and
 * a real session. The status of the stored payment shows whether it went.
 */
import '@test/register-settings'

import { signUpOwner } from '@test/backend'
import { aPayment } from '@test/sales'
import { executeSelectParamQuery } from '@/services/platform/database/engine'
import { insertPayment } from '@/services/platform/database/offline-payments'
import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import { setForcedOfflineMode } from '@/services/platform/network-mock'
import { clearAuthDataFromSQLite, storeAuthDataInSQLite } from '@/services/platform/offline-auth'
import { supabase } from '@/services/platform/supabase'

import { syncOfflineData } from './offline-data-sync'

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
afterEach(async () => {
  // A forced offline mode or a session left behind would decide the outcome of the next test,
  // which counts on having a connection but no session.
  setForcedOfflineMode(false)
  await clearAuthDataFromSQLite()
  await supabase.auth.signOut({ scope: 'local' })
  jest.restoreAllMocks()
})

const sellOffline = (user_id: string) => writeTransaction((tx) => insertPayment(tx, aPayment({ user_id })))

const readStatus = async (id: number) =>
  (await executeSelectParamQuery<{ sync_status: string }>('SELECT * FROM payments WHERE id = ?', [id]))[0]
    ?.sync_status

test('after an offline start the cached session comes back and what was sold is sent', async () => {
  // The owner signs up on a client of its own. The app's client has no session until the sync
  // brings back the one stored in SQLite.
  const { client, userId } = await signUpOwner()
  const { data } = await client.auth.getSession()
  await storeAuthDataInSQLite(data.session!.user, data.session)
  const sale = await sellOffline(userId)

  setForcedOfflineMode(true)
  // False means that nothing was tried, so the sale keeps its status and can go in a later run.
  expect(await syncOfflineData(userId)).toBe(false)
  expect(await readStatus(sale)).toBe('pending')

  setForcedOfflineMode(false)
  expect(await syncOfflineData(userId)).toBe(true)
  expect(await readStatus(sale)).toBe('synced')
})

test('nothing is sent without a real session', async () => {
  // Nobody ever signed in with this id, and no session is stored. The connection is there, so only
  // the lack of a session stops the run.
  const userId = randomUUID()
  const sale = await sellOffline(userId)
  expect(await syncOfflineData(userId)).toBe(false)
  expect(await readStatus(sale)).toBe('pending')
})
