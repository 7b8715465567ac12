/*
 * Checks that stock on the device and on the backend ends up the same after sales, counts and
 * received goods, also when answers are lost, late or refusals. Each test stocks its own items
 * with ten pieces, changes the stock here, sends the waiting movements and compares both sides.
 * Two device tables are shared: the movements and the outbox, which are emptied after each test.
 * Some tests replace fetch or supabase.rpc to disturb the answers.
 */
import '@test/register-settings'

import { signUpOwner } from '@test/backend'
import { aSaleMovement } from '@test/sales'
import { aSoda, readStock, stockOnBackend, stockOnDevice } from '@test/soda'
import { until } from '@test/until'
import { updateItem } from '@/services/domain/pos-service/update-item'
import { executeSelectParamQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { enqueue } from '@/services/platform/database/outbox'
import { insertRows } from '@/services/platform/database/rows'
import { decrementStock } from '@/services/platform/database/stock'
import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'

import { moveStock } from '@/services/domain/pos-service/stock-moves'
import { appEvents } from '@/services/platform/events'

import { syncPendingInventoryMovements } from './inventory-sync'
import { flushInventoryMovementsBestEffort } from './stock'

let userId: string

beforeAll(async () => {
  const { email, password } = await signUpOwner()
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  userId = data.user.id
})
beforeEach(() => {
  for (const method of ['log', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
// Restoring the mocks also gives back the real fetch and supabase.rpc. Rows left in these tables
// would be sent by the next test and upset its numbers.
afterEach(async () => {
  jest.restoreAllMocks()
  for (const table of ['inventory_movements', 'sync_queue']) await safeExecuteQuery(`DELETE FROM ${table}`)
})
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

async function stockTen(): Promise<string> {
  const soda = aSoda(userId)
  await stockOnBackend(soda)
  await stockOnDevice(soda)
  return soda.variation.id
}

/**
 * Changes the stock and adds the movement in one transaction, so that neither exists without the
 * other. The quantity is positive; the movement carries it negated.
 */
const sell = (variationId: string, quantity: number) =>
  writeTransaction(async (tx) => {
    await decrementStock(tx, [{ variationId, quantity }])
    await insertRows(tx, 'inventory_movements', [
      aSaleMovement({ variation_id: variationId, quantity_delta: -quantity }),
    ])
  })

const readUnsent = async () =>
  (
    await executeSelectParamQuery<{ data: string }>("SELECT data FROM sync_queue WHERE status = 'pending'")
  ).map(({ data }) => JSON.parse(data))

test('sales of two registers add up, each movement once', async () => {
  const variationId = await stockTen()
  // Stands for the other register: it books on the backend directly, and this device has no record
  // of it.
  await supabase.rpc('record_inventory_movement', {
    p_variation_id: variationId,
    p_movement_type: 'sale_deduction',
    p_quantity_delta: -3,
    p_client_movement_id: randomUUID(),
  })
  await sell(variationId, 2)
  await sell(variationId, 1)
  // `pending` counts what was waiting when the run began, not what is left, so it is 2 although
  // both were sent. The stock is 10 - 3 - 2 - 1 = 4.
  expect(await syncPendingInventoryMovements(userId)).toEqual({ synced: 2, pending: 2 })
  expect(await readStock(variationId)).toBe(4)
  expect(await readUnsent()).toEqual([])

  // As after an answer that never reached the device
  await safeExecuteQuery("UPDATE inventory_movements SET sync_status = 'pending'")
  // Both movements go out again under the same ids. They count as synced because the backend
  // answers without an error, yet the stock stays at 4.
  expect(await syncPendingInventoryMovements(userId)).toEqual({ synced: 2, pending: 2 })
  expect(await readStock(variationId)).toBe(4)
})

test('a count that the backend can never take leaves the stock as it was, and the next one holds', async () => {
  const variationId = await stockTen()
  const readHere = async () => {
    const found = 'SELECT stock_quantity FROM pos_variations WHERE id = ?'
    const [row] = await executeSelectParamQuery<{ stock_quantity: number }>(found, [variationId])
    return row!.stock_quantity
  }
  const count = async (counted: number) => {
    const at = new Date().toISOString()
    await moveStock([{ id: randomUUID(), type: 'recount', counted, at, variationId }])
    await syncPendingInventoryMovements(userId)
  }
  const told = jest.fn()
  const stop = appEvents.on('EDIT_GIVEN_UP', told)
  // Given up at the first attempt: only a refusal of class 22 does not need five tries. Taking the
  // movement's difference off again brings the stock here back to 10.
  await count(4006381333931)
  stop()
  expect([await readHere(), await readStock(variationId)]).toEqual([10, 10])
  expect(told.mock.calls).toEqual([[expect.stringContaining('Soda, Regular: Stock')]])

  // The movement given up is no longer pending, so it does not hold back this count.
  await count(7)
  expect([await readHere(), await readStock(variationId)]).toEqual([7, 7])
  expect(await readUnsent()).toEqual([])
})

test('the stock after a sale is settled with its movement; an edit of the variation still waits to be sent', async () => {
  const variationId = await stockTen()
  // Compared as a whole at the end, so a change to any of its fields would show.
  const edit = { id: variationId, stock_quantity: 50, updated_at: 'now', sync_status: 'pending' }
  await writeTransaction((tx) =>
    enqueue(tx, [{ table_name: 'pos_variations', record_id: variationId, operation: 'update', data: edit }]),
  )
  await sell(variationId, 2)

  // Only the first call fails. The next one reaches the backend again.
  jest
    .spyOn(supabase, 'rpc')
    .mockResolvedValueOnce({ data: null, error: { code: '', message: 'lost' } } as never)
  expect(await syncPendingInventoryMovements(userId)).toEqual({ synced: 0, pending: 1 })
  // The edit and the row that the sale left. The latter has to stay while its movement is unsent,
  // since the backend's stock is still too high.
  expect(await readUnsent()).toHaveLength(2)
  const [movement] = await executeSelectParamQuery('SELECT * FROM inventory_movements')
  expect(movement).toMatchObject({ sync_status: 'pending', sync_attempts: 1, last_sync_error: 'lost' })

  // Once the movement is booked, the sale's row is completed and the edit alone remains.
  expect(await syncPendingInventoryMovements(userId)).toEqual({ synced: 1, pending: 1 })
  expect(await readUnsent()).toEqual([edit])
})

/** The backend gets every request, but answers to writes wait until the returned function is called. */
function holdAnswers(): () => void {
  // Kept before fetch is replaced; otherwise the replacement would call itself.
  const send = globalThis.fetch
  let setFree = () => undefined as void
  // The executor runs at once, so setFree already holds the real resolve function when it is
  // returned. Once resolved, later answers pass without delay.
  const isFree = new Promise<void>((resolve) => (setFree = resolve))
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    const answer = await send(...request)
    // Reads of the stock are let through, so a test can see what the backend has booked while the
    // device still waits for its answers.
    if (/\/rpc\/|\/settings$/.test(String(request[0]))) await isFree
    return answer
  })
  return setFree
}

test('over a slow line no ware, and no later sale, waits for the answer to an earlier one', async () => {
  const [tea, bun] = [await stockTen(), await stockTen()]
  const setFree = holdAnswers()
  await sell(tea, 1)
  await sell(bun, 1)
  // Not awaited, because its answers are held until setFree is called.
  const first = flushInventoryMovementsBestEffort()
  await until(async () => (await readStock(tea)) === 9 && (await readStock(bun)) === 9)
  await sell(tea, 2)
  const second = flushInventoryMovementsBestEffort()
  await until(async () => (await readStock(tea)) === 7)
  setFree()
  await Promise.all([first, second])
  // Tea is 10 - 1 - 2 = 7. Were the first sale booked again along with the second, it would be 6.
  expect([await readStock(tea), await readStock(bun)]).toEqual([7, 9])
  expect(await readUnsent()).toEqual([])
})

test('goods received can be sold elsewhere before the item itself has been answered for', async () => {
  const variationId = await stockTen()
  const [variation] = await executeSelectParamQuery<{ item_id: string }>(
    'SELECT item_id FROM pos_variations WHERE id = ?',
    [variationId],
  )
  const setFree = holdAnswers()
  // The new stock of 50 and the 40 received describe the same change. Applying both in turn would
  // give 90.
  const saving = updateItem(variation!.item_id, {
    loaded: { stock_quantity: 10 },
    changed: { stock_quantity: 50 },
    stockMoves: [{ id: randomUUID(), type: 'received', by: 40, variationId }],
  })
  // The goods must arrive on the backend while the answers are still held, so this comes before
  // setFree.
  await until(async () => (await readStock(variationId)) === 50)
  setFree()
  await saving
  expect(await readStock(variationId)).toBe(50)
})

test('a movement that the backend refuses holds up none that is sent with it', async () => {
  jest.spyOn(console, 'warn').mockImplementation()
  const variationId = await stockTen()
  const broken = { variation_id: 'no id of the backend', quantity_delta: -1 }
  await writeTransaction((tx) => insertRows(tx, 'inventory_movements', [aSaleMovement(broken)]))
  await sell(variationId, 2)
  // Two were waiting and one was booked, which leaves 10 - 2 = 8 on the backend.
  expect(await syncPendingInventoryMovements(userId)).toEqual({ synced: 1, pending: 2 })
  expect(await readStock(variationId)).toBe(8)
  const left = await executeSelectParamQuery(
    "SELECT * FROM inventory_movements WHERE sync_status = 'pending'",
  )
  // 22P02 is the PostgreSQL code for text that cannot be read as the column's type. It belongs to
  // class 22, but a sale's movement is never given up, so it stays pending with one attempt
  // counted. Matching the array also proves that no other movement is left.
  expect(left).toMatchObject([
    { ...broken, sync_attempts: 1, last_sync_error: expect.stringContaining('22P02') },
  ])
})
