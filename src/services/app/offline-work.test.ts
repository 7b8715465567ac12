import { goOnline, openShop, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { backend } from '@test/backend'
import { aPayment } from '@test/sales'
import { aSoda, readStock, type Soda, sodas } from '@test/soda'
import { fetchCatalogSnapshot } from '@/services/app/catalog-snapshot-service'
import { syncPendingInventoryMovements } from '@/services/domain/payments/inventory-sync'
import { storeOfflinePayment } from '@/services/domain/payments/offline-payment-store'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { syncPendingOfflinePayments } from '@/services/domain/payments/offline-payment-sync'
import { sendSale } from '@/services/domain/payments/send-sale'
import { adjustVariationStock } from '@/services/domain/pos-service/stock'
import { moveStock } from '@/services/domain/pos-service/stock-moves'
import { changeLocally } from '@/services/domain/pos-service/local-changes'
import { filterFromPreset } from '@/services/domain/reports/filter'
import { teamService } from '@/services/domain/team-service'
import { commitCatalogSnapshot } from '@/services/platform/database/catalog-commit'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { insertRecord } from '@/services/platform/database/records'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { kvStorage } from '@/services/platform/kv-storage'
import { supabase } from '@/services/platform/supabase'

import { syncService } from '@/services/sync/sync-run'
import { isSyncRunNeeded } from '@/services/sync/waiting-work'

let userId: string
let locationId: string
let soda: Soda

/** A time of a day long ago, unless it has a date. */
const at = (time: string) => (time.includes('T') ? time : `2026-01-01T${time}:00.000Z`)
const refresh = async () => commitCatalogSnapshot(await fetchCatalogSnapshot(userId, locationId))
const sync = () => syncService.syncDataForUser(userId)

beforeAll(async () => {
  userId = await signInNewOwner()
})
/** Ten sodas of 1000, last changed at 10:00. */
beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  locationId = openShop()
  soda = aSoda(userId)
  const here = { location_id: locationId, updated_at: at('10:00') }
  await supabase
    .from('pos_items')
    .insert({ ...soda.item, ...here })
    .throwOnError()
  await supabase
    .from('pos_variations')
    .insert({ ...soda.variation, ...here })
    .throwOnError()
  await refresh()
})
afterEach(async () => {
  await goOnline()
  await endFaults()
  for (const table of ['inventory_movements', 'payments', 'payment_items', 'offline_shift_logs'])
    await safeExecuteQuery(`DELETE FROM ${table}`)
})
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

const endFaults = () => fetch(`${backend.url}/test/faults?user=${userId}`, { method: 'DELETE' })

const failWith = (status: number, path: string, times = 1) =>
  fetch(`${backend.url}/test/faults`, {
    method: 'POST',
    body: JSON.stringify({ user: userId, method: 'POST', path: `/rest/v1/${path}`, status, times }),
  })

/** Does something here while this device's clock shows the time. */
async function whenClockShows(time: string, work: () => Promise<unknown>) {
  jest.useFakeTimers({
    now: new Date(at(time)),
    doNotFake: ['nextTick', 'setImmediate', 'setTimeout', 'queueMicrotask'],
  })
  // Or the clock would be taken for one that has lost its time.
  kvStorage.remove('backend-clock')
  await work().finally(() => jest.useRealTimers())
}

const sell = (quantity: number, over: object = {}, ware = soda) =>
  storeOfflinePayment(aPayment({ user_id: userId, ...over }), [sodas(ware, quantity)])

const sells = (time: string, quantity: number) => () => whenClockShows(time, () => sell(quantity))

const edits = (time: string, fields: object) => () =>
  whenClockShows(time, () =>
    changeLocally(
      [
        {
          table: 'pos_variations',
          ids: [soda.variation.id],
          fields: { name: 'Regular', ...fields, updated_at: at(time) },
        },
      ],
      false,
    ),
  )

/** A count that is sent as an edit of the variation, as when the tracking of its stock begins. */
const counts = (time: string, stock_quantity: number) => edits(time, { stock_quantity })

const recounts = (time: string, counted: number) => () =>
  whenClockShows(time, async () => {
    await moveStock([
      { id: randomUUID(), variationId: soda.variation.id, type: 'recount', counted, at: at(time) },
    ])
    // It is sent in the background. A catalog that is read meanwhile has the stock of before.
    await movementsGo()
  })

const editedElsewhere = (time: string, fields: object) => async () =>
  supabase
    .from('pos_variations')
    .update({ ...fields, updated_at: at(time) })
    .eq('id', soda.variation.id)
    .throwOnError()

const movedElsewhere = (time: string, p_quantity_delta: number, p_counted?: number) => async () =>
  supabase
    .rpc('record_inventory_movement', {
      p_variation_id: soda.variation.id,
      p_movement_type: 'sale_deduction',
      p_occurred_at: at(time),
      p_quantity_delta,
      p_counted,
      p_client_movement_id: randomUUID(),
    })
    .throwOnError()
const soldElsewhere = (time: string, quantity: number) => movedElsewhere(time, -quantity)

const adjusts = (newStockQuantity: number) => () =>
  adjustVariationStock({
    variationId: soda.variation.id,
    newStockQuantity,
    userId,
    adjustmentType: 'recount',
    adjustmentAmount: 0,
    previousStock: 0,
  })

const movementsGo = () => syncPendingInventoryMovements(userId)

const stories = [
  {
    why: 'a sale after a count, the clock set back between',
    steps: [counts('10:30', 50), sells('09:31', 3)],
    ends: { stock_quantity: 47 },
  },
  {
    why: 'a count after a sale, the clock set back between',
    steps: [sells('10:30', 3), counts('09:31', 50)],
    ends: { stock_quantity: 50 },
  },
  {
    why: 'a later movement tries to go first',
    steps: [counts('10:30', 50), sells('10:30', 3), movementsGo],
    ends: { stock_quantity: 47 },
  },
  {
    why: 'an adjustment cannot take a later movement past the count',
    steps: [counts('10:30', 50), sells('10:31', 3), adjusts(20)],
    ends: { stock_quantity: 47 },
  },
  {
    why: 'an adjustment replaces a waiting count',
    steps: [counts('10:30', 50), adjusts(10)],
    ends: { stock_quantity: 10 },
  },
  {
    why: 'sales here and elsewhere add up',
    steps: [sells('10:05', 3), soldElsewhere('10:10', 2)],
    ends: { stock_quantity: 5 },
  },
  {
    why: 'stock stops at 0',
    steps: [sells('10:05', 8), soldElsewhere('10:10', 7)],
    ends: { stock_quantity: 0 },
  },
  {
    why: 'a later sale elsewhere overtakes a count',
    steps: [counts('10:05', 50), sells('10:06', 1), soldElsewhere('10:10', 2)],
    ends: { stock_quantity: 7 },
  },
  {
    why: 'a recount between two sales, the clock set back before each',
    steps: [sells('10:30', 3), recounts('10:00', 50), sells('09:31', 2)],
    ends: { stock_quantity: 48 },
  },
  {
    why: 'a recount has found what was sold elsewhere before it',
    steps: [soldElsewhere('10:05', 2), recounts('10:10', 8), sells('10:15', 1)],
    ends: { stock_quantity: 7 },
  },
  {
    why: 'a newer price elsewhere wins, the rest of the edit stands',
    steps: [edits('10:05', { price: 1100, barcode: '1' }), editedElsewhere('10:10', { price: 1200 })],
    ends: { price: 1200, barcode: '1' },
  },
  {
    why: 'a newer price here wins',
    steps: [edits('10:15', { price: 1100 }), editedElsewhere('10:10', { price: 1200 })],
    ends: { price: 1100 },
  },
  {
    why: 'a sale elsewhere drops no price',
    steps: [edits('10:05', { price: 1100 }), edits('10:06', { price: 1150 }), soldElsewhere('10:10', 2)],
    ends: { price: 1150, stock_quantity: 8 },
  },
  {
    why: 'a price that an edit only carried along undoes nothing',
    steps: [edits('10:15', { price: 1000, name: 'Small' }), editedElsewhere('10:10', { price: 1200 })],
    ends: { price: 1200, name: 'Small' },
  },
  {
    why: 'two prices, the clock set back between',
    steps: [edits('10:30', { price: 1100 }), edits('09:31', { price: 1150 })],
    ends: { price: 1150 },
  },
]

describe.each([{ first: 'a refresh' }, { first: 'the sending' }])('$first comes first', ({ first }) => {
  test.each(stories)('$why', async ({ steps, ends }) => {
    const readHere = () =>
      executeSelectQuery('SELECT * FROM pos_variations WHERE id = ?', [soda.variation.id])
    for (const step of steps) await step()
    if (first === 'a refresh') {
      expect((await refresh()).snapshot.items).toMatchObject([{ variations: [ends] }])
      expect(await readHere()).toMatchObject([ends])
    }
    await sync()
    expect((await supabase.from('pos_variations').select().eq('id', soda.variation.id)).data).toMatchObject([
      ends,
    ])
    await refresh()
    expect(await readHere()).toMatchObject([ends])
    expect(await executeSelectQuery("SELECT * FROM sync_queue WHERE status = 'pending'")).toEqual([])
  })
})

test('a sale elsewhere after a recount comes off it, and one before it does not, whenever they are heard of', async () => {
  await recounts('10:10', 8)()
  await soldElsewhere('10:20', 2)()
  await sync()
  await soldElsewhere('10:05', 3)()
  expect(await readStock(soda.variation.id)).toBe(6)
})

test('on a register whose clock is hours behind, a sale comes off a count made before it, and a count holds', async () => {
  const now = Date.now()
  const threeHoursAgo = new Date(now - 3 * 3_600_000).toISOString()
  await movedElsewhere(new Date(now - 60_000).toISOString(), 0, 8)()
  await whenClockShows(threeHoursAgo, async () => {
    // Any answer tells the time.
    await supabase.from('pos_units').select('id').limit(1).throwOnError()
    await sell(1)
  })
  await sync()
  expect(await readStock(soda.variation.id)).toBe(7)
  await recounts(threeHoursAgo, 5)()
  await sync()
  expect(await readStock(soda.variation.id)).toBe(5)
})

test.each([-30, 30])('with a clock that is %i hours off, sales and hours are of now', async (hours) => {
  const now = new Date()
  const { data: memberId } = await supabase.rpc('ensure_owner_team_member', { owner_user_id: userId })
  const reference = `OFF${hours}`
  await whenClockShows(new Date(+now + hours * 3_600_000).toISOString(), async () => {
    await supabase.from('pos_units').select('id').limit(1).throwOnError()
    const { id } = await teamService.clockIn(memberId!)
    await storeCashPaymentInfo({ amount: 1000, reference, cartItems: [sodas(soda, 1)], isMoneyTaken: true })
    await teamService.clockOut(id)
    expect(filterFromPreset('today')).toEqual(filterFromPreset('today', now))
  })
  await sync()
  const { data: sales } = await supabase.from('payments').select('created_at').eq('reference', reference)
  const { data: shifts } = await supabase
    .from('shift_logs')
    .select('clock_in_time, clock_out_time')
    .order('created_at', { ascending: false })
    .limit(1)
  const times = [...sales!, ...shifts!].flatMap((row) => Object.values(row))
  expect(times).toHaveLength(3)
  for (const time of times) expect(Math.abs(Date.parse(time!) - +now)).toBeLessThan(60_000)
})

test("an item's newer price on the backend is not overwritten either", async () => {
  const { id } = soda.item
  await changeLocally(
    [{ table: 'pos_items', ids: [id], fields: { price: 1100, updated_at: at('10:05') } }],
    false,
  )
  await supabase
    .from('pos_items')
    .update({ price: 1200, updated_at: at('10:10') })
    .eq('id', id)
  await sync()
  expect((await supabase.from('pos_items').select('price').eq('id', id)).data).toEqual([{ price: 1200 }])
})

describe('a sale that names records made offline', () => {
  async function sellToStrangers() {
    const links = { customer_id: randomUUID(), shift_log_id: randomUUID() }
    await insertRecord('customers', { id: links.customer_id, first_name: 'Asha', user_id: userId })
    const { data: team_member_id } = await supabase.rpc('ensure_owner_team_member', { owner_user_id: userId })
    const shiftLog = {
      id: links.shift_log_id,
      team_member_id,
      clock_in_time: at('08:00'),
      status: 'completed',
    }
    await writeTransaction((tx) => insertRows(tx, 'offline_shift_logs', [shiftLog]))
    const { id, ...fields } = { ...soda.variation, id: randomUUID(), name: 'Large' }
    await changeLocally([{ table: 'pos_variations', ids: [id], fields, isNew: true }], false)
    const sale = await sell(1, links, { ...soda, variation: { id, ...fields } })
    const read = async () =>
      (
        await supabase
          .from('payments')
          .select('customer_id, shift_log_id, payment_items(variation_id)')
          .eq('reference', sale.reference)
      ).data
    return { sale, read, linked: { ...links, payment_items: [{ variation_id: id }] } }
  }

  test.each(['customers', 'shift_logs', 'pos_variations'])(
    'gets its link after a 503 for %s',
    async (table) => {
      const { read, linked } = await sellToStrangers()
      // Customers go before each look at the tickets.
      await failWith(503, table, 9)
      await sync()
      expect(await read()).toHaveLength(1)
      expect(await read()).not.toEqual([linked])
      expect(await isSyncRunNeeded()).toBe(true)
      await endFaults()
      await sync()
      expect(await read()).toEqual([linked])
      expect(await isSyncRunNeeded()).toBe(false)
    },
  )

  test('gets its links when it was sent at once, before them', async () => {
    const { sale, read, linked } = await sellToStrangers()
    await sendSale(sale)
    await sync()
    expect(await read()).toEqual([linked])
  })

  test('is sent, and then left alone, although one of these records is refused for good', async () => {
    const { read, linked } = await sellToStrangers()
    await safeExecuteQuery("UPDATE offline_shift_logs SET location_id = 'no id'")
    await failWith(503, 'customers')
    await sync()
    await sync()
    expect(await read()).toEqual([{ ...linked, shift_log_id: null }])
    expect(await executeSelectQuery('SELECT sync_status FROM payments')).toEqual([{ sync_status: 'synced' }])
    expect(await syncPendingOfflinePayments(userId)).toMatchObject({ syncedPayments: 0 })
  })
})

test('sending sales stops after three answers of 503', async () => {
  for (let sale = 0; sale < 6; sale++) await sell(1)
  await failWith(503, 'rpc/sync_offline_payment', 6)
  await syncPendingOfflinePayments(userId)
  const tries = await executeSelectQuery<{ sync_attempts: number }>(
    'SELECT sync_attempts FROM payments ORDER BY id',
  )
  expect(tries.map(({ sync_attempts }) => sync_attempts)).toEqual([1, 1, 1, 0, 0, 0])
})
