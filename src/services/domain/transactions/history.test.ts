/*
 * Runs the sales history against a test backend and the device's own tables: reading pages,
 * merging them, renewing them after changes, and finding or changing one sale. Sales enter on the
 * backend through sellElsewhere or on the device through storeOnDevice, and what comes back is
 * compared, often by reference and order. The later tests cover who took a payment and the two
 * receipt pages. A new sign-in precedes each test, and the network and the device's sales are
 * reset after it.
 */
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { aPayment } from '@test/sales'
import { hire, type Shop, signInToShop, workAs } from '@test/shop'
import { aSoda, sodas, stockOnBackend, stockOnDevice } from '@test/soda'
import { aSoldLine, aTransaction, sellElsewhere } from '@test/transactions'
import { until } from '@test/until'

import { randomUUID } from 'node:crypto'

import { syncPendingOfflinePayments } from '@/services/domain/payments/offline-payment-sync'
import { storeCardPaymentInfo } from '@/services/domain/payments/record-sale'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'

import {
  changeTransaction,
  findTransaction,
  type HistoryFilter,
  mergeHistory,
  nextOffsetOf,
  readHistoryPage,
} from './history'
import { readChanges, withChanges } from './history-changes'
import { enrichPaymentsWithTeamMembers, resolvePaymentTeamMember } from './payment-team-member'
import { generateBriefReceipt, generateReceiptForPayment } from './reprints'

let shop: Shop
beforeEach(async () => {
  shop = await signInToShop()
})
afterEach(async () => {
  // A test may end offline, so the network returns first. Then the stored sales and their lines
  // go, so that none is left for the next test.
  await goOnline()
  for (const table of ['payments', 'payment_items']) await safeExecuteQuery(`DELETE FROM ${table}`)
})

/**
 * Unless overridden, this asks online for the whole shop, without a member or a search.
 */
const read = (over: Partial<HistoryFilter> = {}, offset = 0) =>
  readHistoryPage(
    { teamMemberId: null, locationId: shop.locationId, searchQuery: '', online: true, ...over },
    offset,
  )
const references = async (over?: Partial<HistoryFilter>) =>
  mergeHistory([await read(over)]).map(({ reference }) => reference)
/**
 * A null location passes the location filter of listDeviceSales, so these rows show up in any
 * shop. The given fields are spread last and win over the defaults.
 */
const storeOnDevice = (...sales: object[]) =>
  writeTransaction((tx) =>
    insertRows(
      tx,
      'payments',
      sales.map((sale) =>
        aPayment({
          user_id: shop.userId,
          location_id: null,
          team_member_id: null,
          callback_status: 'Success',
          ...sale,
        }),
      ),
    ),
  )

test('sales of the same moment are paged by twenty, none lost and none twice', async () => {
  await sellElsewhere(shop, ...Array.from({ length: 40 }, () => ({})))
  // The first page ends at 0 + 20, below the total of 40, so 20 is the next offset. The second
  // ends at 40, which leaves no next page.
  const pages = [await read(), await read({}, 20)]
  expect(pages.map(nextOffsetOf)).toEqual([20, undefined])
  expect(mergeHistory(pages)).toHaveLength(40)
})

test('pages with changes end where the next one begins', async () => {
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
  // Reference n is n + 10 minutes old: '0' is the newest at 10 minutes and '44' the oldest at 54.
  const old = Array.from({ length: 45 }, (_, n) => ({ reference: `${n}`, created_at: minutesAgo(n + 10) }))
  const ids = await sellElsewhere(shop, ...old)
  const scope = { teamMemberId: null, locationId: shop.locationId, searchQuery: '', online: true }
  const first = await read()
  // Sold between the pages, so that the second begins with the last one of the first.
  const [early] = await sellElsewhere(shop, { reference: 'early' })
  // With 'early' on top, offset 20 now falls on '19', which the first page already holds. The two
  // pages thus cover '0' to '38', with '19' twice.
  const pages = [first, await read({}, 20)]

  // At 15.5 minutes this belongs between '5' (15 minutes) and '6' (16 minutes).
  await sellElsewhere(shop, { reference: 'late', created_at: minutesAgo(15.5) })
  const move = (id: number, minutes: number) =>
    shop.client
      .from('payments')
      .update({ created_at: minutesAgo(minutes) })
      .eq('id', id)
      .throwOnError()
  // Moves in both directions: '3' drops out of the loaded range to the very end, and '44', which
  // was not loaded, rises near the top.
  await Promise.all([move(ids[3]!, 1000), move(ids[44]!, 1)])
  // Only 'early' is given by id. The other three must come from comparing versions, which
  // mayHaveMissed turns on.
  const changes = await readChanges(scope, pages, { ids: [early!], mayHaveMissed: true })
  expect(changes!.found.map(({ reference }) => reference).sort()).toEqual(['3', '44', 'early', 'late'])

  // The first page loses '3' and gains three sales, which makes 22. The second loses its repeated
  // '19', which makes 19. So the next offset is 41, and the page read there begins with '39'. '3'
  // is older than all that is loaded while more pages follow, so withChanges leaves it to that
  // page.
  const renewed = withChanges(pages, changes!)
  const next = nextOffsetOf(renewed.at(-1)!)!
  const whole = [...renewed, await read({}, next)].flatMap(({ payments }) =>
    payments.map((sale) => sale.reference),
  )
  const numbers = old.map(({ reference }) => reference).filter((one) => !['3', '44'].includes(one))
  expect(whole).toEqual(['early', '44', ...numbers.slice(0, 5), 'late', ...numbers.slice(5), '3'])
})

test('member, location and search narrow the list, and a search is plain text', async () => {
  const { id } = await hire('cashier')
  // As a pattern with wildcards, the search below would match 'other' too: % would cover ' x' and
  // _ the second 'a'. Only 'own' has these characters literally, and the capital A shows that case
  // is ignored.
  const [, other] = await sellElsewhere(
    shop,
    { reference: 'own', team_member_id: id, product: '5%, (a_b)' },
    { reference: 'other', product: '5 x, (aab)' },
    { reference: 'elsewhere', location_id: randomUUID() },
  )
  // This row names no member, so it is missing from the list of one member and present in that of
  // the shop.
  await storeOnDevice({ reference: 'waiting of another' })
  expect(await references({ teamMemberId: id })).toEqual(['own'])
  expect(await references()).toEqual(['other', 'own', 'waiting of another'])
  expect((await read({ searchQuery: '5%, (A_b' })).payments).toMatchObject([
    { teamMember: { preferred_name: 'Ada' } },
  ])
  // The sale exists but belongs to nobody, so asking for it as this member finds nothing.
  expect(await findTransaction(String(other), id)).toBeNull()
})

test('a sale is listed once: while it waits, when its answer was lost, and when it is sent', async () => {
  const soda = aSoda(shop.userId)
  // Both sides need the soda, because the item's name comes from the device's tables while the
  // sale waits and from the backend afterwards.
  await stockOnBackend(soda)
  await stockOnDevice(soda)
  await storeCardPaymentInfo({
    reference: 'A',
    amount: 2000,
    cartItems: [sodas(soda, 2)],
    isOnline: false,
    isMoneyTaken: true,
  })
  const listed = async () =>
    mergeHistory([await read()]).map(({ sync_status, items }) => [sync_status, items[0]?.itemName])
  expect(await listed()).toEqual([['pending', 'Soda']])
  await syncPendingOfflinePayments(shop.userId)
  // An undefined sync_status tells that the record is the backend's, since the device's own row
  // carries one.
  expect(await listed()).toEqual([[undefined, 'Soda']])
  // Puts the device's row back to waiting although the backend has the sale, as after a lost
  // answer. Both records share a key, and mergeHistory keeps the page's record over the waiting
  // one.
  await safeExecuteQuery("UPDATE payments SET sync_status = 'pending'")
  expect(await listed()).toEqual([[undefined, 'Soda']])
})

test('offline, what is pending here is listed, newest first', async () => {
  await storeOnDevice(
    { reference: 'unsent', created_at: '2025-01-01T10:00:00Z' },
    {
      reference: 'unpaid',
      created_at: '2025-01-02T10:00:00Z',
      sync_status: 'synced',
      payment_status: 'Pending',
    },
    { reference: 'settled', sync_status: 'synced' },
    { reference: 'elsewhere', location_id: randomUUID() },
  )
  goOffline()
  // 'unpaid' has been sent but still waits for its money, so it is listed, while 'settled' is not.
  // The search for 'x' matches neither reference: offline, the search is not applied.
  expect(await references({ online: false, searchQuery: 'x' })).toEqual(['unpaid', 'unsent'])
})

test('the id says where a sale lives, and a change of nothing fails', async () => {
  await storeOnDevice({ id: 7, reference: 'here' })
  const [id] = await sellElsewhere(shop, { reference: 'there' })
  await changeTransaction(7, { product: 'Changed' })
  expect(await findTransaction('7', null)).toMatchObject({ reference: 'here', product: 'Changed' })
  // The null product shows that the change to 7 stayed on the device.
  expect(await findTransaction(String(id), null)).toMatchObject({ reference: 'there', product: null })
  // Text that is not all digits is turned down before any read.
  expect(await findTransaction('7 or 1', null)).toBeNull()
  await expect(changeTransaction(id! + 1e6, { product: 'Changed' })).rejects.toThrow('Payment not found')
})

test.each([true, false])(
  'a payment is of the member it names, else of its shift (online: %s)',
  async (isOnline) => {
    const ben = await hire('manager', 'Ben')
    await workAs('cashier', 'Ada')
    const [shift] = await executeSelectQuery<{ id: string }>('SELECT id FROM offline_shift_logs')
    // The online look-up reads the shift from the backend, so the test waits until it has arrived
    // there.
    await until(async () => (await shop.read('shift_logs', shift))[0])
    // In order: a named member wins over the shift's, the shift's member fills in, an unknown
    // shift gives nobody, and so does a payment with neither.
    const payments = [
      { team_member_id: ben.id, shift_log_id: shift!.id },
      { shift_log_id: shift!.id },
      { shift_log_id: randomUUID() },
      {},
    ]
    if (!isOnline) goOffline()
    expect(
      (await enrichPaymentsWithTeamMembers(payments, isOnline)).map(({ teamMember }) => teamMember),
    ).toMatchObject([
      { preferred_name: 'Ben', job_role: { name: 'Manager' } },
      { preferred_name: 'Ada', job_role: { name: 'Cashier' } },
      null,
      null,
    ])
  },
)

test('a member whom the batch fails to read is asked for alone', async () => {
  const { id } = await hire('cashier')
  // The failed batch leaves the id among the missed ones, which listMembers then asks the team
  // service for one by one.
  await failNext(shop.userId, 'GET', 'team_members')
  expect(await resolvePaymentTeamMember({ team_member_id: id }, true)).toMatchObject({
    preferred_name: 'Ada',
  })
})

test('both pages name the business and escape every text, offline too', async () => {
  const { id } = await hire('cashier')
  const payment = aTransaction({
    reference: '<i>',
    team_member_id: id,
    items: [aSoldLine({ itemName: '<img src=x>' })],
  })
  goOffline()
  // Markup comes in by three ways: the reference, the item's name and the result of the money
  // formatter.
  const pages = [await generateReceiptForPayment(payment), await generateBriefReceipt(payment, () => '<u>')]
  for (const page of pages) {
    expect(page).toMatch(/olive kitchen/i)
    expect(page).toContain('&#60;img src=x&#62;')
    expect(page).not.toMatch(/<(img|i>|u>)/i)
  }
  expect(pages[0]).toContain('Ada')
})
