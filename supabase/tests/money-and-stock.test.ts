import { randomUUID } from 'node:crypto'

import { signUpOwner, type Account } from '@test/backend'

let client: Account['client']

beforeAll(async () => {
  client = (await signUpOwner()).client
})

async function insert(table: string, row: Record<string, unknown>) {
  const { data } = await client.from(table).insert(row).select().single().throwOnError()
  return data!
}

test('customer totals follow every change of their sales', async () => {
  const cy = await insert('customers', { first_name: 'Cy' })
  const di = await insert('customers', { first_name: 'Di' })
  const sell = (customer_id: string, amount: number, created_at: string) =>
    insert('payments', { reference: randomUUID(), api_source: 'TERMINAL', amount, customer_id, created_at })
  const totals = async ({ id }: { id: string }) => {
    const columns = 'total_visits, total_spent, last_visited'
    const { data } = await client.from('customers').select(columns).eq('id', id).single().throwOnError()
    return Object.values(data!)
  }
  const change = (id: number, row: object) => client.from('payments').update(row).eq('id', id).throwOnError()

  const [monday, tuesday] = ['2026-01-05T09:00:00+00:00', '2026-01-06T09:00:00+00:00']
  const first = await sell(cy.id, 10, monday)
  const second = await sell(cy.id, 2.5, tuesday)
  expect(await totals(cy)).toEqual([2, 12.5, tuesday])
  await change(first.id, { amount: 20 })
  expect(await totals(cy)).toEqual([2, 22.5, tuesday])
  await change(second.id, { customer_id: di.id })
  expect([await totals(cy), await totals(di)]).toEqual([
    [1, 20, monday],
    [1, 2.5, tuesday],
  ])
  await client.from('payments').delete().eq('id', first.id).throwOnError()
  expect(await totals(cy)).toEqual([0, 0, null])

  await client.from('customers').delete().eq('id', di.id).throwOnError()
  const { data: sale } = await client.from('payments').select('customer_id').eq('id', second.id).single()
  expect(sale).toEqual({ customer_id: null })
})

test.each([
  { why: 'never received', statuses: ['failed'], visits: 0 },
  { why: 'money to give back', statuses: ['Paid Twice'], visits: 0 },
  { why: 'never answered', statuses: ['Unconfirmed'], visits: 0 },
  { why: 'awaited, then failed', statuses: ['pending', 'failed'], visits: 0 },
  { why: 'awaited, then paid', statuses: ['pending', 'completed'], visits: 1 },
  { why: 'failed after all', statuses: ['completed', 'failed'], visits: 0 },
  { why: 'bought on credit', statuses: ['unpaid'], visits: 1 },
  { why: 'credit paid off', statuses: ['unpaid', 'partial', 'paid'], visits: 1 },
])('customer totals count only purchases: $why', async ({ statuses: [first, ...later], visits }) => {
  const { id } = await insert('customers', { first_name: 'Cy' })
  const sale = { reference: randomUUID(), api_source: 'OTHER', amount: 5, customer_id: id }
  const payment = await insert('payments', { ...sale, payment_status: first })
  for (const payment_status of later)
    await client.from('payments').update({ payment_status }).eq('id', payment.id).throwOnError()
  const { data } = await client.from('customers').select().eq('id', id).single()
  expect(data).toMatchObject({ total_visits: visits, total_spent: 5 * visits })
})

test('a sale adds to the totals as they stand, and a late one moves no visit back', async () => {
  const stood = { total_visits: 7, total_spent: 70, last_visited: '2026-01-06T09:00:00+00:00' }
  const { id } = await insert('customers', { first_name: 'Cy', ...stood })
  const sale = { reference: randomUUID(), api_source: 'OFFLINE', amount: 5, created_at: '2026-01-05T09:00Z' }
  await insert('payments', { ...sale, customer_id: id })
  const { data } = await client.from('customers').select().eq('id', id).single()
  expect(data).toMatchObject({ ...stood, total_visits: 8, total_spent: 75 })
})

test('stock set by hand is booked, so that the ledger adds up to it', async () => {
  const item = await insert('pos_items', { name: 'Cola' })
  const variation = await insert('pos_variations', { item_id: item.id, stock_quantity: 12 })
  const edit = (row: object) =>
    client.from('pos_variations').update(row).eq('id', variation.id).throwOnError()
  await edit({ stock_quantity: 5 })
  await edit({ stock_quantity: 5, price: 3 })
  await client
    .from('pos_variations')
    .upsert({ ...variation, stock_quantity: 8 })
    .throwOnError()
  expect(
    (await client.from('pos_variations').update({ stock_quantity: -1 }).eq('id', variation.id)).error?.code,
  ).toBe('23514')

  const { data: ledger } = await client
    .from('inventory_movements')
    .select('movement_type, quantity_delta')
    .eq('variation_id', variation.id)
    .order('created_at')
  expect(ledger).toEqual([
    { movement_type: 'opening_balance', quantity_delta: 12 },
    { movement_type: 'recount', quantity_delta: -7 },
    { movement_type: 'recount', quantity_delta: 3 },
  ])
  const { data: drift } = await client
    .from('inventory_balance_drift')
    .select()
    .eq('variation_id', variation.id)
  expect(drift).toEqual([])
})

describe('bills', () => {
  const pay = (expense_id: string, amount: number, id = randomUUID()) =>
    client.from('pos_expense_payments').insert({ id, expense_id, amount })
  async function billOf(amount: number, status = 'outstanding') {
    const vendor = await insert('pos_vendors', { name: 'Dairy' })
    const { id } = await insert('pos_expenses', { vendor_id: vendor.id, amount, status })
    return id as string
  }
  async function stateOf(id: string) {
    const { data } = await client.from('pos_expenses').select('paid_amount, status').eq('id', id).single()
    return [data?.paid_amount, data?.status]
  }

  test.each([
    { why: 'a part', amount: 100, payments: [40], state: [40, 'partial'] },
    { why: 'all of it, to the cent', amount: 0.3, payments: [0.1, 0.2], state: [0.3, 'paid'] },
    {
      why: 'an overdue one stays overdue',
      status: 'overdue',
      amount: 9,
      payments: [4],
      state: [4, 'overdue'],
    },
    { why: 'until it is covered', status: 'overdue', amount: 9, payments: [4, 5], state: [9, 'paid'] },
    {
      why: 'not more than is left',
      amount: 100,
      payments: [60, 40.01],
      refusal: 'Payment exceeds the remaining amount',
      state: [60, 'partial'],
    },
    {
      why: 'not nothing',
      amount: 100,
      payments: [0.004],
      refusal: 'Payment amount must be greater than 0',
      state: [0, 'outstanding'],
    },
  ])('paying $why', async ({ amount, status, payments, refusal, state }) => {
    const bill = await billOf(amount, status)
    const answers = []
    for (const payment of payments) answers.push(await pay(bill, payment))
    const refused = answers.flatMap(({ error }) => (error ? [[error.code, error.message]] : []))
    expect(refused).toEqual(refusal ? [['23514', refusal]] : [])
    expect(await stateOf(bill)).toEqual(state)
  })

  test('a payment counts once, however often it is sent, and no more once it is deleted or changed', async () => {
    const bill = await billOf(100)
    const id = randomUUID()
    const payment = { id, expense_id: bill, amount: 100 }
    const table = () => client.from('pos_expense_payments')
    await table().upsert(payment).throwOnError()
    await table().upsert(payment).throwOnError()
    await table().upsert(payment, { ignoreDuplicates: true }).throwOnError()
    expect(await stateOf(bill)).toEqual([100, 'paid'])
    await table().update({ amount: 30 }).eq('id', id).throwOnError()
    expect(await stateOf(bill)).toEqual([30, 'partial'])
    await table().delete().eq('id', id).throwOnError()
    expect(await stateOf(bill)).toEqual([0, 'outstanding'])
  })

  test.each([
    { why: 'raised after it was paid', change: { amount: 3000 }, status: 'partial' },
    { why: 'lowered to what was paid', paid: 1000, change: { amount: 1000 }, status: 'paid' },
    {
      why: 'given a later due date',
      paid: 1000,
      from: 'overdue',
      change: { due_date: '2999-01-01' },
      status: 'partial',
    },
    { why: 'a draft', paid: 0, from: 'draft', change: { amount: 3000 }, status: 'draft' },
  ])('a corrected bill is restated: $why', async ({ paid = 1500, from, change, status }) => {
    const bill = await billOf(1500, from)
    if (paid) await pay(bill, paid).throwOnError()
    await client.from('pos_expenses').update(change).eq('id', bill).throwOnError()
    expect(await stateOf(bill)).toEqual([paid, status])
  })

  test('a bill goes with its payments, a vendor with bills stays', async () => {
    const bill = await billOf(100)
    await pay(bill, 10).throwOnError()
    const { data } = await client.from('pos_expenses').select('vendor_id').eq('id', bill).single()
    const removeVendor = () => client.from('pos_vendors').delete().eq('id', data!.vendor_id)
    expect((await removeVendor()).error?.code).toBe('23503')
    await client.from('pos_expenses').delete().eq('id', bill).throwOnError()
    expect((await removeVendor()).error).toBeNull()
  })
})

describe('the checks before closing a day', () => {
  const now = Date.now()
  const ago = (seconds: number) => new Date(now - seconds * 1000).toISOString()
  const sale = { api_source: 'TERMINAL', payment_method: 'cash', payment_status: 'Success', amount: 5 }
  const week = 7 * 24 * 3600

  test('find sales without a cashier since somebody but the owner works there', async () => {
    const { client } = await signUpOwner()
    const [here, elsewhere] = [randomUUID(), randomUUID()]
    const places = [here, elsewhere].map((id) => ({ id, name: id }))
    await client.from('pos_locations').insert(places).throwOnError()
    const ada = { id: randomUUID(), preferred_name: 'Ada', pin_code: '1234', location_id: here }
    const log = { id: randomUUID(), team_member_id: ada.id, clock_in_time: ago(0) }
    await client
      .from('team_members')
      .insert({ ...ada, created_at: ago(900) })
      .throwOnError()
    await client.from('shift_logs').insert(log).throwOnError()
    const sales = [
      { reference: 'before Ada came', created_at: ago(1000) },
      { reference: 'of Ada', team_member_id: ada.id },
      { reference: 'of her shift', shift_log_id: log.id },
      { reference: 'of nobody' },
      { reference: 'where the owner is alone', location_id: elsewhere },
      { reference: 'online', api_source: 'ONLINE_MENU_CARD' },
      { reference: 'failed', payment_status: 'failed' },
      { reference: 'old', created_at: ago(week + 60) },
    ]
    const rows = sales.map((one) => ({ created_at: ago(600), location_id: here, ...sale, ...one }))
    await client.from('payments').insert(rows, { defaultToNull: false }).throwOnError()

    const list = async () => (await client.from('unattributed_payments').select('reference')).data
    expect(await list()).toEqual([{ reference: 'of nobody' }])
    // That she left later does not matter.
    await client.from('team_members').update({ is_active: false }).eq('id', ada.id).throwOnError()
    expect(await list()).toEqual([{ reference: 'of nobody' }])
  })

  test.each<{ why: string; first: object; second: object; apart?: number; found: boolean }>([
    { why: 'two customers who buy the same', first: {}, second: {}, found: false },
    {
      why: 'one phone request that was booked twice',
      first: { response_order_id: 'order-7' },
      second: { response_order_id: 'order-7', provider_reference: 'order-7' },
      found: true,
    },
    {
      why: 'one receipt of the gateway',
      first: { provider_reference: 'QGH7' },
      second: { provider_reference: 'qgh7 ' },
      found: true,
    },
    {
      why: 'a reference that the other payment has as its own',
      first: { reference: 'QGH7' },
      second: { provider_reference: 'QGH7' },
      found: true,
    },
    {
      why: 'one phone request, booked again later',
      first: { response_order_id: 'order-7' },
      second: { response_order_id: 'order-7' },
      apart: 181,
      found: false,
    },
    {
      why: 'one phone request, of which one booking failed',
      first: { response_order_id: 'order-7', payment_status: 'failed' },
      second: { response_order_id: 'order-7' },
      found: false,
    },
    {
      why: 'online orders that the storefront calls the same',
      first: { api_source: 'ONLINE_MENU', provider_reference: 'PAID', response_order_id: 'a' },
      second: { api_source: 'ONLINE_MENU', provider_reference: 'PAID', response_order_id: 'b' },
      found: false,
    },
  ])('suspect a charge taken twice, not what looks alike: $why', async (pair) => {
    const { client } = await signUpOwner()
    const { first, second, apart = 180, found } = pair
    const rows = [
      { ...sale, reference: 'first', created_at: ago(1000), ...first },
      { ...sale, reference: 'second', created_at: ago(1000 - apart), ...second },
    ]
    await client.from('payments').insert(rows, { defaultToNull: false }).throwOnError()
    const { data } = await client.from('suspected_duplicate_payments').select()
    const suspected = { amount: 5, payment_method: 'cash', seconds_apart: 180 }
    expect(data).toEqual(found ? [expect.objectContaining(suspected)] : [])
  })

  test('suspect two payments of one ticket', async () => {
    const { client } = await signUpOwner()
    const [paid, again, other] = [randomUUID(), randomUUID(), randomUUID()]
    const rows = [paid, again, other].map((client_txn_id) => ({
      ...sale,
      client_txn_id,
      reference: client_txn_id,
      created_at: ago(60),
    }))
    await client.from('payments').insert(rows).throwOnError()
    const tickets = [{ paid_by: paid, paid_again_by: [again] }, { paid_by: other }]
    await client.from('saved_orders').insert(tickets, { defaultToNull: false }).throwOnError()
    expect((await client.from('suspected_duplicate_payments').select()).data).toHaveLength(1)
  })
})
