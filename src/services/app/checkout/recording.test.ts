/*
 * Runs payments through `createRecording` and checks what becomes of the cart, the split, the
 * alerts, the device's stock and the sales on the backend. `open` stores a hand-over, starts a
 * recording for it and returns functions that wait for its progress. Since the work goes on in the
 * background, tests wait for a state before they compare rows. The later groups imitate an app
 * that has ended by changing the run mark in storage, then call `takeUpPayments`. The split store,
 * policy store and alert queue are shared by the tests, so what one leaves there can reach the
 * next.
 */
import { failNext, goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { createCart } from '@/services/domain/cart/cart-store'
import { syncPendingOfflinePayments } from '@/services/domain/payments/offline-payment-sync'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { getLocalVariationStock } from '@/services/platform/database/stock'
import { writeTransaction } from '@/services/platform/database/transaction'
import { alertQueue, answerAlert, queueAlert } from '@/services/platform/device/alert-queue'
import { fastStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import { supabase } from '@/services/platform/supabase'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { anItem, aVariation } from '@test/catalog'
import { aSoda, type Soda, sodas, stockOnBackend, stockOnDevice } from '@test/soda'
import { until } from '@test/until'
import { takeUpPayments } from './cut-off-payments'
import type { PaymentSuccessParams } from './payment-success-params'
import type { Progress } from './progress'
import { createRecording } from './recording'
import { findHandOver, saveHandOver, type StoredHandOver } from './stored-hand-over'

let owner: string
let soda: Soda
const leave = jest.fn()
/**
 * This state is taken once, so the tests use its functions and not its fields. A field such as
 * `isActive` needs a fresh `getState()`, because zustand replaces the state object when it
 * changes.
 */
const split = useSplitPaymentStore.getState()

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  leave.mockClear()
  // Some tests lock the terminal, and the store outlives them, so the policy is opened again
  // before each test.
  usePosRuntimePolicyStore.setState((state) => ({
    decision: { ...state.decision, mode: 'online-verified' },
    terminalLocked: false,
  }))
  // `readSales` has no filter and the clean-up below empties tables on the device, so the row
  // counts rest on each test having an owner of its own.
  owner = await signInNewOwner()
  openShop()
  soda = aSoda(owner)
  await stockOnBackend(soda)
  await stockOnDevice(soda)
})
afterEach(async () => {
  split.reset()
  for (const table of ['payments', 'payment_items', 'inventory_movements'])
    await safeExecuteQuery(`DELETE FROM ${table}`)
  await goOnline()
})

const tea = anItem({ variations: [aVariation({ track_stock: false })] })

/** The line that is paid, by what it shares with the tea in the cart. */
const paidLines = {
  'the line in the cart': ({ id, entryId, saleId }: CartLine) => ({ id, entryId, saleId }),
  'another item': () => ({ id: 'soda' }),
  'the same item, rung up earlier': ({ id }: CartLine) => ({ id, entryId: 'earlier' }),
}

interface Opening extends PaymentSuccessParams {
  quantity?: number
  /** Units of tea. */
  inCart?: number
  paid?: keyof typeof paidLines
  again?: StoredHandOver
}

/** The screen opens for two sodas that are being paid. */
function open({ quantity = 2, inCart = 1, paid = 'the line in the cart', again, ...params }: Opening = {}) {
  const cart = createCart()
  cart.getState().addItem(tea, undefined, inCart)
  // The paid line is a soda for stock and price, but the later spread gives it the ids of the tea
  // line. That decides whether the tea counts as paid: two paid units take away a line of one tea,
  // and leave three of five.
  const handedOver = {
    amount: '2000',
    paymentType: 'Cash Payment',
    paymentMethod: 'Cash',
    pending: '1',
    ...params,
    cartItems: JSON.stringify([{ ...sodas(soda, quantity), ...paidLines[paid](cart.getState().items[0]!) }]),
  }
  // With `again`, nothing new is stored: the recording gets the same hand-over, and `params` and
  // `quantity` have no effect.
  const handOver = again ?? findHandOver(saveHandOver(handedOver))!
  const recording = createRecording(handOver, { cart, router: { dismissTo: leave }, alert: queueAlert })
  const close = recording.show()
  const recorded = () => until(async () => recording.progress.getState().sale)
  // Stricter than `recorded`, which is content with a local payment or none. A split part in the
  // middle has a null payment, so this wait would not end for it.
  const sent = () =>
    until(async () => {
      const { sale } = recording.progress.getState()
      return sale?.payment?.isLocal === false ? sale : undefined
    })
  const isAt = (step: Progress['step']) => until(async () => recording.progress.getState().step === step)
  return { cart: cart.getState, handOver, close, isAt, recorded, sent }
}

const readSales = async () => {
  const columns = '*, payment_items(quantity), payment_parts(amount), receipts(receipt_type, receipt_data)'
  return (await supabase.from('payments').select(columns).throwOnError()).data
}

/** Answers the alert that comes, and tells what it said. */
async function answer(label: string) {
  const alert = await until(async () => alertQueue.getState().alerts[0])
  answerAlert(
    alert.id,
    alert.buttons.find(({ text }) => text === label)!,
  )
  return `${alert.title}: ${alert.message}`
}

test('a cash sale is recorded with its receipt, and its goods leave the cart', async () => {
  const { cart, recorded } = open({ customerName: 'Neema' })
  const { reference } = await recorded()
  expect(cart().items).toEqual([])
  // The receipt is saved after the payment, so the rows are compared once it is there. The cart
  // needs no such wait: it is empty as soon as the sale shows in the progress.
  await until(async () => (await readSales())[0]?.receipts.length)
  expect(reference).toMatch(/^REZ/)
  expect(await readSales()).toMatchObject([
    {
      reference,
      amount: 2000,
      payment_method: 'cash',
      response_desc: 'Amount tendered: 2000, Change: 0',
      payment_items: [{ quantity: 2 }],
      receipts: [{ receipt_type: 'standard', receipt_data: { customer_info: { name: 'Neema' } } }],
    },
  ])
})

test('what was not paid in cash is recorded as what it was', async () => {
  await open({ paymentType: 'Cheque', paymentMethod: 'Cheque' }).sent()
  expect(await readSales()).toMatchObject([{ payment_method: 'cheque', payment_items: [{ quantity: 2 }] }])
})

test('however often the screen opens for a payment, it is one sale', async () => {
  const first = open()
  const again = first.handOver
  // Two screens record the same hand-over at once here. The next opening reads it back from
  // storage with its outcome, and the last one uses the object from before the recording, which
  // has no outcome and goes through the whole recording again.
  const [sale, same] = await Promise.all([first.sent(), open({ again }).sent()])
  const reloaded = await open({ again: findHandOver(again.id)! }).recorded()
  const withoutOutcome = await open({ again }).sent()
  expect([same, reloaded, withoutOutcome]).toEqual([sale, sale, sale])
  expect(await readSales()).toHaveLength(1)
})

test('a receipt record that a reload cut off is saved afterwards', async () => {
  const payment = await storeCashPaymentInfo({ amount: 2000, reference: 'REZ1' })
  const sale = { payment, reference: 'REZ1', amount: 2000, paymentMethod: 'Cash' }
  const handOver = findHandOver(saveHandOver({}))!
  // The payment is on the backend already, as a receipt record requires, and the outcome says that
  // the sale is done. What is left to do is the receipt.
  open({ again: { ...handOver, outcome: { step: 'recorded', sale } } })
  await until(async () => (await readSales())[0]?.receipts.length)
  expect(await readSales()).toMatchObject([{ receipts: [{ receipt_type: 'standard' }] }])
})

test('a sale that the backend did not get is as good, and reaches it later', async () => {
  await failNext(owner, 'POST', 'rpc/sync_offline_payment', 'drop')
  expect((await open().recorded()).payment).toMatchObject({ isLocal: true })
  // The warning shows that sending was tried and has failed. Without this wait, the empty list
  // below could just mean that nothing had been sent yet.
  await until(async () => jest.mocked(console.warn).mock.calls.join().includes('[storeCashPaymentInfo]'))
  expect(await readSales()).toEqual([])
  await syncPendingOfflinePayments(owner)
  expect(await readSales()).toMatchObject([{ payment_items: [{ quantity: 2 }] }])
})

/** The backend gets no sale until the returned function is called. */
function delaySales() {
  const send = globalThis.fetch
  let releaseSales = () => undefined as void
  const released = new Promise<void>((resolve) => (releaseSales = resolve))
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    // Requests other than the one that carries a sale pass at once, so sign-in, lookups and
    // receipts are not slowed down.
    if (String(address).endsWith('sync_offline_payment')) await released
    return send(address, request)
  })
  return releaseSales
}

test('nobody waits for a slow backend, and the receipt comes when it has answered', async () => {
  const releaseSales = delaySales()
  const { cart, recorded } = open()
  expect((await recorded()).payment).toMatchObject({ isLocal: true })
  expect(cart().items).toEqual([])
  releaseSales()
  await until(async () => (await readSales())[0]?.receipts.length)
})

test('a refused sale says why, keeps the cart and can be tried again', async () => {
  const { cart, isAt, sent } = open({ quantity: 11 })
  await isAt('failed')
  expect(cart().items).toHaveLength(1)
  // Stock is raised before the alert is answered, because Retry checks it again: 11 are wanted,
  // and 12 are enough where 10 were not.
  await safeExecuteQuery('UPDATE pos_variations SET stock_quantity = 12 WHERE id = ?', [soda.variation.id])
  expect(await answer('Retry')).toBe(
    'Payment Not Completed: Insufficient stock for Soda. Available: 10, requested: 11.',
  )
  await sent()
  expect(await readSales()).toHaveLength(1)
})

test('cancelling leads back to the cart, unless the cashier has left already', async () => {
  const { handOver } = open({ quantity: 11 })
  await answer('Cancel')
  expect(findHandOver(handOver.id)).toBeNull()
  expect(leave).toHaveBeenCalledWith('/(auth)/(tabs)')
  leave.mockClear()
  // Closing the screen does not stop the recording. Its alert still comes, but answering it must
  // no longer move the cashier to another screen.
  open({ quantity: 11 }).close()
  await answer('Cancel')
  expect(leave).not.toHaveBeenCalled()
})

test('the next cart is left alone', async () => {
  const { cart, sent } = open()
  cart().clearCart()
  // The same tea is rung up as a new entry, while the payment names the old one. If the item's id
  // were enough to match, two of these three would be taken off.
  cart().addItem(tea, null, 3)
  await sent()
  expect(cart().items).toMatchObject([{ quantity: 3 }])
})

describe('a split', () => {
  // The 2000 that `open` hands over is not the size of the part: `recordSplitPart` commits a part
  // without an amount, and the split knows what is due.
  const part = { pending: 'split' }

  test('is recorded once, with its last part, however often a part is handed over', async () => {
    split.startEqual(2000, 3, { cartItems: [sodas(soda, 2)] as unknown as CartLine[] })
    const first = open(part)
    await first.isAt('part paid')
    // The repeated part has the same `clientTxnId`, so it does not count again. If it did, the
    // cheque would be the third part and would end the split instead of stopping at 'part paid'.
    await open({ again: first.handOver }).isAt('part paid')
    expect(first.cart().items).toHaveLength(1)
    await open({ ...part, paymentMethod: 'Cheque' }).isAt('part paid')
    const last = open(part)
    const sale = await last.sent()
    expect(sale).toMatchObject({ amount: 2000, paymentMethod: 'Cash, Cheque' })
    expect(await open({ again: findHandOver(last.handOver.id)! }).recorded()).toEqual(sale)
    // A third of 2000 is cut to 666.66, and the last part takes the rest: 2000 - 2 × 666.66 =
    // 666.68.
    const parts = [{ amount: 666.66 }, { amount: 666.66 }, { amount: 666.68 }]
    expect(await readSales()).toMatchObject([{ amount: 2000, payment_parts: parts }])
  })

  test.each([
    { paid: 'the line in the cart', left: 0 },
    { paid: 'another item', left: 1 },
    { paid: 'the same item, rung up earlier', left: 1 },
  ] as const)('of $paid leaves $left lines in the cart', async ({ paid, left }) => {
    split.startEqual(2000, 2, { cartItems: [sodas(soda, 2)] as unknown as CartLine[] })
    await open({ ...part, paid }).isAt('part paid')
    const last = open({ ...part, paid })
    await last.sent()
    expect(last.cart().items).toHaveLength(left)
  })

  test('leaves what was added between its parts in the cart', async () => {
    split.startEqual(2000, 2, { cartItems: [sodas(soda, 2)] as unknown as CartLine[] })
    await open(part).isAt('part paid')
    const last = open({ ...part, inCart: 5 })
    await last.sent()
    expect(last.cart()).toMatchObject({ items: [{ quantity: 3 }], total: 3 * tea.variations![0]!.price })
  })

  const startInTwo = () => split.startEqual(2000, 2, { cartItems: [sodas(soda, 2)] as unknown as CartLine[] })
  async function sellElsewhere() {
    const { id } = soda.variation
    await supabase.from('pos_variations').update({ stock_quantity: 1 }).eq('id', id).throwOnError()
    await safeExecuteQuery('UPDATE pos_variations SET stock_quantity = 1 WHERE id = ?', [id])
  }
  const lock = async () => usePosRuntimePolicyStore.setState({ terminalLocked: true })
  // `left` is the device's stock after two sodas are sold: 10 - 2 = 8 under the lock, and 0 when
  // one was in stock, since the count does not go below zero.
  const obstacles = [
    { what: 'the goods are sold elsewhere', happen: sellElsewhere, left: 0 },
    { what: 'the policy forbids selling', happen: lock, left: 8 },
  ]

  test.each(obstacles)('is recorded although $what between its parts', async ({ happen, left }) => {
    startInTwo()
    await open(part).isAt('part paid')
    await happen()
    // `assertPartAllowed` checks the stock for the first part, and the policy for the first part
    // and for parts not paid in cash. A second part in cash therefore passes both obstacles.
    await open(part).sent()
    expect(await readSales()).toMatchObject([{ amount: 2000, payment_items: [{ quantity: 2 }] }])
    expect(await getLocalVariationStock(soda.variation.id)).toMatchObject({ available: left })
  })

  test.each(obstacles)('takes no money when $what before its first part', async ({ happen }) => {
    startInTwo()
    await happen()
    open(part)
    expect(await answer('Cancel')).toMatch(/^Payment Not Completed/)
    expect(split.paidAmount()).toBe(0)
  })

  test('is over as soon as it is saved, so that the next sale is no part of it', async () => {
    const releaseSales = delaySales()
    startInTwo()
    await open(part).isAt('part paid')
    const last = open(part)
    await last.recorded()
    expect(useSplitPaymentStore.getState().isActive).toBe(false)
    // The split must be over while the backend is still held back. The sale is then let through,
    // so that this recording does not run on into the next test.
    releaseSales()
    await last.sent()
  })

  test('that has ended meanwhile takes no part', async () => {
    open(part)
    // No split was started, so no part is left to pay. This is the message that `recordSplitPart`
    // throws when `finalizeAll` answers no payment.
    expect(await answer('Cancel')).toBe('Payment Not Completed: Payment recording failed.')
  })
})

describe('when the app has ended between "Cash" and the record, the next start', () => {
  const cash = { amount: '2000', paymentType: 'Cash Payment', paymentMethod: 'Cash', pending: '1' }

  // Makes stored hand-overs look as if an earlier run of the app had left them, which is what the
  // next start goes by. It does not stop a recording that is still going on, and does nothing when
  // no hand-over is stored.
  function die() {
    const key = `hand-overs:${owner}`
    const unrecorded = fastStorage.getString(key)
    if (unrecorded) fastStorage.set(key, unrecorded.replace(/"run":"[^"]+"/g, '"run":"earlier"'))
  }
  function takeAndDie(params: PaymentSuccessParams = {}) {
    const cartItems = JSON.stringify([{ ...sodas(soda, 2), saleId: randomUUID() }])
    // The hand-over is saved but no recording is created, so the money counts as taken while no
    // sale exists.
    const { takenAt } = findHandOver(saveHandOver({ ...cash, cartItems, ...params }))!
    die()
    return takenAt
  }
  const startAgain = () => takeUpPayments(owner, 'market', { cart: createCart(), alert: queueAlert })

  test('records it once, as of then, whatever speaks against it by now', async () => {
    const takenAt = takeAndDie()
    openShop()
    usePosRuntimePolicyStore.setState({ terminalLocked: true })
    startAgain()
    expect(await answer('OK')).toMatch(
      /^2 × Soda: Payment Successful: .*2,000.00 by Cash Payment for "2 × Soda", taken before/,
    )
    // Another start must bring neither a second row nor a second alert.
    startAgain()
    await until(async () => (await readSales()).length > 0)
    expect(await readSales()).toMatchObject([{ amount: 2000, payment_items: [{ quantity: 2 }] }])
    // Both times are parsed because the backend may write the same moment in another format.
    expect(Date.parse((await readSales())[0]!.created_at)).toBe(Date.parse(takenAt))
    expect(alertQueue.getState().alerts).toEqual([])
  })

  test.each([
    { status: 'completed', told: [expect.stringMatching(/taken before .* Do not charge it again/)] },
    // Another alert says that the money is to be given back.
    { status: 'Paid Twice', told: [] },
  ])(
    'gives $told.length notices of a $status payment whose screen was still open',
    async ({ status, told }) => {
      await open().sent()
      await safeExecuteQuery('UPDATE payments SET payment_status = ?', [status])
      const shown = scopedStorageKey('payment-success', owner)
      // A payment on an open screen is stored under a key of its own, which `die` does not touch,
      // so its run mark is changed here.
      fastStorage.set(shown, fastStorage.getString(shown)!.replace(/"run":"[^"]+"/, '"run":"earlier"'))
      startAgain()
      // The database answers in turn: after this, it has answered all that the start has asked.
      await writeTransaction(async () => undefined)
      expect(alertQueue.getState().alerts.map(({ message }) => message)).toEqual(told)
      // Nobody answers these alerts. Left in the queue, they would be the first that `answer`
      // finds in a later test.
      alertQueue.setState({ alerts: [] })
    },
  )

  test('is silent about a recorded payment whose screen was closed', async () => {
    const { handOver, sent, close } = open()
    await sent()
    expect(findHandOver(handOver.id)).not.toBeNull()
    close()
    expect(findHandOver(handOver.id)).toBeNull()
  })

  test('counts it as the part of its split', async () => {
    split.startEqual(4000, 2, { cartItems: [sodas(soda, 4)] as unknown as CartLine[] })
    takeAndDie({ pending: 'split' })
    startAgain()
    expect(await answer('OK')).toMatch('is a part of the split in progress')
    // One of two parts of 4000 is paid, so the split stands at 2000 and the backend has no sale
    // yet.
    expect([split.paidAmount(), await readSales()]).toEqual([2000, []])
  })

  test('tells of the part that was taken before the next one is asked for', async () => {
    split.startEqual(4000, 2, { cartItems: [sodas(soda, 4)] as unknown as CartLine[] })
    useSplitPaymentStore.setState({ isRestored: true })
    takeAndDie({ pending: 'split' })
    startAgain()
    const { isRestored } = useSplitPaymentStore.getState()
    await until(async () => useSplitPaymentStore.getState().isRestored)
    // The first value was read right after the start, when the split must not count as restored.
    // By the time it does, the alert about the taken part has to be in the queue.
    expect([isRestored, alertQueue.getState().alerts.length]).toEqual([false, 1])
    alertQueue.setState({ alerts: [] })
  })

  test.each([
    { how: 'recorded', outcome: { step: 'recorded' }, sales: [] },
    {
      how: 'not recorded yet',
      outcome: undefined,
      sales: [{ amount: 2000, payment_items: [{ quantity: 2 }] }],
    },
  ])('takes up what an earlier version of the app left on its screen, $how', async ({ outcome, sales }) => {
    const params = { ...cash, cartItems: JSON.stringify([sodas(soda, 2)]) }
    // This older form has no run mark and no `takenAt`. `JSON.stringify` leaves out an undefined
    // `outcome`, so the second case is stored without that key.
    fastStorage.set(
      scopedStorageKey('payment-success', owner),
      JSON.stringify({ id: randomUUID(), params, outcome }),
    )
    startAgain()
    expect(await answer('OK')).toMatch(
      /^2 × Soda: Payment Successful: .*2,000.00 by Cash Payment for "2 × Soda", taken before/,
    )
    await until(async () => (await readSales()).length === sales.length)
    expect(await readSales()).toMatchObject(sales)
    startAgain()
    expect(alertQueue.getState().alerts).toEqual([])
  })

  describe('after a refusal', () => {
    const stockUp = () =>
      safeExecuteQuery('UPDATE pos_variations SET stock_quantity = 12 WHERE id = ?', [soda.variation.id])
    const expectRecorded = async () => {
      await until(async () => (await readSales()).length > 0)
      // `toMatchObject` also compares the length of an array, so a second sale would fail here.
      expect(await readSales()).toMatchObject([{ payment_items: [{ quantity: 11 }] }])
    }

    test('asks again when nobody has answered', async () => {
      await open({ quantity: 11 }).isAt('failed')
      die()
      // Alerts live in memory and would be gone with the app, so the queue is emptied by hand.
      alertQueue.setState({ alerts: [] })
      startAgain()
      await stockUp()
      expect(await answer('Retry')).toMatch(
        /2,000.00 by Cash Payment for "11 × Soda", taken before .* Insufficient stock/,
      )
      await answer('OK')
      await expectRecorded()
    })

    test('records what was tried again', async () => {
      await open({ quantity: 11 }).isAt('failed')
      await stockUp()
      await answer('Retry')
      die()
      startAgain()
      expect(await answer('OK')).toMatch(/Payment Successful: .* taken before/)
      await expectRecorded()
    })

    test.each([
      { why: 'cancelled', giveUp: () => answer('Cancel') },
      { why: 'given up with its cart', giveUp: () => createCart().getState().clearCart() },
    ])('leaves alone what was $why', async ({ giveUp }) => {
      await open({ quantity: 11 }).isAt('failed')
      await giveUp()
      die()
      alertQueue.setState({ alerts: [] })
      startAgain()
      expect(alertQueue.getState().alerts).toEqual([])
    })
  })
})

test('a part of a split that a phone has paid in the same moment is to be given back', async () => {
  split.startByAmount(2000, 1500, { cartItems: [sodas(soda, 2)] as unknown as CartLine[] })
  // The order matters. The hand-over is stored while the 1500 part is still due, then the phone
  // pays that part under another `clientTxnId`. The cash finds its part no longer due and goes to
  // `recordSurplusPart`. As 500 of the 2000 are still open, the split exists and the status is
  // 'Paid Twice', not 'Unfinished'.
  const again = findHandOver(saveHandOver({ amount: '1500', paymentMethod: 'Cash', pending: 'split' }))!
  split.commitCurrentPart({ paymentType: 'M-Pesa', paymentMethod: 'M-Pesa', clientTxnId: 'phone' })
  const cash = open({ again })
  await cash.isAt('part paid')
  expect(split.paidAmount()).toBe(1500)
  await until(async () => (await readSales()).length > 0)
  expect(await readSales()).toMatchObject([{ amount: 1500, payment_status: 'Paid Twice' }])
})

test('a payment that was recorded before is found by its number, else by its reference', async () => {
  const { payment, reference } = await open().sent()
  const find = async (params: PaymentSuccessParams) =>
    (await open({ pending: '0', ...params }).recorded()).payment
  expect(await find({ reference })).toEqual(payment)
  expect(await find({ reference: 'REZ0' })).toBeNull()
  // Being offline proves that a payment number needs no lookup: `findRecorded` answers from the
  // number itself, and 7 counts as a local one. A reference alone has to be looked up on the
  // backend, so those cases come first.
  goOffline()
  expect(await find({ reference, paymentId: String(payment?.id) })).toEqual(payment)
  expect(await find({ reference, paymentId: '7' })).toEqual({ id: 7, reference, isLocal: true })
})
