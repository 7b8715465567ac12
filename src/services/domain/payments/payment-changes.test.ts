/*
 * Exercises what happens to a payment after its sale: backdating, edits by reference, repayments,
 * listing and gateway records. Each test signs in a new owner, sells through `sell`, changes the
 * sale on the backend or on the device, and mostly checks the result with `read`, which asks the
 * backend. A change made on the device gets there only through `syncPendingOfflinePayments`, so
 * that call stands between the change and the check. Afterwards the device's payment tables are
 * emptied for the next test.
 */
import { failNext, goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'
import { startStandIn } from '@test/http-stand-in'
import { aSoda, sodas, stockOnBackend, stockOnDevice } from '@test/soda'

import { createHash, randomUUID } from 'node:crypto'

import { settings } from '@/constants/settings'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'

import { getCreditSaleById, getCreditSales, updateCreditSalePayment } from './credit-sales'
import {
  getPaymentResponse,
  insertPaymentRequest,
  storePaymentCallback,
  storePaymentInfo,
  storePaymentReconciliation,
} from './gateway-records'
import { syncPendingOfflinePayments } from './offline-payment-sync'
import { updatePaymentCreationDate, updatePaymentRecord } from './payment-changes'
import { getTeamMemberPayments, getUserPayments } from './payment-history'
import { formatDate, generateUniqueReference } from './payment-record'
import { type CreditSale, storeCreditSalePayment } from './record-sale'
import { getMobilePaymentProvider, reconcilePayment } from './tanzanian-gateway'

let owner: string
beforeEach(async () => {
  owner = await signInNewOwner()
  openShop()
})
// The order matters: a test may end offline, and sales still waiting need the connection and their
// own owner to be sent. Deleting comes last, so that no row is left to wait under the next owner.
afterEach(async () => {
  await goOnline()
  await syncPendingOfflinePayments(owner)
  for (const table of ['payments', 'payment_items']) await safeExecuteQuery(`DELETE FROM ${table}`)
})

/**
 * An unpaid credit sale of 1000 under a fresh reference. `over` is spread last, so a test can
 * replace any of these values.
 */
const sell = (over: Partial<CreditSale> = {}) =>
  storeCreditSalePayment({
    amount: 1000,
    amountPaid: 0,
    customerId: '',
    reference: generateUniqueReference(),
    ...over,
  })
/**
 * `single()` fails on no row and on several, so each read also checks that the sale was stored
 * exactly once.
 */
const read = async (reference: string) =>
  (await supabase.from('payments').select().eq('reference', reference).single().throwOnError()).data
const lastYear = '2025-03-05T10:00:00.000Z'
/**
 * The backend may write the same instant with an offset instead of `Z`; going through `Date` makes
 * the strings comparable.
 */
const readDate = async (reference: string) => new Date((await read(reference)).created_at).toISOString()

test.each([true, false])(
  'payments are listed newest first, with named lines (online: %s)',
  async (isOnline) => {
    const soda = aSoda(owner)
    await stockOnBackend(soda)
    await stockOnDevice(soda)
    const teamMemberId = randomUUID()
    const first = await sell({ cartItems: [sodas(soda, 1)], attribution: { teamMemberId } })
    const second = await sell()
    const listedFirst = {
      reference: first.reference,
      items: [{ itemName: 'Soda', variationName: 'Regular' }],
    }
    // `toMatchObject` on an array also checks its length and order, so the later sale must come
    // first and nothing else may be listed.
    expect(await getUserPayments(isOnline)).toMatchObject([
      { reference: second.reference, items: [] },
      listedFirst,
    ])
    expect(await getTeamMemberPayments(teamMemberId, isOnline)).toMatchObject([listedFirst])
  },
)

// A sale does exist, so the empty list is the answer to a failed read and not to a shop without
// sales.
test('a list that cannot be read is empty', async () => {
  await sell()
  goOffline()
  expect(await getUserPayments()).toEqual([])
})

test('a backdated sale is announced, and keeps its date when its copy here is sent again', async () => {
  const { id, reference } = await sell()
  // The listener has to be in place before the change, because the event is emitted once, 500 ms
  // after it.
  const announced = new Promise((resolve) => appEvents.on('TRANSACTION_UPDATED', resolve))
  await updatePaymentCreationDate(id, lastYear)
  // Passing `false` edits only the device's copy, which makes it pending again. If that copy still
  // had the old date, the sync would put it back on the backend.
  await updatePaymentRecord(reference, { response_desc: 'Noted' }, false)
  await syncPendingOfflinePayments(owner)
  expect([await readDate(reference), (await read(reference)).response_desc]).toEqual([lastYear, 'Noted'])
  expect(await announced).toMatchObject({ paymentId: id })
})

test.each([true, false])(
  'a sale that waits here is sent with its new date (online: %s)',
  async (isOnline) => {
    // Sold offline, the sale has a local id, so its date is changed on the device in both cases.
    // Online, a send is also started without being awaited; the sync below makes sure that the
    // sale has arrived.
    const { id, reference } = await sell({ isOnline: false })
    await updatePaymentCreationDate(id, lastYear, isOnline)
    await syncPendingOfflinePayments(owner)
    expect(await readDate(reference)).toBe(lastYear)
  },
)

test.each([
  { id: 19_999_999_999, isOnline: true },
  { id: 19_999_999_999, isOnline: false },
  { id: 77, isOnline: true },
  { id: 77, isOnline: false },
])('backdating that changes no row fails: %j', async ({ id, isOnline }) => {
  // No sale is made here, so neither id belongs to a row. Any error will do: a backend id is
  // refused offline for want of a connection, the other cases for want of a payment.
  await expect(updatePaymentCreationDate(id, lastYear, isOnline)).rejects.toThrow()
})

test('a change arrives although the clock was set back since the sale', async () => {
  const { reference } = await sell({ isOnline: false })
  // Puts the stored time one hour (3,600,000 ms) ahead, so the edit below happens at an earlier
  // clock time than the one already sent. A rule that took only newer times would drop it.
  await safeExecuteQuery('UPDATE payments SET updated_at = ?', [
    new Date(Date.now() + 3_600_000).toISOString(),
  ])
  await syncPendingOfflinePayments(owner)
  await updatePaymentRecord(reference, { created_at: lastYear }, false)
  await syncPendingOfflinePayments(owner)
  expect(await readDate(reference)).toBe(lastYear)
})

test('a reference is matched as it is written, wherever its payment lies', async () => {
  const { reference } = await sell({ reference: "O'Neil", isOnline: false })
  const change = { response_order_id: 'O-1' }
  // Pasted into the SQL text, this reference would match every row. Compared as a plain value it
  // matches none, which offline gives `false` and not an error.
  expect(await updatePaymentRecord("x' OR '1'='1", change, false)).toBe(false)
  await expect(updatePaymentRecord('unknown', change)).rejects.toThrow('Payment not found')
  // The sale is still only on the device. The online attempt finds nothing on the backend and
  // falls through to the local row.
  expect(await updatePaymentRecord(reference, change)).toBe(true)
  await syncPendingOfflinePayments(owner)
  for (const isOnline of [true, false]) {
    const response = { order_id: 'O-1', amount: 1000, response_code: 0, source: 'CREDIT_SALE' }
    expect(await getPaymentResponse(reference, isOnline)).toMatchObject(response)
    expect(await getPaymentResponse('unknown', isOnline)).toBeNull()
  }
})

// Each case starts from a debt of 1000. Paying 400 and then 600 leaves 600 and then 0, which turns
// the status from partial to paid. Paying 1200 leaves a balance of 0, not -200, while
// `amount_paid` keeps the full 1200.
test.each([
  { paid: [0], payment_status: 'unpaid', callback_status: 'Pending', balance: 1000 },
  { paid: [400], payment_status: 'partial', callback_status: 'Pending', balance: 600 },
  { paid: [400, 600], payment_status: 'paid', callback_status: 'Success', balance: 0 },
  { paid: [1200], payment_status: 'paid', callback_status: 'Success', balance: 0 },
])('repayments of $paid', async ({ paid, balance, ...statuses }) => {
  const { id } = await sell({ customerNote: 'Friday' })
  // One after the other, since each repayment builds on the total that the one before has stored.
  for (const amount of paid) await updateCreditSalePayment(id, amount)
  // The history opens with the sale's own `no_payment` entry, and each repayment adds one behind
  // it, even one of 0. The customer's note has to survive every rewrite of the metadata.
  expect(await getCreditSaleById(id)).toMatchObject({
    ...statuses,
    response_desc: `Credit sale - Balance: ${balance}`,
    provider_metadata: {
      amount_paid: paid.reduce((sum, amount) => sum + amount),
      balance_due: balance,
      customer_note: 'Friday',
      payment_history: [
        { method: 'no_payment' },
        ...paid.map((amount) => ({ amount, method: 'cash', note: '' })),
      ],
    },
  })
  // A settled sale drops out of the plain list; passing `true` as the second argument keeps it in.
  for (const isOnline of [true, false]) {
    expect(await getCreditSales(isOnline)).toHaveLength(balance > 0 ? 1 : 0)
    expect(await getCreditSales(isOnline, true)).toHaveLength(1)
  }
})

test('repayments on the device add up, on the sale of that reference alone', async () => {
  const other = await sell()
  const { id, reference } = await sell()
  // The second repayment must see the first one on the device: 300 + 200 gives 500 paid and 500
  // due. The other sale, made just before, must stay at 0.
  await updateCreditSalePayment(id, 300, 'cash', '', false)
  await updateCreditSalePayment(id, 200, 'cash', '', false)
  await syncPendingOfflinePayments(owner)
  expect((await read(reference)).provider_metadata).toMatchObject({ amount_paid: 500, balance_due: 500 })
  expect((await read(other.reference)).provider_metadata).toMatchObject({ amount_paid: 0 })
})

test('every repayment that is reported as booked is booked', async () => {
  const { id, reference } = await sell()
  // Two repayments race, and either may be refused. What counts is that the stored total agrees
  // with the successes: one gives 100, two give 200. Two successes with only 100 stored would be a
  // lost repayment.
  const outcomes = await Promise.allSettled([100, 100].map((amount) => updateCreditSalePayment(id, amount)))
  const booked = outcomes.filter(({ status }) => status === 'fulfilled').length
  await expect(updateCreditSalePayment(id, -50)).rejects.toThrow('valid amount')
  await failNext(owner, 'GET', 'payments')
  await expect(updateCreditSalePayment(id, 50, 'cash', '', false)).rejects.toThrow('Payment not found')
  expect(booked).toBeGreaterThan(0)
  // The refused -50 and 50 must leave no trace in this total.
  expect((await read(reference)).provider_metadata).toMatchObject({ amount_paid: booked * 100 })
})

test('records that a caller has built are saved and sent like any sale', async () => {
  const payment = {
    amount: 5,
    api_source: 'TERMINAL',
    payment_method: 'cash',
    payment_status: 'completed',
  } as const
  // Offline, a card payment is turned down with `null`, while the cash payment after it is kept.
  // That is why A is missing from the list below.
  expect(await insertPaymentRequest({ ...payment, reference: 'A', payment_method: 'card' }, false)).toBeNull()
  await insertPaymentRequest({ ...payment, reference: 'B' }, false)
  // The sending call fails once, so C is expected to stay on the device and to arrive with the
  // next sync.
  await failNext(owner, 'POST', 'rpc/sync_offline_payment')
  expect(await storePaymentInfo({ ...payment, reference: 'C' })).toMatchObject({
    reference: 'C',
    isLocal: true,
  })
  await syncPendingOfflinePayments(owner)
  // B was handed over as completed but is listed as pending with an offline note; C keeps the
  // status it was given.
  expect(await getUserPayments()).toMatchObject([
    { reference: 'C', payment_status: 'completed' },
    {
      reference: 'B',
      payment_status: 'pending',
      response_desc: 'Offline payment - will be processed when online',
    },
  ])
  await storePaymentCallback({ reference: 'C' })
  await storePaymentReconciliation({ reference: 'C' })
  // The callers passed only a reference, so the owner's id must have been filled in on the way.
  for (const table of ['payment_callbacks', 'payment_reconciliations'] as const)
    expect((await supabase.from(table).select()).data).toMatchObject([{ reference: 'C', user_id: owner }])
})

// Three digits are enough to tell the network, two are not. A number that starts with the country
// code 255 is not recognised.
test.each([
  ['0754210336', { name: 'Mpesa', id: 1 }],
  ['073', { name: 'TTCL', id: 5 }],
  ['07', undefined],
  ['255754210336', undefined],
])('the Tanzanian network of %s', (number, network) => {
  expect(getMobilePaymentProvider(number)).toEqual(network)
})

test("a reconciliation carries the day's digest", async () => {
  const api = await startStandIn(() => ({ body: { matched: true } }))
  settings.paymentApiBaseUrl = api.url
  expect(await reconcilePayment('R-1', 'duka')).toEqual({ matched: true })
  // The digest is worked out here independently, over the user, a bar and today's date as
  // `formatDate` writes it.
  const hash = createHash('md5')
    .update(`duka|${formatDate(new Date())}`)
    .digest('hex')
  expect(api.requests).toMatchObject([{ path: '/reconcile', json: { reference: 'R-1', user: 'duka', hash } }])
  // A refusal by the gateway must reach the caller as an error with its status, not as a result.
  api.answerWith(() => ({ status: 503 }))
  await expect(reconcilePayment('R-1', 'duka')).rejects.toThrow('Reconciliation failed with status 503')
  await api.close()
})
