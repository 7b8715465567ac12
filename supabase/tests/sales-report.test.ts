import { randomUUID } from 'node:crypto'

import { signUpOwner, type Account } from '@test/backend'

const [start, noon, end] = [
  '2026-01-05T00:00:00.000Z',
  '2026-01-05T12:00:00.000Z',
  '2026-01-05T23:59:59.999Z',
]
const [here, elsewhere] = [randomUUID(), randomUUID()]

let account: Account

async function insert(table: string, row: object) {
  const { data } = await account.client.from(table).insert(row).select('id').single().throwOnError()
  return data!.id
}

async function sell(sale: object, lines: object[] = [], parts: object[] = []) {
  const payment_id = await insert('payments', {
    reference: randomUUID(),
    api_source: 'TERMINAL',
    payment_method: 'cash',
    payment_status: 'completed',
    location_id: here,
    created_at: noon,
    ...sale,
  })
  for (const line of lines) await insert('payment_items', { payment_id, ...line })
  for (const [part_index, part] of parts.entries()) {
    await insert('payment_parts', { payment_id, part_index, ...part })
  }
}

async function readReport(locations: string[] | null) {
  const { data } = await account.client
    .rpc('get_unified_sales_report', {
      p_user_id: account.userId,
      p_start: start,
      p_end: end,
      p_location_ids: locations,
    })
    .throwOnError()
  return data
}

beforeAll(async () => {
  account = await signUpOwner()
  const item_id = await insert('pos_items', { name: 'Soda' })
  const variation_id = await insert('pos_variations', { item_id, cost_price: 40 })
  const soda = { item_id, variation_id }

  // 200 less 20 on one line and 30 on the cart, at the first moment of the day
  await sell({ amount: 150, discount_amount: 30, created_at: start }, [
    { ...soda, quantity: 2, total_price: 100, tax_amount: 15 },
    { total_price: 80, discount_amount: 20, tax_amount: 12 },
  ])
  // Without lines, at the last moment
  await sell({
    amount: 95,
    discount_amount: 5,
    payment_method: 'NMB',
    payment_status: 'Success',
    created_at: end,
  })
  await sell({ amount: 60, discount_amount: 10, payment_method: 'Complimentary' }, [
    { ...soda, quantity: 1, total_price: 70, tax_amount: 10 },
  ])
  // A third is for free: of 90 less 6, and of 9 in tax
  await sell(
    { amount: 84, discount_amount: 6, api_source: 'SPLIT', payment_method: 'split' },
    [{ total_price: 90, tax_amount: 9 }],
    [
      { amount: 56, payment_method: 'cash' },
      { amount: 28, payment_method: 'complimentary', network_name: 'Complimentary' },
    ],
  )
  await sell(
    { amount: 50, api_source: 'SPLIT', payment_method: 'split', payment_status: null },
    [],
    [
      { amount: 20, payment_method: 'cash', network_name: 'Cash' },
      { amount: 30, payment_method: 'm-Pesa' },
    ],
  )
  await sell({ amount: 7, payment_method: 'gift or certificate', location_id: elsewhere })
  // Two are not fully paid, the third is of another day
  await sell({ amount: 1000, payment_status: 'Pending' })
  await sell({ amount: 1000, payment_status: 'partial' })
  await sell({ amount: 1000, created_at: '2026-01-06T00:00:00Z' })

  const invoice = { location_id: here, total_amount: 1000, discount_amount: 100, tax_amount: 180 }
  const invoice_id = await insert('invoices', invoice)
  await insert('invoice_payments', { invoice_id, amount: 500, payment_date: noon })
  await insert('invoice_payments', { invoice_id, amount: 500, payment_date: '2026-01-04T12:00:00Z' })
  const worthless = await insert('invoices', { location_id: here, total_amount: 0, discount_amount: 9 })
  await insert('invoice_payments', { invoice_id: worthless, amount: 1, created_at: noon })
})

test('a mixed day at one location', async () => {
  expect(await readReport([here])).toEqual([
    {
      net_sales: 150 + 95 + 50 + 56 + 500 + 1,
      discounts: 20 + 30 + 5 + 70 + 34 + 50,
      gross_sales: 200 + 100 + 70 + 50 + 90 + 550 + 1,
      tax_collected: 15 + 12 + 6 + 90,
      cogs: 3 * 40,
      transaction_count: 7,
      payment_channels: [
        { name: 'Cash', netSales: 226 },
        { name: 'NMB', netSales: 95 },
        { name: 'M-Pesa', netSales: 30 },
        { name: 'Complimentary', netSales: 0 },
      ],
    },
  ])
})

test('all locations together, and one without sales', async () => {
  const [all] = await readReport(null)
  expect(all).toMatchObject({ net_sales: 859, transaction_count: 8 })
  expect(all.payment_channels).toContainEqual({ name: 'Gift Certificate', netSales: 7 })
  expect(await readReport([randomUUID()])).toEqual([
    {
      net_sales: 0,
      discounts: 0,
      gross_sales: 0,
      tax_collected: 0,
      cogs: 0,
      transaction_count: 0,
      payment_channels: null,
    },
  ])
})

test('a new cost changes no profit of the past', async () => {
  account = await signUpOwner()
  const item_id = await insert('pos_items', { name: 'Rice' })
  const variation_id = await insert('pos_variations', { item_id })
  const setCost = (cost_price: number) =>
    account.client.from('pos_variations').update({ cost_price }).eq('id', variation_id).throwOnError()
  const rice = [{ item_id, variation_id, quantity: 3, total_price: 300 }]
  const costsSince = async (since: string) => {
    const period = { p_start: since, p_end: new Date(Date.now() + 60_000).toISOString() }
    const { data } = await account.client
      .rpc('get_unified_sales_report', { p_user_id: account.userId, ...period })
      .throwOnError()
    return data[0].cogs
  }

  await sell({ amount: 300 }, rice)
  expect(await costsSince(start)).toBe(0)
  await setCost(40)
  expect(await costsSince(start)).toBe(3 * 40)
  await setCost(50)
  await setCost(60)
  expect(await costsSince(start)).toBe(3 * 40)

  const now = new Date(Date.now() + 1000).toISOString()
  await sell({ amount: 300, created_at: now }, rice)
  expect(await costsSince(now)).toBe(3 * 60)
  // Sold offline before the first change of the cost, and sent only now
  await sell({ amount: 300 }, rice)
  expect(await costsSince(start)).toBe(3 * (40 + 60 + 40))
})
