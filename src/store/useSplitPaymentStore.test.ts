import { goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'

import { until } from '@test/until'

import type { User } from '@supabase/supabase-js'

import { CHECKOUT_RECOVERY_MAX_AGE_MS } from '@/services/domain/cart/checkout-checkpoint'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { alertQueue } from '@/services/platform/device/alert-queue'
import { fastStorage } from '@/services/platform/kv-storage'

import type { CartLine } from '@/types/cart'

import { useAuthStore } from './useAuthStore'
import { useSplitPaymentStore } from './useSplitPaymentStore'

const split = useSplitPaymentStore.getState()
const cash = { paymentType: 'Cash Payment', paymentMethod: 'Cash Payment' }

/** As a new process finds the store. */
const restart = () => useSplitPaymentStore.setState(useSplitPaymentStore.getInitialState())
const checkpoints = () => fastStorage.getAllKeys().filter((key) => key.endsWith('checkout-recovery'))

let userId: string
let locationId: string
beforeAll(async () => {
  jest.spyOn(console, 'log').mockImplementation()
  userId = await signInNewOwner()
  useAuthStore.getState().setUser({ id: userId } as User)
  locationId = openShop()
})
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  split.reset()
})
afterEach(() => jest.useRealTimers())

test('each part is due in its turn', () => {
  split.startEqual(100, 3, {})
  const due = []
  while (split.hasNextPart()) {
    due.push([split.currentAmount(), split.isLastPart(), split.paidAmount()])
    split.commitCurrentPart(cash)
  }
  expect(due).toEqual([
    [33.33, false, 0],
    [33.33, false, 33.33],
    [33.34, true, 66.66],
  ])
  expect(useSplitPaymentStore.getState()).toMatchObject({ isActive: true, currentIndex: 2 })
})

test('a payment that is handed in again is not the next part', () => {
  split.startEqual(100, 3, {})
  for (const clientTxnId of ['first', 'first', 'second']) split.commitCurrentPart({ ...cash, clientTxnId })
  expect([split.paidAmount(), split.isLastPart()]).toEqual([66.66, true])
  split.reset()
  split.commitCurrentPart({ ...cash, clientTxnId: 'second' })
  expect(split.paidAmount()).toBe(0)
})

test('a first amount that leaves nothing is no split', () => {
  split.startByAmount(100, 100, {})
  expect(useSplitPaymentStore.getState().isActive).toBe(false)
  expect([split.currentAmount(), split.isLastPart(), split.hasNextPart()]).toEqual([100, true, false])
  expect(checkpoints()).toEqual([])
})

test('a split goes on after a restart, at its place and for two hours', async () => {
  jest.useFakeTimers()
  split.startByAmount(100, 30, { customerId: 'C' })
  jest.advanceTimersByTime(CHECKOUT_RECOVERY_MAX_AGE_MS)
  split.commitCurrentPart(cash)
  const before = useSplitPaymentStore.getState()
  restart()
  expect(split.hydrateRecovery(userId, 'elsewhere')).toBe(false)
  jest.advanceTimersByTime(CHECKOUT_RECOVERY_MAX_AGE_MS)
  expect(split.hydrateRecovery(userId, locationId)).toBe(true)
  expect(useSplitPaymentStore.getState()).toEqual({ ...before, isRestored: true })
  expect([split.currentAmount(), split.paidAmount()]).toEqual([70, 30])

  restart()
  jest.advanceTimersByTime(1)
  expect(split.hydrateRecovery(userId, locationId)).toBe(false)
  expect(checkpoints()).toEqual([])
  jest.useRealTimers()
  const told = await until(async () => alertQueue.getState().alerts[0])
  expect(told.message).toMatch(/30\.00 was taken.*Give back .*30\.00 by/)
})

describe('what is paid of a split that was never finished stays among the transactions', () => {
  const readMoney = (at?: string) =>
    executeSelectQuery('SELECT amount, payment_method, payment_status FROM payments WHERE created_at = ?', [
      at,
    ])

  test.each([
    { why: 'it is dropped', end: () => split.giveUp() },
    { why: 'another takes its place', end: () => split.startEqual(50, 2, {}) },
    {
      why: 'the app was closed for too long',
      end() {
        restart()
        jest.useFakeTimers({ now: Date.now() + CHECKOUT_RECOVERY_MAX_AGE_MS + 1, doNotFake: ['setTimeout'] })
        split.hydrateRecovery(userId, locationId)
      },
    },
  ])('when $why', async ({ end }) => {
    split.startByAmount(10_000, 9999, {})
    split.commitCurrentPart(cash)
    const { paidAt } = useSplitPaymentStore.getState().results[0]!
    end()
    await until(async () => (await readMoney(paidAt)).length > 0)
    expect(await readMoney(paidAt)).toEqual([
      { amount: 9999, payment_method: 'Cash Payment', payment_status: 'Unfinished' },
    ])
  })
})

describe('each sale has its own', () => {
  const saleOf = (saleId: string) => ({ cartItems: [{ saleId }] as CartLine[] })
  const current = () => useSplitPaymentStore.getState()
  const due = () => [split.currentAmount(), split.paidAmount()]

  test('one waits while another customer is served, and takes what its phone pays', () => {
    split.startEqual(100, 2, saleOf('first'))
    const first = current().checkoutSessionId
    split.startEqual(60, 3, saleOf('second'))
    split.commitCurrentPart(cash)
    split.commitCurrentPart(cash, first)
    expect(due()).toEqual([20, 20])
    split.takeUp(first)
    expect(due()).toEqual([50, 50])
    split.giveUp(undefined, current().waiting[0]!.checkoutSessionId)
    expect([current().waiting, due()]).toEqual([[], [50, 50]])
  })

  test('all come back after a restart, and only the one at the counter asks for its next part', () => {
    split.startEqual(100, 2, saleOf('waits'))
    split.setAside()
    split.startEqual(60, 3, saleOf('at the counter'))
    restart()
    split.hydrateRecovery(userId, locationId)
    expect([split.currentAmount(), current().waiting, split.takeRestored()]).toMatchObject([
      20,
      [{ totalAmount: 100 }],
      true,
    ])
    split.setAside()
    restart()
    split.hydrateRecovery(userId, locationId)
    expect([current().isActive, current().waiting.length, split.takeRestored()]).toEqual([false, 2, false])
  })

  test('the first part may be paid on the phone hours later; after a day nobody waits for it', () => {
    jest.useFakeTimers()
    const hour = CHECKOUT_RECOVERY_MAX_AGE_MS / 2
    split.startEqual(100, 2, saleOf('slow phone'))
    jest.advanceTimersByTime(3 * hour)
    restart()
    split.hydrateRecovery(userId, locationId)
    expect([current().isActive, current().waiting.length]).toEqual([false, 1])
    jest.advanceTimersByTime(24 * hour)
    split.setAside()
    expect(current().waiting).toEqual([])
    expect(checkpoints()).toEqual([])
  })
})

test.each([
  { hours: 2, sale: 'a counter sale', line: { saleId: 'sale' }, found: 'at the counter' },
  { hours: 3, sale: 'a counter sale', line: { saleId: 'sale' }, found: 'given up' },
  { hours: 2, sale: 'a ticket', line: { ticketId: 'cake' }, found: 'at the counter' },
  { hours: 24 * 60, sale: 'a ticket', line: { ticketId: 'cake' }, found: 'waiting' },
])('a register that starts $hours hours after a part of $sale was paid: $found', ({ hours, line, found }) => {
  jest.useFakeTimers()
  split.startByAmount(100, 30, { cartItems: [line] as CartLine[] })
  split.commitCurrentPart(cash)
  restart()
  jest.advanceTimersByTime(hours * 60 * 60 * 1000)
  split.hydrateRecovery(userId, locationId)
  const { isActive, waiting } = useSplitPaymentStore.getState()
  expect(isActive ? 'at the counter' : waiting.length > 0 ? 'waiting' : 'given up').toBe(found)
})

describe('recording', () => {
  beforeEach(async () => {
    goOffline()
    await safeExecuteQuery('DELETE FROM payments')
  })
  afterEach(goOnline)

  const readSales = () => executeSelectQuery('SELECT amount, reference FROM payments')

  test('waits for the last part', async () => {
    split.startEqual(100, 2, {})
    split.commitCurrentPart(cash)
    expect(await split.finalizeAll()).toBeNull()
    expect(await readSales()).toEqual([])
  })

  test('happens once, however often it is asked for, and after a failed write too', async () => {
    split.startEqual(100, 2, {})
    const reference = `SPLIT-${useSplitPaymentStore.getState().checkoutSessionId}`
    split.commitCurrentPart(cash)
    split.commitCurrentPart(cash)
    await safeExecuteQuery(
      "CREATE TRIGGER disk_full BEFORE INSERT ON payments BEGIN SELECT RAISE(ABORT, 'full'); END",
    )
    expect(await split.finalizeAll()).toBeNull()
    expect([split.paidAmount(), checkpoints().length]).toEqual([100, 1])

    await safeExecuteQuery('DROP TRIGGER disk_full')
    const [sale, same] = await Promise.all([split.finalizeAll(), split.finalizeAll()])
    expect(sale).toMatchObject({ reference })
    expect(same).toBe(sale)
    expect(await readSales()).toEqual([{ amount: 100, reference }])
    expect(useSplitPaymentStore.getState().isActive).toBe(false)
    expect(checkpoints()).toEqual([])
  })
})
