import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { createDice } from '@test/dice'
import { signInNewOwner } from '@test/owner-session'
import { aPayment } from '@test/sales'
import { aSoda, sodas, stockOnBackend, stockOnDevice } from '@test/soda'
import { storeOfflinePayment } from '@/services/domain/payments/offline-payment-store'
import { databaseName, getDatabase } from '@/services/platform/database/engine'
import { supabase } from '@/services/platform/supabase'

const home = mkdtempSync(join(tmpdir(), 'register-damaged-'))
const register = join(home, 'register')
process.env.REGISTER_DATA_DIR = register
afterAll(() => rmSync(home, { recursive: true, force: true }))

const pageSize = 4096
/** More by hand: DAMAGES=100 */
const randomPlaces = Number(process.env.DAMAGES ?? 5)

interface Sale {
  client_txn_id: string
  amount: number
  lines: number
}

async function sellTwenty(owner: string): Promise<Sale[]> {
  const kinds = await Promise.all(
    [1, 2, 3].map(async () => {
      const soda = aSoda(owner)
      soda.variation.stock_quantity = 1000
      await stockOnBackend(soda)
      await stockOnDevice(soda)
      return soda
    }),
  )
  const sales: Sale[] = []
  for (let number = 1; number <= 20; number++) {
    const lines = 1 + (number % 3)
    const { client_txn_id, ...payment } = aPayment({ user_id: owner, amount: 1000 * number })
    const sold = kinds.slice(0, lines).map((soda) => sodas(soda, 1))
    await storeOfflinePayment({ ...payment, client_txn_id }, sold)
    sales.push({ client_txn_id, amount: 1000 * number, lines })
  }
  return sales
}

/** As after a power cut: a new process on the same files. */
function startRegister(folder: string) {
  process.env.REGISTER_DATA_DIR = folder
  let modules: {
    engine: typeof import('@/services/platform/database/engine')
    sync: typeof import('@/services/domain/payments/offline-payment-sync')
    backend: typeof import('@/services/platform/supabase')
  }
  jest.isolateModules(() => {
    modules = {
      engine: require('@/services/platform/database/engine'),
      sync: require('@/services/domain/payments/offline-payment-sync'),
      backend: require('@/services/platform/supabase'),
    }
  })
  return modules!
}

test('wherever its file is damaged, a register opens, and each sale that can be read arrives once', async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  const owner = await signInNewOwner()
  const sales = await sellTwenty(owner)
  const { session } = (await supabase.auth.getSession()).data
  const lines = await getDatabase()!.all<{ id: string; sale: string }>(
    `SELECT line.id, client_txn_id AS sale FROM payment_items line JOIN payments ON payments.id = payment_id`,
  )
  // Without the debug log, which has copies of the sales, and with all data in the file itself
  await getDatabase()!.exec('DELETE FROM debug_logs; VACUUM; PRAGMA wal_checkpoint(TRUNCATE)')
  const sound = readFileSync(join(register, databaseName))

  const roll = createDice(33)
  const pages = sound.length / pageSize
  const places = [
    0,
    Math.floor(pages / 2),
    pages - 1,
    ...Array.from({ length: randomPlaces }, () => roll(pages)),
  ]
  for (const [round, first] of places.entries()) {
    const count = Math.min(1 + roll(4), pages - first)
    const damaged = Buffer.from(sound)
    damaged.fill(round % 2 ? 0 : 0xa5, first * pageSize, (first + count) * pageSize)
    const folder = join(home, String(round))
    cpSync(register, folder, { recursive: true })
    for (const end of ['-wal', '-shm']) rmSync(join(folder, databaseName + end), { force: true })
    writeFileSync(join(folder, databaseName), damaged)

    const { engine, sync, backend } = startRegister(folder)
    expect(await engine.initDatabase()).toBe(true)
    await backend.supabase.auth.setSession(session!)
    const { syncedPayments } = await sync.syncPendingOfflinePayments(owner)
    const isReadable = ({ client_txn_id }: Sale) =>
      damaged.includes(client_txn_id) &&
      lines.every(({ id, sale }) => sale !== client_txn_id || damaged.includes(id))
    expect({ first, count, syncedPayments }).toEqual({
      first,
      count,
      syncedPayments: sales.filter(isReadable).length,
    })
    rmSync(folder, { recursive: true, force: true })
  }

  const { data } = await supabase
    .from('payments')
    .select('client_txn_id, amount, payment_items(id)')
    .order('amount')
    .throwOnError()
  expect(data.map(({ payment_items, ...sale }) => ({ ...sale, lines: payment_items.length }))).toEqual(sales)
})
