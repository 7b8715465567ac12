import { failNext, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { supabase } from '@/services/platform/supabase'

import {
  createTransaction,
  getTransactionById,
  getTransactions,
  updateTransactionStatus,
} from './transactions'

const lines = [
  { id: randomUUID(), price: 2.5, quantity: 2, name: 'Tea' },
  { id: randomUUID(), price: 1, quantity: 3, name: 'Bun' },
]
const payment = { method: 'cash', provider: 'Cash', reference: 'R-1' }

let userId: string

beforeEach(async () => {
  for (const method of ['log', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  userId = await signInNewOwner()
})
afterEach(() => void jest.restoreAllMocks())
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

/** Our backend keeps no transaction open. This answers the three procedures as one that does, and gives their calls. */
function allowTransactions(failing?: string) {
  const send = globalThis.fetch
  const calls: string[] = []
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, options) => {
    const step = /rpc\/(\w+)_transaction/.exec(String(address))?.[1]
    if (!step) return send(address, options)
    calls.push(`${step} ${JSON.parse(String(options?.body)).client_id ?? ''}`.trim())
    const [body, status] = step === failing ? [{ message: 'gone' }, 500] : [{ client_id: 'c1' }, 200]
    return new Response(JSON.stringify(body), { status })
  })
  return calls
}

test('a backend without such transactions refuses before anything is stored', async () => {
  await expect(createTransaction(lines, payment)).rejects.toThrow('Failed to start transaction: ')
  expect((await supabase.from('pos_transactions').select()).data).toEqual([])
})

test('a sale is stored with its lines, and its status follows', async () => {
  const calls = allowTransactions()
  const sale = await createTransaction(lines, payment, 'Window')
  expect(sale).toMatchObject({
    total_amount: 8,
    payment_status: 'Pending',
    notes: 'Window',
    items: [
      { total_price: 5, discount_amount: 0, item: lines[0] },
      { total_price: 3, item_id: lines[1]!.id, item: lines[1] },
    ],
  })
  expect(calls).toEqual(['begin', 'commit c1'])
  expect(await updateTransactionStatus(sale.id, 'Paid')).toMatchObject({
    payment_status: 'Paid',
    payment_reference: 'R-1',
  })
  expect(await updateTransactionStatus(sale.id, 'Paid', 'R-2')).toMatchObject({ payment_reference: 'R-2' })
  await expect(updateTransactionStatus(randomUUID(), 'Paid')).rejects.toThrow(
    'Failed to update transaction status: ',
  )
})

test('refused lines are rolled back', async () => {
  await failNext(userId, 'POST', 'pos_transaction_items')
  const calls = allowTransactions()
  await expect(createTransaction(lines, payment)).rejects.toThrow('Failed to create transaction items: ')
  expect(calls).toEqual(['begin', 'rollback c1'])
})

test('a failed commit is a failure', async () => {
  const calls = allowTransactions('commit')
  await expect(createTransaction(lines, payment)).rejects.toThrow('Failed to commit transaction: gone')
  expect(calls).toEqual(['begin', 'commit c1', 'rollback c1'])
})

test('payments are read in the older shape, newest first; a failure reads as none', async () => {
  const rows = [1, 2, 3].map((day) => ({
    reference: `${userId}-${day}`,
    amount: day + 0.5,
    api_source: 'TERMINAL',
    created_at: `2026-01-0${day}T08:00:00Z`,
  }))
  await supabase.from('payments').insert(rows).throwOnError()
  const page = await getTransactions(2, 1)
  expect(page).toMatchObject([
    { total_amount: 2.5, payment_method: 'unknown', payment_provider: 'TERMINAL', notes: '', items: [] },
    { total_amount: 1.5, reference_number: `${userId}-1` },
  ])
  expect(await getTransactionById(page[0]!.id)).toEqual(page[0])
  expect(await getTransactionById(-1)).toBeNull()
  await failNext(userId, 'GET', 'payments')
  expect(await getTransactions()).toEqual([])
})
