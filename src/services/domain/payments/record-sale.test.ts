import { randomUUID } from 'node:crypto'

import { failNext, goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'
import { aSoda, readStock, type Soda, sodas as aSoldLine, stockOnBackend, stockOnDevice } from '@test/soda'
import { executeSelectQuery, getDatabase, safeExecuteQuery } from '@/services/platform/database/engine'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'

import { syncPendingInventoryMovements } from './inventory-sync'
import { syncPendingOfflinePayments } from './offline-payment-sync'
import { generateClientTxnId, generateUniqueReference } from './payment-record'
import * as recorders from './record-sale'
import { sendEarlierSales } from './send-sale'
import { assertSufficientLocalVariationStock, flushInventoryMovementsBestEffort } from './stock'

let owner: string
let soda: Soda

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  usePosRuntimePolicyStore.setState((state) => ({
    decision: { ...state.decision, mode: 'online-verified' },
    terminalLocked: false,
  }))
  useCheckoutSettingsStore.setState({ allowOutOfStockSales: false })
  owner = await signInNewOwner()
  openShop()
  soda = aSoda(owner)
  await stockOnBackend(soda)
  await stockOnDevice(soda)
})
afterEach(async () => {
  await flushInventoryMovementsBestEffort()
  for (const table of ['payments', 'payment_items', 'inventory_movements'])
    await safeExecuteQuery(`DELETE FROM ${table}`)
  await goOnline()
})

const sodas = (quantity: number) => [aSoldLine(soda, quantity)]

const read = async () => {
  const sales = await supabase
    .from('payments')
    .select('*, payment_items(*), payment_parts(*)')
    .order('created_at')
    .order('part_index', { referencedTable: 'payment_parts' })
    .throwOnError()
  const movements = await supabase
    .from('inventory_movements')
    .select('*')
    .match({ variation_id: soda.variation.id, movement_type: 'sale_deduction' })
    .throwOnError()
  return { sales: sales.data, movements: movements.data, stock: await readStock(soda.variation.id) }
}

async function sync() {
  await syncPendingOfflinePayments(owner)
  await syncPendingInventoryMovements(owner)
}

const listUnsent = () =>
  executeSelectQuery(
    `SELECT id FROM payments WHERE sync_status = 'pending'
     UNION ALL SELECT id FROM payment_items WHERE sync_status = 'pending'
     UNION ALL SELECT id FROM inventory_movements WHERE sync_status = 'pending'
     UNION ALL SELECT id FROM sync_queue WHERE status = 'pending'`,
  )

// Each way of paying, for two sodas of 1000

let reference: string
beforeEach(() => {
  reference = generateUniqueReference()
})

const parts = [
  { amount: 1500, paymentType: 'Cash Payment', paymentMethod: 'Cash' },
  { amount: 500, paymentType: 'Mobile Money', paymentMethod: 'M-Pesa', selectedNetwork: 'M-Pesa' },
]
const mpesa = { name: 'Mpesa', id: 1 }
const twoSodas = (clientTxnId?: string) => ({ amount: 2000, reference, cartItems: sodas(2), clientTxnId })

const sell = {
  cash: (txnId?: string) => recorders.storeCashPaymentInfo({ ...twoSodas(txnId), amountTendered: 5000 }),
  card: (txnId?: string) => recorders.storeCardPaymentInfo({ ...twoSodas(txnId), cardType: 'VISA' }),
  mobile: (txnId?: string) =>
    recorders.storeMobilePaymentInfo({ ...twoSodas(txnId), phoneNumber: '255744000111', provider: mpesa }),
  manual: (txnId?: string) =>
    recorders.recordMorePaymentOption({ ...twoSodas(txnId), paymentType: 'Cheque' }),
  split: () => recorders.recordSplitPayment({ ...twoSodas(), parts }),
  credit: (txnId?: string) =>
    recorders.storeCreditSalePayment({ ...twoSodas(txnId), amountPaid: 500, customerId: '' }),
}

test.each([
  {
    way: 'cash',
    row: {
      api_source: 'TERMINAL',
      provider_id: 9,
      payment_status: 'completed',
      response_desc: 'Amount tendered: 5000, Change: 3000',
    },
  },
  {
    way: 'card',
    row: { api_source: 'CARD_PAYMENT', provider_id: 6, payment_status: 'Success', product: 'POS_SALE' },
  },
  {
    way: 'mobile',
    row: { api_source: 'QUENDARIX', payment_status: 'Pending', mobile_no: '255744000111' },
  },
  { way: 'manual', row: { api_source: 'CHEQUE', response_desc: 'Cheque payment recorded' } },
  { way: 'split', row: { api_source: 'SPLIT', payment_method: 'split' } },
  {
    way: 'credit',
    row: { payment_status: 'partial', provider_metadata: expect.objectContaining({ balance_due: 1500 }) },
  },
] as const)('$way: the sale is on the backend with all that belongs to it', async ({ way, row }) => {
  const recorded = await sell[way]()
  await flushInventoryMovementsBestEffort()
  const { sales, movements, stock } = await read()
  expect(sales).toMatchObject([{ ...row, amount: 2000, id: recorded.id, reference: recorded.reference }])
  expect(recorded.isLocal).toBe(false)
  expect(sales[0]!.payment_items).toMatchObject([
    { variation_id: soda.variation.id, quantity: 2, price_per_unit: 1000, total_price: 2000 },
  ])
  expect(movements).toMatchObject([{ quantity_delta: -2, reference_id: recorded.reference }])
  expect(stock).toBe(8)
  expect(await listUnsent()).toEqual([])
})

/** The backend does what it is asked, but the device never hears of it. */
function loseAnswer(path: string) {
  const send = globalThis.fetch
  const spy = jest.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    const answer = await send(...request)
    if (!String(request[0]).includes(path)) return answer
    spy.mockImplementation(send)
    throw new TypeError('Network request failed')
  })
}

const saleRequest = 'rpc/sync_offline_payment'
const stockRequest = 'rpc/record_inventory_movements'

const cuts = [
  { cut: 'the device is offline', at: async () => goOffline(), isLocal: true },
  { cut: 'the sale does not arrive', at: () => failNext(owner, 'POST', saleRequest, 'drop'), isLocal: true },
  { cut: 'the backend refuses the sale', at: () => failNext(owner, 'POST', saleRequest), isLocal: true },
  { cut: 'the answer to the sale is lost', at: async () => loseAnswer(saleRequest), isLocal: true },
  {
    cut: 'nothing comes back from a dead network',
    at: async () => {
      reportNetworkState({ isConnected: true, isInternetReachable: false })
      jest.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => undefined))
    },
    isLocal: true,
  },
  {
    cut: 'the stock does not arrive',
    at: () => failNext(owner, 'POST', stockRequest, 'drop'),
    isLocal: false,
  },
  { cut: 'the answer to the stock is lost', at: async () => loseAnswer(stockRequest), isLocal: false },
]

describe.each(cuts)('when $cut', ({ at, isLocal }) => {
  test.each(['manual', 'split'] as const)('a %s sale ends up there once', async (way) => {
    const txnId = generateClientTxnId()
    await at()
    const first = await sell[way](txnId)
    expect(first).toMatchObject({ isLocal })
    await flushInventoryMovementsBestEffort()
    jest.mocked(globalThis.fetch).mockRestore?.()
    reportNetworkState({ isConnected: true, isInternetReachable: true })

    const again = await sell[way](txnId)
    expect(again).toMatchObject({ isLocal: false, reference: first.reference })
    await sync()
    const { sales, movements, stock } = await read()
    expect(sales).toMatchObject([{ id: again.id, payment_items: [{ quantity: 2, total_price: 2000 }] }])
    expect(sales[0]!.payment_parts).toMatchObject(
      way === 'split'
        ? [
            { payment_method: 'cash', amount: 1500, reference: `${reference}-1` },
            { payment_method: 'M-Pesa', amount: 500, reference: `${reference}-2` },
          ]
        : [],
    )
    expect(movements).toHaveLength(1)
    expect(stock).toBe(8)
    expect(await listUnsent()).toEqual([])
  })
})

test('a sale that nobody retries is sent after the next one', async () => {
  await failNext(owner, 'POST', saleRequest, 'drop')
  await sell.cash()
  expect((await read()).sales).toEqual([])
  reference = generateUniqueReference()
  await sell.cash()
  await sendEarlierSales()
  await flushInventoryMovementsBestEffort()
  const { sales, stock } = await read()
  expect(sales).toMatchObject([{ payment_items: [{ quantity: 2 }] }, { payment_items: [{ quantity: 2 }] }])
  expect(stock).toBe(6)
  expect(await listUnsent()).toEqual([])
})

test('a repeated sale is found although a read fails', async () => {
  const txnId = generateClientTxnId()
  await sell.cash(txnId)
  jest.spyOn(getDatabase()!, 'all').mockRejectedValueOnce(new Error('disk I/O error'))
  await sell.cash(txnId)
  await sync()
  expect(await read()).toMatchObject({ sales: [{ amount: 2000 }], stock: 8 })
})

test('a double tap is one sale', async () => {
  const txnId = generateClientTxnId()
  const [one, other] = await Promise.all([sell.manual(txnId), sell.manual(txnId)])
  expect(one).toEqual(other)
  await flushInventoryMovementsBestEffort()
  expect(await read()).toMatchObject({ sales: [{}], movements: [{}], stock: 8 })
})

test('what two registers sell offline comes off the stock of both', async () => {
  goOffline()
  await sell.cash()
  await goOnline()
  await supabase
    .rpc('record_inventory_movement', {
      p_variation_id: soda.variation.id,
      p_movement_type: 'sale_deduction',
      p_quantity_delta: -3,
      p_client_movement_id: generateClientTxnId(),
    })
    .throwOnError()
  await sync()
  expect((await read()).stock).toBe(5)
})

test.each([
  { quantity: 0.25, left: 9 },
  { quantity: 2.5, left: 8 },
])('$quantity of a ware is sold as that, without a discount, and $left stay', async ({ quantity, left }) => {
  const amount = quantity * 1000
  await recorders.storeCashPaymentInfo({ amount, reference, cartItems: sodas(quantity) })
  await flushInventoryMovementsBestEffort()
  expect(await read()).toMatchObject({
    sales: [{ payment_items: [{ quantity, total_price: amount, discount_amount: 0 }] }],
    movements: [{ quantity_delta: left - 10 }],
    stock: left,
  })
})

test.each([
  { beside: 'a soda', sodaLines: 1, totals: [500, 1000] },
  { beside: 'nothing', sodaLines: 0, totals: [] },
])(
  'a line whose item was deleted, sold beside $beside, counts in the report',
  async ({ sodaLines, totals }) => {
    const orphan = { item_id: '', variation_id: '', price: 500, quantity: 1, totalPrice: 500 }
    const amount = 500 + sodaLines * 1000
    await recorders.storeCashPaymentInfo({
      amount,
      reference,
      cartItems: [orphan, ...sodas(1).slice(0, sodaLines)],
    })
    await flushInventoryMovementsBestEffort()
    const { sales, stock } = await read()
    const lines = sales[0]!.payment_items.sort((one, other) => one.total_price - other.total_price)
    expect(lines.map((line) => line.total_price)).toEqual(totals)
    expect(stock).toBe(10 - sodaLines)
    const always = { p_user_id: owner, p_start: '2000-01-01', p_end: '2200-01-01' }
    expect((await supabase.rpc('get_unified_sales_report', always)).data).toMatchObject([
      { net_sales: amount },
    ])
  },
)

test('more than there is: refused, or recorded where that is allowed', async () => {
  const sellEleven = () => recorders.storeCashPaymentInfo({ amount: 11000, reference, cartItems: sodas(11) })
  await expect(sellEleven()).rejects.toThrow('Insufficient stock for Soda. Available: 10, requested: 11.')
  expect(await read()).toMatchObject({ sales: [], movements: [], stock: 10 })

  useCheckoutSettingsStore.setState({ allowOutOfStockSales: true })
  await sellEleven()
  await flushInventoryMovementsBestEffort()
  expect(await read()).toMatchObject({
    sales: [{ amount: 11000 }],
    movements: [{ quantity_delta: -11, allow_negative: true }],
    stock: 0,
  })
})

test('what guests have had is paid for, though another register has sold the last piece since', async () => {
  const cartItems = sodas(11).map((line) => ({ ...line, ticketId: randomUUID() }))
  await assertSufficientLocalVariationStock(cartItems)
  await recorders.storeCashPaymentInfo({ amount: 11000, reference, cartItems })
  await flushInventoryMovementsBestEffort()
  expect(await read()).toMatchObject({
    sales: [{ amount: 11000 }],
    movements: [{ quantity_delta: -11, allow_negative: true }],
    stock: 0,
  })
})

test.each([
  { what: 'cash', may: true, pay: () => sell.cash() },
  {
    what: 'a card without a connection',
    may: false,
    pay: () => recorders.storeCardPaymentInfo({ ...twoSodas(), isOnline: false }),
  },
  { what: "a card on the bank's terminal", may: false, pay: () => sell.manual() },
  { what: 'a split with a part that is not cash', may: false, pay: () => sell.split() },
  {
    what: 'a split that is all cash',
    may: true,
    pay: () => recorders.recordSplitPayment({ ...twoSodas(), parts: [parts[0]!, parts[0]!] }),
  },
])('a register that may only take cash offline, and one sale: $what', async ({ may, pay }) => {
  usePosRuntimePolicyStore.setState(({ decision, policy }) => ({
    decision: { ...decision, mode: 'offline-restricted' },
    policy: { ...policy, allowRestrictedOfflineCard: false, maxPendingOfflineTransactions: 1 },
  }))
  goOffline()
  const refusal = { name: 'PosActionBlockedError' }
  if (may) await pay()
  else await expect(pay()).rejects.toMatchObject(refusal)
  expect(await executeSelectQuery('SELECT id FROM payments')).toHaveLength(may ? 1 : 0)
  if (may) await expect(sell.cash()).rejects.toMatchObject(refusal)
})

test('the history hears of a sale once the backend has it', async () => {
  const announced = new Promise((resolve) =>
    appEvents.on('TRANSACTION_CREATED', (event) => event.creditSale && resolve(event.paymentId)),
  )
  const { id } = await sell.credit()
  expect(await announced).toBe(id)
})
