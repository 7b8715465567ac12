import { failNext, signInNewOwner } from '@test/owner-session'
import { aPayment, aPaymentItem } from '@test/sales'
import { executeSelectParamQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { insertPayment } from '@/services/platform/database/offline-payments'
import { enqueue, insertWithOutbox } from '@/services/platform/database/outbox'
import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'

import { syncPendingOfflinePayments } from './offline-payment-sync'

let userId: string

beforeAll(async () => {
  userId = await signInNewOwner()
})
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
afterEach(async () => {
  jest.restoreAllMocks()
  for (const table of ['payments', 'payment_items', 'sync_queue'])
    await safeExecuteQuery(`DELETE FROM ${table}`)
})
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

/** A sale of two lines, saved on this device. */
async function sellOffline(over: object = {}) {
  const sale = aPayment({ user_id: userId, amount: 1500, ...over }) as ReturnType<typeof aPayment>
  const id = await writeTransaction(async (tx) => {
    const paymentId = await insertPayment(tx, sale)
    await enqueue(tx, [{ table_name: 'payments', record_id: paymentId, operation: 'insert', data: sale }])
    const lines = [500, 1000].map((price) =>
      aPaymentItem({
        payment_id: String(paymentId),
        price_per_unit: price,
        total_price: price,
        modifiers: '[{"name":"Extra cheese"}]',
      }),
    )
    await insertWithOutbox(tx, 'payment_items', lines)
    return paymentId
  })
  return { ...sale, id }
}

const readLocal = async (id: number) =>
  (await executeSelectParamQuery<Record<string, unknown>>('SELECT * FROM payments WHERE id = ?', [id]))[0]

async function readRemote() {
  const payments = supabase.from('payments').select('*, payment_items(*)').eq('user_id', userId)
  return (await payments.order('created_at').order('id', { referencedTable: 'payment_items' })).data!
}

const readQueued = () =>
  executeSelectParamQuery<{ status: string }>("SELECT * FROM sync_queue WHERE status = 'pending'")

test('a sale arrives with its lines, once, however often it is sent', async () => {
  const sale = await sellOffline({ team_member_id: randomUUID(), shift_log_id: randomUUID() })
  expect(await syncPendingOfflinePayments(userId)).toEqual({ syncedPayments: 1, syncedItems: 2 })

  const arrived = (await readRemote()).filter(({ reference }) => reference === sale.reference)
  expect(arrived).toMatchObject([{ amount: 1500, team_member_id: null, shift_log_id: null }])
  expect(arrived[0]!.payment_items).toHaveLength(2)
  expect(arrived[0]!.payment_items[0]).toMatchObject({ modifiers: [{ name: 'Extra cheese' }] })
  expect(await readLocal(sale.id)).toMatchObject({ sync_status: 'synced', last_sync_error: null })
  expect(await readQueued()).toEqual([])
  expect(await syncPendingOfflinePayments(userId)).toEqual({ syncedPayments: 0, syncedItems: 0 })

  // As after an answer that never reached the device
  await safeExecuteQuery("UPDATE payments SET sync_status = 'pending'")
  await safeExecuteQuery("UPDATE payment_items SET sync_status = 'pending'")
  await syncPendingOfflinePayments(userId)
  expect((await readRemote()).filter(({ reference }) => reference === sale.reference)).toEqual(arrived)
})

test('a sale stored before sales had a transaction id joins the one with its reference', async () => {
  const first = await sellOffline()
  await syncPendingOfflinePayments(userId)
  const copy = await sellOffline({ reference: first.reference, client_txn_id: null })
  await syncPendingOfflinePayments(userId)
  const sales = (await readRemote()).filter(({ reference }) => reference.startsWith(first.reference))
  expect(sales).toHaveLength(1)
  expect(sales[0]!.payment_items).toHaveLength(2)
  expect(await readLocal(copy.id)).toMatchObject({ sync_status: 'synced', client_txn_id: expect.any(String) })
})

test('a refused sale keeps its reason and holds up none', async () => {
  const refused = await sellOffline({ reference: '' })
  const next = await sellOffline()
  expect(await syncPendingOfflinePayments(userId)).toEqual({ syncedPayments: 1, syncedItems: 2 })
  expect(await readLocal(next.id)).toMatchObject({ sync_status: 'synced' })
  expect(await readLocal(refused.id)).toMatchObject({
    sync_status: 'pending',
    sync_attempts: 1,
    last_sync_error: expect.stringContaining('[22023]'),
  })
  expect(await readQueued()).toHaveLength(3)
})

test('an answer without the payment counts as a failure', async () => {
  const sale = await sellOffline()
  jest.spyOn(supabase, 'rpc').mockResolvedValueOnce({ data: {}, error: null } as never)
  expect(await syncPendingOfflinePayments(userId)).toEqual({ syncedPayments: 0, syncedItems: 0 })
  expect(await readLocal(sale.id)).toMatchObject({ sync_status: 'pending', sync_attempts: 1 })
})

test('a repayment made while the sale is on its way follows with the next run', async () => {
  const sale = await sellOffline({ payment_status: 'unpaid' })
  const send = supabase.rpc.bind(supabase)
  jest
    .spyOn(supabase, 'rpc')
    .mockImplementationOnce(((...call: Parameters<typeof send>) =>
      safeExecuteQuery("UPDATE payments SET payment_status = 'paid', updated_at = ? WHERE id = ?", [
        new Date(Date.now() + 1000).toISOString(),
        sale.id,
      ]).then(() => send(...call))) as never)

  await syncPendingOfflinePayments(userId)
  expect(await readLocal(sale.id)).toMatchObject({ sync_status: 'pending' })
  await syncPendingOfflinePayments(userId)
  expect(await readLocal(sale.id)).toMatchObject({ sync_status: 'synced' })
  const arrived = (await readRemote()).filter(({ reference }) => reference === sale.reference)
  expect(arrived).toMatchObject([{ payment_status: 'paid' }])
  expect(arrived[0]!.payment_items).toHaveLength(2)
})

test('a sale keeps its member who was let go before it could be sent', async () => {
  const neema = { id: randomUUID(), preferred_name: 'Neema', pin_code: '2222', is_active: false }
  await supabase.from('team_members').insert(neema).throwOnError()
  const sale = await sellOffline({ team_member_id: neema.id })
  await syncPendingOfflinePayments(userId)
  const arrived = (await readRemote()).filter(({ reference }) => reference === sale.reference)
  expect(arrived).toMatchObject([{ team_member_id: neema.id }])
})

test('a sale keeps its member when the backend could not be asked about them', async () => {
  const owner = await supabase.rpc('ensure_owner_team_member', { owner_user_id: userId }).throwOnError()
  const sale = await sellOffline({ team_member_id: owner.data })
  await failNext(userId, 'GET', 'team_members', 'drop')
  expect(await syncPendingOfflinePayments(userId)).toEqual({ syncedPayments: 0, syncedItems: 0 })
  await syncPendingOfflinePayments(userId)
  const arrived = (await readRemote()).filter(({ reference }) => reference === sale.reference)
  expect(arrived).toMatchObject([{ team_member_id: owner.data }])
})

test('two runs at once send a sale once', async () => {
  await sellOffline()
  const results = await Promise.all([1, 2].map(() => syncPendingOfflinePayments(userId)))
  expect(results.map(({ syncedPayments }) => syncedPayments)).toEqual([1, 0])
})

test('a sale whose lines cannot be read waits for them', async () => {
  const sale = await sellOffline()
  await safeExecuteQuery('ALTER TABLE payment_items RENAME TO unreadable')
  expect(await syncPendingOfflinePayments(userId)).toEqual({ syncedPayments: 0, syncedItems: 0 })
  await safeExecuteQuery('ALTER TABLE unreadable RENAME TO payment_items')
  expect(await syncPendingOfflinePayments(userId)).toEqual({ syncedPayments: 1, syncedItems: 2 })
  expect(await readLocal(sale.id)).toMatchObject({ sync_status: 'synced' })
})

test('a sale that took the number of the one on its way, after a sign-out, keeps its lines', async () => {
  await sellOffline()
  const send = supabase.rpc.bind(supabase)
  const later: { reference: string }[] = []
  jest.spyOn(supabase, 'rpc').mockImplementationOnce((async (...call: Parameters<typeof send>) => {
    const answer = await send(...call)
    for (const table of ['payments', 'payment_items']) await safeExecuteQuery(`DELETE FROM ${table}`)
    later.push(await sellOffline())
    return answer
  }) as never)
  await syncPendingOfflinePayments(userId)
  expect(await syncPendingOfflinePayments(userId)).toEqual({ syncedPayments: 1, syncedItems: 2 })
  const arrived = (await readRemote()).filter(({ reference }) => reference === later[0]!.reference)
  expect(arrived[0]!.payment_items).toHaveLength(2)
})

test.each([
  { of: 'another owner', user_id: randomUUID() },
  { of: 'nobody', user_id: null },
])('a sale of $of is not booked to whoever is signed in', async ({ user_id }) => {
  const sale = await sellOffline({ user_id })
  expect(await syncPendingOfflinePayments(userId)).toEqual({ syncedPayments: 0, syncedItems: 0 })
  expect((await readRemote()).filter(({ reference }) => reference === sale.reference)).toEqual([])
  expect(await readLocal(sale.id)).toMatchObject({ sync_status: 'pending' })
})
