/*
 * Plays a register whose process is killed and the one that takes over from it. A child process is
 * handed a sale and must end by SIGKILL; this process then stores a second sale in the same data
 * folder and sends both. The backend must hold each sale and its stock movement once, and another
 * sync must find nothing left to send.
 */
import { signInNewOwner } from '@test/owner-session'
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

import { aPayment } from '@test/sales'
import { aSoda, readStock, sodas, stockOnBackend } from '@test/soda'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { supabase } from '@/services/platform/supabase'

import { syncPendingInventoryMovements } from './inventory-sync'
import { storeOfflinePayment } from './offline-payment-store'
import { syncPendingOfflinePayments } from './offline-payment-sync'

const folder = mkdtempSync(join(tmpdir(), 'register-killed-'))
// Must be set before the spawn below: the child receives it through `env: process.env`, so both
// registers work on one folder.
process.env.REGISTER_DATA_DIR = folder
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('sales of a register that was killed, and of the next one, arrive once with their stock', async () => {
  for (const method of ['log', 'warn'] as const) jest.spyOn(console, method).mockImplementation()
  const owner = await signInNewOwner()
  const soda = aSoda(owner)
  await stockOnBackend(soda)

  const first = aPayment({ user_id: owner, amount: 2000 })
  const order = JSON.stringify({ soda, payment: first })
  const register = ['--import', 'tsx', resolve('test/killed-register.ts'), order]
  const killed = spawnSync(process.execPath, register, { env: process.env, encoding: 'utf8' })
  expect(killed).toMatchObject({ signal: 'SIGKILL' })

  const second = aPayment({ user_id: owner, amount: 3000 })
  // Getting id 2 means that the killed register's sale is still there and holds the number before.
  expect(await storeOfflinePayment(second, [sodas(soda, 3)])).toMatchObject({ id: 2, isLocal: true })

  expect(await syncPendingOfflinePayments(owner)).toEqual({ syncedPayments: 2, syncedItems: 2 })
  expect(await syncPendingInventoryMovements(owner)).toEqual({ synced: 2, pending: 2 })
  const { data: sales } = await supabase
    .from('payments')
    .select('reference, amount, payment_items(quantity, total_price)')
    .order('id')
    .throwOnError()
  expect(sales).toEqual([
    { reference: first.reference, amount: 2000, payment_items: [{ quantity: 2, total_price: 2000 }] },
    { reference: second.reference, amount: 3000, payment_items: [{ quantity: 3, total_price: 3000 }] },
  ])
  // The sales took 2 and 3 sodas. A movement that was lost or booked twice would leave another
  // count.
  expect(await readStock(soda.variation.id)).toBe(5)
  expect(await executeSelectQuery("SELECT * FROM sync_queue WHERE status = 'pending'")).toEqual([])

  // The spy lets calls through and only records them. With no row pending, both syncs have to stop
  // at the device's own tables.
  const requests = jest.spyOn(globalThis, 'fetch')
  await syncPendingOfflinePayments(owner)
  await syncPendingInventoryMovements(owner)
  expect(requests).not.toHaveBeenCalled()
})
