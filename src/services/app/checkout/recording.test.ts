import { failNext, goOffline, goOnline, openShop, signInNewOwner } from '../../../../test/owner-session'

import { randomUUID } from 'node:crypto'

import { router } from 'expo-router'

import { createCart } from '@/services/domain/cart/cart-store'
import { syncPendingOfflinePayments } from '@/services/domain/payments/offline-payment-sync'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { alertQueue, answerAlert } from '@/services/platform/device/alert-queue'
import { kvStorage } from '@/services/platform/kv-storage'
import { supabase } from '@/services/platform/supabase'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { anItem, aVariation } from '../../../../test/catalog'
import { aSoda, type Soda, sodas, stockOnBackend, stockOnDevice } from '../../../../test/soda'
import { until } from '../../../../test/until'
import { type PaymentSuccessParams, readPaymentSuccessParams } from './payment-success-params'
import { createRecording, type Progress } from './recording'

let owner: string
let soda: Soda
let leave: jest.SpyInstance
const split = useSplitPaymentStore.getState()

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  leave = jest.spyOn(router, 'replace').mockImplementation()
  usePosRuntimePolicyStore.setState((state) => ({
    decision: { ...state.decision, mode: 'online-verified' },
    terminalLocked: false,
  }))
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

/** The screen opens for two sodas that are being paid. */
function open({
  quantity = 2,
  id,
  ...params
}: PaymentSuccessParams & { quantity?: number; id?: string } = {}) {
  const cart = createCart()
  cart.getState().addItem(tea)
  const handedOver = readPaymentSuccessParams({
    ...{ amount: '2000', paymentType: 'Cash Payment', paymentMethod: 'Cash', pending: '1' },
    clientTxnId: randomUUID(),
    ...params,
    cartItems: [{ ...sodas(soda, quantity), id }] as unknown as CartLine[],
  })
  const recording = createRecording(handedOver, cart)
  const close = recording.show()
  const recorded = () => until(async () => recording.progress.getState().sale)
  const isAt = (step: Progress['step']) => until(async () => recording.progress.getState().step === step)
  return { cart: cart.getState, clientTxnId: handedOver.clientTxnId, close, isAt, recorded }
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
  await open({ paymentType: 'Cheque', paymentMethod: 'Cheque' }).recorded()
  expect(await readSales()).toMatchObject([{ payment_method: 'cheque', payment_items: [{ quantity: 2 }] }])
})

test('however often the screen opens for a payment, it is one sale', async () => {
  const first = open()
  const again = { clientTxnId: first.clientTxnId }
  const [sale, same] = await Promise.all([first.recorded(), open(again).recorded()])
  const reloaded = await open(again).recorded()
  kvStorage.remove('payment-success')
  const forgotten = await open(again).recorded()
  expect([same, reloaded, forgotten]).toEqual([sale, sale, sale])
  expect(await readSales()).toHaveLength(1)
})

test('a sale that the backend did not get is as good, and reaches it later', async () => {
  await failNext(owner, 'POST', 'rpc/sync_offline_payment', 'drop')
  expect((await open().recorded()).payment).toMatchObject({ isLocal: true })
  expect(await readSales()).toEqual([])
  await syncPendingOfflinePayments(owner)
  expect(await readSales()).toMatchObject([{ payment_items: [{ quantity: 2 }] }])
})

test('nobody waits for a slow backend, and the receipt comes when it has answered', async () => {
  const send = globalThis.fetch
  let letGo = () => undefined as void
  const held = new Promise<void>((resolve) => (letGo = resolve))
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    if (String(address).endsWith('sync_offline_payment')) await held
    return send(address, request)
  })
  const { cart, recorded } = open()
  expect((await recorded()).payment).toMatchObject({ isLocal: true })
  expect(cart().items).toEqual([])
  letGo()
  await until(async () => (await readSales())[0]?.receipts.length)
})

test('a refused sale says why, keeps the cart and can be tried again', async () => {
  const { cart, isAt, recorded } = open({ quantity: 11 })
  await isAt('failed')
  expect(cart().items).toHaveLength(1)
  await safeExecuteQuery('UPDATE pos_variations SET stock_quantity = 12 WHERE id = ?', [soda.variation.id])
  expect(await answer('Retry')).toBe(
    'Payment Not Completed: Insufficient stock for Soda. Available: 10, requested: 11.',
  )
  await recorded()
  expect(await readSales()).toHaveLength(1)
})

test('cancelling leads back to the cart, unless the cashier has left already', async () => {
  open({ quantity: 11 })
  await answer('Cancel')
  expect(leave).toHaveBeenCalledWith('/(auth)/(tabs)')
  leave.mockClear()
  open({ quantity: 11 }).close()
  await answer('Cancel')
  expect(leave).not.toHaveBeenCalled()
})

test('the next cart is left alone', async () => {
  const { cart, recorded } = open()
  cart().clearCart()
  cart().addItem(tea, null, 3)
  await recorded()
  expect(cart().items).toMatchObject([{ quantity: 3 }])
})

describe('a split', () => {
  const part = { pending: 'split' }

  test('is recorded once, with its last part, however often a part is handed over', async () => {
    split.startEqual(2000, 3, { cartItems: [sodas(soda, 2)] as unknown as CartLine[] })
    const first = open(part)
    await first.isAt('part paid')
    await open({ ...part, clientTxnId: first.clientTxnId }).isAt('part paid')
    expect(first.cart().items).toHaveLength(1)
    await open({ ...part, paymentMethod: 'Cheque' }).isAt('part paid')
    const last = open(part)
    const sale = await last.recorded()
    expect(sale).toMatchObject({ amount: 2000, paymentMethod: 'Cash, Cheque' })
    expect(await open({ ...part, clientTxnId: last.clientTxnId }).recorded()).toEqual(sale)
    const parts = [{ amount: 666.66 }, { amount: 666.66 }, { amount: 666.68 }]
    expect(await readSales()).toMatchObject([{ amount: 2000, payment_parts: parts }])
  })

  test.each([
    { goods: 'its own goods', id: tea.variations![0]!.id, left: 0 },
    { goods: "the next customer's", id: 'soda', left: 1 },
  ])('ends with $goods in the cart: $left left', async ({ id, left }) => {
    split.startEqual(2000, 2, { cartItems: [sodas(soda, 2)] as unknown as CartLine[] })
    await open({ ...part, id }).isAt('part paid')
    const last = open({ ...part, id })
    await last.recorded()
    expect(last.cart().items).toHaveLength(left)
  })

  test('that has ended meanwhile takes no part', async () => {
    open(part)
    expect(await answer('Cancel')).toBe('Payment Not Completed: Payment recording failed.')
  })
})

test('a payment that was recorded before is found by its number, else by its reference', async () => {
  const { payment, reference } = await open().recorded()
  const find = async (params: PaymentSuccessParams) =>
    (await open({ pending: '0', clientTxnId: undefined, ...params }).recorded()).payment
  expect(await find({ reference })).toEqual(payment)
  expect(await find({ reference: 'REZ0' })).toBeNull()
  goOffline()
  expect(await find({ reference, paymentId: String(payment?.id) })).toEqual(payment)
  expect(await find({ reference, paymentId: '7' })).toEqual({ id: 7, reference, isLocal: true })
})
