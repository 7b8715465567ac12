import '@test/register-settings'

import { randomUUID } from 'node:crypto'

import { aSoda, sodas, stockOnDevice } from '@test/soda'
import { until } from '@test/until'
import { executeSelectQuery, getDebugLogs, safeExecuteQuery } from '@/services/platform/database/engine'

import { storeOfflinePayment } from './offline-payment-store'

const owner = randomUUID()
const soda = aSoda(owner)
const tables = ['payments', 'payment_items', 'inventory_movements', 'sync_queue']

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  for (const table of [...tables, 'pos_items', 'pos_variations', 'debug_logs'])
    await safeExecuteQuery(`DELETE FROM ${table}`)
  await stockOnDevice(soda)
})
afterEach(() => jest.restoreAllMocks())

const read = async () =>
  Object.fromEntries(
    await Promise.all(
      tables.map(async (table) => [table, await executeSelectQuery(`SELECT * FROM ${table} ORDER BY rowid`)]),
    ),
  )
const readStock = async () => (await executeSelectQuery('SELECT stock_quantity FROM pos_variations'))[0]

const sale = { reference: 'REZ-1', amount: 2500, user_id: owner, location_id: 'main' }

test('a sale is saved with its lines and the lowered stock, and all of it is queued for the backend', async () => {
  const line = {
    ...sodas(soda, 2),
    totalPrice: 1800,
    taxAmount: 275,
    taxDetails: [{ name: 'VAT', amount: 275 }],
    modifiers: [{ name: 'Ice' }],
  }
  const made = { client_txn_id: randomUUID(), created_at: '2026-03-05T08:00:00.000Z' }
  expect(
    await storeOfflinePayment({ ...sale, ...made, provider_metadata: { due: 1 } }, [line, line]),
  ).toEqual({
    id: 1,
    reference: 'REZ-1',
    isLocal: true,
  })
  const rows = await read()
  expect(rows.payments).toMatchObject([
    {
      ...sale,
      ...made,
      id: 1,
      api_source: 'OFFLINE',
      product: 'POS Sale',
      callback: '',
      hash: '',
      client_username: owner,
      mobile_no: '',
      callback_status: 'pending',
      sync_status: 'pending',
      provider_metadata: '{"due":1}',
    },
  ])
  const stored = {
    payment_id: '1',
    item_id: soda.item.id,
    variation_id: soda.variation.id,
    quantity: 2,
    price_per_unit: 1000,
    total_price: 1800,
    discount_amount: 200,
    tax_amount: 275,
    tax_details: '[{"name":"VAT","amount":275}]',
    modifiers: '[{"name":"Ice"}]',
    notes: null,
    user_id: owner,
    location_id: 'main',
    sync_status: 'pending',
  }
  expect(rows.payment_items).toMatchObject([stored, stored])
  expect(rows.inventory_movements).toMatchObject([{ quantity_delta: -4, reference_id: 'REZ-1' }])
  expect(rows.sync_queue.map(({ table_name }: { table_name: string }) => table_name)).toEqual([
    'payments',
    'payment_items',
    'payment_items',
    'pos_variations',
  ])
  expect(await readStock()).toEqual({ stock_quantity: 6 })
  expect(await storeOfflinePayment(sale)).toMatchObject({ id: 2 })
})

test.each([
  {
    why: 'the discount chosen for the line',
    line: { itemDiscount: { discountAmount: 50 }, manualDiscountAmount: 70 },
    discount: 50,
  },
  {
    why: 'the discount typed for the line',
    line: { itemDiscount: { discountAmount: 0 }, manualDiscountAmount: 70 },
    discount: 70,
  },
  { why: 'a price typed lower is none', line: { customPrice: 800, totalPrice: 800 }, discount: 0 },
  { why: 'options that cost more are none', line: { totalPrice: 1200 }, discount: 0 },
])('what was taken off a line: $why', async ({ line, discount }) => {
  await storeOfflinePayment(sale, [{ ...sodas(soda, 1), ...line }])
  expect((await read()).payment_items).toMatchObject([{ discount_amount: discount }])
})

test.each([
  {
    why: 'its second line sells more than there is',
    lines: [sodas(soda, 4), sodas(soda, 7)],
    refusal: 'Insufficient stock for Soda. Available: 10, requested: 11.',
  },
  {
    why: 'it sells what this device does not know',
    lines: [sodas(aSoda(owner), 1)],
    refusal: 'Cannot confirm stock for Soda. Please refresh inventory and try again.',
  },
  {
    why: 'a line has no item',
    lines: [sodas(soda, 1), { variation_id: soda.variation.id }],
    refusal: 'Cannot store offline payment item without item_id and variation_id',
  },
  {
    why: 'it has no amount',
    payment: { ...sale, amount: undefined as never },
    refusal: 'Failed to insert offline payment locally - insertPaymentAutoId returned null',
    logged: 'insertPaymentAutoId null',
  },
  {
    why: 'a line is refused by the database',
    lines: [sodas(soda, 1)],
    broken: 'payment_items',
    refusal: `Failed to insert payment item for variation ${soda.variation.id}`,
    logged: 'insert payment_item failed',
  },
  {
    why: 'the stock ledger is refused by the database',
    lines: [sodas(soda, 1)],
    broken: 'inventory_movements',
    refusal: 'broken',
  },
])('nothing is saved when $why', async ({ payment = sale, lines = [], refusal, broken, logged }) => {
  if (broken) {
    await safeExecuteQuery(
      `CREATE TRIGGER break_sale BEFORE INSERT ON ${broken} BEGIN SELECT RAISE(ABORT, 'broken'); END`,
    )
  }
  await expect(storeOfflinePayment(payment, lines)).rejects.toThrow(refusal)
  await safeExecuteQuery('DROP TRIGGER IF EXISTS break_sale')
  expect(Object.values(await read()).flat()).toEqual([])
  expect(await readStock()).toEqual({ stock_quantity: 10 })
  if (logged) await until(async () => (await getDebugLogs()).some(({ message }) => message === logged))
})
