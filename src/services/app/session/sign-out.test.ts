/*
 * Fills the register's stores, key-value storage and local database, then checks what survives a
 * sign-out and who gets it back. A call of `clearAllCachedDataOnSignOut` plays the sign-out and
 * `takeOverRegister` the next sign-in. Several tests go from one owner to a second and back to the
 * first, because set-aside data must be hidden from the one and return to the other. The last two
 * make the wipe fail or race with a write, and expect that no cached user is left for an offline
 * start.
 */
import '@test/register-settings'

import { randomUUID } from 'node:crypto'

import type { User } from '@supabase/supabase-js'

import { assignPrinter } from '@test/assign-printer'
import { startPrinter } from '@test/printer'
import { aPayment } from '@test/sales'
import { until } from '@test/until'
import { KitchenAutoPrinter } from '@/services/domain/printing/kitchen-auto-printer'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { insertPayment } from '@/services/platform/database/offline-payments'
import { writeTransaction } from '@/services/platform/database/transaction'
import { asyncStore } from '@/services/platform/device/async-store'
import { alertQueue } from '@/services/platform/device/alert-queue'
import { secureStore } from '@/services/platform/device/secure-store'
import {
  fastStorage,
  kvStorage,
  persistedStoreStorage,
  scopedStorageKey,
} from '@/services/platform/kv-storage'
import { getAuthDataFromSQLite, storeAuthDataInSQLite } from '@/services/platform/offline-auth'
import { queryClient } from '@/services/platform/query-client'
import { useAppStore } from '@/store/useAppStore'
import { useAuthStore } from '@/store/useAuthStore'
import { useExpenseStore } from '@/store/useExpenseStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { usePrintJobsStore } from '@/store/usePrintJobsStore'
import { listSplits, useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useTeamStore } from '@/store/useTeamStore'
import { useTicketStore } from '@/store/useTicketStore'
import { useTransactionStore } from '@/store/useTransactionStore'
import type { CartLine } from '@/types/cart'
import type { Location } from '@/types/location'

import { clearAllCachedDataOnSignOut, takeOverRegister } from './sign-out'

/**
 * The first test changes a value in each of these and later compares them with their initial
 * state. A store added here needs such a change too, or the comparison proves nothing.
 */
const stores = [
  useTeamStore,
  useLocationStore,
  useAppStore,
  usePOSDataStore,
  useTicketStore,
  useTransactionStore,
  useSplitPaymentStore,
  useExpenseStore,
]

/**
 * Keys that must survive the wipe. The last one contains a user and a location, so a key is not
 * account data merely because an id occurs in it.
 */
const settingsOfTheDevice = ['payment-preferences', 'themeMode', 'pos_startup_cache_manifest:ali:harbour']

/**
 * Names the tables that hold at least one row. The list comes from the schema itself, so a table
 * added later is checked without a change here.
 */
const readFilledTables = async () => {
  const tables = await executeSelectQuery<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT GLOB 'sqlite_*'",
  )
  const isFilled = async ({ name }: { name: string }) =>
    (await executeSelectQuery(`SELECT 1 FROM "${name}" LIMIT 1`)).length > 0
  // `Promise.all` keeps the order of `tables`, which lets the filter below match results by index.
  const filled = await Promise.all(tables.map(isFilled))
  return tables.filter((_, index) => filled[index]).map(({ name }) => name)
}

beforeEach(() => {
  for (const method of ['log', 'warn'] as const) jest.spyOn(console, method).mockImplementation()
  // The queue outlives a single test, and the expectations below compare its whole content.
  alertQueue.setState({ alerts: [] })
})
afterEach(() => jest.restoreAllMocks())

test('nothing of the account stays but its unsent sales, and the device keeps its settings', async () => {
  useTeamStore.setState({ clockGateHasTeamMembers: true })
  useLocationStore.setState({ currentLocation: { id: 'harbour' } as Location })
  useAppStore.getState().addRecentItem({ id: 'chapati' })
  useAppStore.getState().setSearchQuery('chapati')
  usePOSDataStore.setState({ itemsCount: 12 })
  useTicketStore.setState({ activeKitchenStatus: 'completed' })
  useTransactionStore.setState({ searchQuery: '0712' })
  const results = [{ amount: 40, paymentType: 'Cash Payment', paymentMethod: 'Cash' }]
  // Of 90 due, 40 has been paid. That is the 40.00 the alert must name, and 'ali' is the user
  // under whom the unfinished payment must be stored.
  const split = { checkoutSessionId: '1', recoveryUserId: 'ali', recoveryLocationId: 'harbour' }
  useSplitPaymentStore.setState({ ...split, totalAmount: 90, results })
  useExpenseStore.setState({ expenseFilter: 'overdue' })
  const scoped = [
    scopedStorageKey('checkout-recovery', 'ali', 'harbour'),
    scopedStorageKey('cart-recovery', 'bea'),
  ]
  for (const key of [...settingsOfTheDevice, ...scoped, 'cached_user', 'migrated:cached_user'])
    fastStorage.set(key, '1')
  for (const key of ['cached_user', 'saved_printers']) await asyncStore.setItem(key, '1')
  queryClient.setQueryData(['profile'], { username: 'ali' })
  // Puts a row into the database, so that the check of the filled tables at the end has something
  // to find gone.
  await writeTransaction((tx) => insertPayment(tx, aPayment()))

  // A copy that cannot be removed holds up nothing else.
  const removeItem = jest.spyOn(persistedStoreStorage, 'removeItem')
  // Rejects a single time; the removals after it work normally.
  removeItem.mockRejectedValueOnce(new Error('The store is closed'))
  // Two sign-outs overlap on purpose. Both must succeed, and the single record and single alert
  // expected below show that the split is not booked twice.
  const wipes = [clearAllCachedDataOnSignOut(queryClient), clearAllCachedDataOnSignOut(queryClient)]
  expect(await Promise.all(wipes)).toEqual([true, true])

  // The money of half a split is not forgotten.
  const unfinished =
    "SELECT 1 FROM unsent_records WHERE row ->> 'payment_status' = 'Unfinished' AND user_id = 'ali'"
  expect(await executeSelectQuery(unfinished)).toHaveLength(1)
  expect(alertQueue.getState().alerts).toMatchObject([{ message: expect.stringMatching(/40\.00 was taken/) }])
  for (const store of stores) expect(store.getState()).toEqual(store.getInitialState())
  // `account_stores` is the one key that may remain beside the settings. Both sides are sorted
  // because the order of keys does not matter.
  expect(fastStorage.getAllKeys().sort()).toEqual([...settingsOfTheDevice, 'account_stores'].sort())
  expect(await asyncStore.getItem('cached_user')).toBeNull()
  expect(await asyncStore.getItem('saved_printers')).toBe('1')
  expect(queryClient.getQueryCache().getAll()).toEqual([])
  expect(await readFilledTables()).toEqual(['unsent_records'])
})

test('what was paid towards an open ticket waits there for its owner alone', async () => {
  const { startByAmount, commitCurrentPart, hydrateRecovery } = useSplitPaymentStore.getState()
  const [asha, bea] = [randomUUID(), randomUUID()]
  await takeOverRegister(asha, queryClient)
  useAuthStore.getState().setUser({ id: asha } as User)
  useLocationStore.setState({ currentLocation: { id: 'harbour' } as Location })
  // Pays 40 of 90 for a cart line that belongs to a ticket. The split in the first test has no
  // such line and ends in an alert instead.
  startByAmount(90, 40, { cartItems: [{ ticketId: 'cake' }] as CartLine[] })
  commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash' })

  const found = []
  // The stranger comes first: Bea must find nothing, and her stay must not use up what waits for
  // Asha.
  for (const userId of [bea, asha]) {
    await clearAllCachedDataOnSignOut(queryClient)
    expect(listSplits()).toEqual([])
    await takeOverRegister(userId, queryClient)
    found.push(hydrateRecovery(userId, 'harbour'))
  }
  // Bea's false comes before Asha's true, and the alerts stay empty because this money still waits
  // with its ticket.
  expect([found, alertQueue.getState().alerts]).toEqual([[false, true], []])
  expect(useSplitPaymentStore.getState().waiting).toMatchObject([
    { totalAmount: 90, results: [{ amount: 40 }] },
  ])
})

test.each([
  { note: 'damaged', text: '\u0007{x' },
  { note: 'emptied', text: '' },
])(
  'unsent records come back to their owner alone, even when the note of who that is was $note',
  async ({ text }) => {
    const [asha, bea] = [randomUUID(), randomUUID()]
    // This row names Asha as owner of the catalog, from which `findPreviousOwner` can tell whose
    // data this is when the note is no valid id.
    await safeExecuteQuery(
      `INSERT INTO catalog_generations VALUES ('harbour', ?, 'g', 1, 'c', '2026-01-01', 0, 0, 0, 0, 0, 0, NULL)`,
      [asha],
    )
    await safeExecuteQuery(
      `INSERT INTO offline_clock_events (id, team_member_id, action, event_time) VALUES (?, 'neema', 'in', '2026-01-01')`,
      [randomUUID()],
    )
    // Signs the user in and tells whether the clock event is back in its own table. While set
    // aside for somebody else, it is not there.
    const isThereFor = async (userId: string) => {
      await takeOverRegister(userId, queryClient)
      return (await readFilledTables()).includes('offline_clock_events')
    }
    // Asha is found through the catalog and is also the one signing in, so nothing is wiped and
    // the event stays where it is.
    kvStorage.setString('data_owner', text)
    expect(await isThereFor(asha)).toBe(true)
    // Spoiled again, because the takeover just before has written a valid id. Bea now differs from
    // the owner found, so the event is set aside.
    kvStorage.setString('data_owner', text)
    expect(await isThereFor(bea)).toBe(false)
    // The note is left alone this time: it names Bea, whose data is wiped before Asha's event is
    // restored.
    expect(await isThereFor(asha)).toBe(true)
  },
)

test('a kitchen ticket that waits for its printer comes out for its own business only', async () => {
  const kitchen = await startPrinter('Kitchen')
  await assignPrinter(kitchen.record)
  // Keeps the printer from finishing jobs, so they pile up until `load()` is called without a
  // number.
  kitchen.load(0)
  const [asha, bea] = [randomUUID(), randomUUID()]
  const order = (ticketName: string) =>
    KitchenAutoPrinter.printForNewTicket([{ name: 'Burger' }], { ticketId: randomUUID(), ticketName })
  const listWaiting = () => usePrintJobsStore.getState().jobs.map(({ title }) => title.split(' - ')[0])
  // The optional group tells the two tickets of Asha apart: "Of Asha, late" is matched whole, not
  // cut at the comma.
  const listPrinted = () => kitchen.jobs.map((job) => /Of \w+(, late)?/.exec(job)?.[0])

  await takeOverRegister(asha, queryClient)
  await order('Of Asha')
  await clearAllCachedDataOnSignOut(queryClient)
  // A sale that was still being recorded during the sign-out
  await order('Of Asha, late')
  // Both stay until another business signs in: the guests still want their food.
  expect(listWaiting()).toEqual(['Of Asha', 'Of Asha, late'])

  await takeOverRegister(bea, queryClient)
  await order('Of Bea')
  expect(listWaiting()).toEqual(['Of Bea'])
  kitchen.load()
  await until(async () => listWaiting().length === 0)
  expect(listPrinted()).toEqual(['Of Bea'])

  await takeOverRegister(asha, queryClient)
  // Asha orders nothing new here. Her takeover alone must release her two waiting tickets, which
  // with Bea's makes three.
  await until(async () => kitchen.jobs.length === 3)
  expect(listPrinted()).toEqual(['Of Bea', 'Of Asha', 'Of Asha, late'])
  await kitchen.switchOff()
})

describe('the next start without a network does not open as the owner who signed out', () => {
  test('when the database could not be emptied', async () => {
    jest.spyOn(console, 'error').mockImplementation()
    await storeAuthDataInSQLite({ id: 'ali' })
    await writeTransaction((tx) => insertPayment(tx, aPayment()))
    // Makes the setting aside of the payment fail, and with it the wipe, which must then leave the
    // payment in its table.
    await safeExecuteQuery(
      `CREATE TRIGGER full BEFORE INSERT ON unsent_records BEGIN SELECT RAISE(FAIL, 'disk is full'); END`,
    )
    const isEmptied = await clearAllCachedDataOnSignOut(queryClient)
    // Dropped before the expectations, so a failing one does not leave the trigger behind.
    await safeExecuteQuery('DROP TRIGGER full')

    expect(isEmptied).toBe(false)
    expect(await readFilledTables()).toContain('payments')
    expect(await getAuthDataFromSQLite()).toBeNull()
  })

  test('when a renewed session was still being stored', async () => {
    await storeAuthDataInSQLite({ id: 'ali' })
    // The secure store answers only when the tables are empty.
    const emptied = new Promise<void>((resolve) => {
      // The log line serves as the signal that the tables are empty, so its text must match the
      // wipe's message exactly. `console.log` is already a mock from `beforeEach`.
      jest.mocked(console.log).mockImplementation((line) => {
        if (line === '[Database] All offline database data cleared') resolve()
      })
    })
    jest.spyOn(secureStore, 'setItem').mockReturnValue(emptied)
    // Not awaited here: it cannot finish before the wipe has begun, and waiting for it now would
    // block the test for good.
    const storing = storeAuthDataInSQLite({ id: 'ali' }, { access_token: 'renewed' })

    await Promise.all([clearAllCachedDataOnSignOut(queryClient), storing])
    expect(await getAuthDataFromSQLite()).toBeNull()
  })
})
