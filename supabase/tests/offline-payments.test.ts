import { randomUUID } from 'node:crypto'

import { signUpOwner, type Account } from '@test/backend'

const noon = '2026-01-05T12:00:00+00:00'
const later = '2026-01-05T13:00:00+00:00'

let client: Account['client']

beforeAll(async () => {
  client = (await signUpOwner()).client
})

const aSale = (over: object = {}) => ({
  reference: `REZ-${randomUUID()}`,
  client_txn_id: randomUUID(),
  amount: 3000,
  payment_method: 'cash',
  created_at: noon,
  updated_at: noon,
  ...over,
})
type Sale = ReturnType<typeof aSale>

const linesOf = (...totals: number[]) => totals.map((total_price) => ({ id: randomUUID(), total_price }))

async function send(sale: object, items?: unknown) {
  const { data } = await client
    .rpc('sync_offline_payment', { p_payment: sale, p_items: items })
    .throwOnError()
  return data as { payment: Record<string, unknown>; items: Record<string, unknown>[]; created: boolean }
}

async function readSales({ reference }: { reference: string }) {
  const { data } = await client
    .from('payments')
    .select('*, payment_items(*), parts:payment_parts(*)')
    .like('reference', `${reference}%`)
    .order('reference')
    .throwOnError()
  return data!
}

/** Records a sale as an online register does. The backend makes the ids of the lines. */
async function insertOnline(sale: Sale, totals: number[]) {
  const row = { ...sale, api_source: 'TERMINAL' }
  const { data } = await client.from('payments').insert(row).select('id').single().throwOnError()
  const lines = totals.map((total_price) => ({ payment_id: data!.id, total_price }))
  await client.from('payment_items').insert(lines).throwOnError()
}

describe('a sale is stored once, with its lines once', () => {
  const ways: { why: string; deliver: (sale: Sale, items: object[]) => Promise<unknown> }[] = [
    {
      why: 'sent twice',
      deliver: async (sale, items) => {
        expect(await send(sale, items)).toMatchObject({ created: true, items: [{}, {}] })
        expect(await send(sale, items)).toMatchObject({ created: false, items: [{}, {}] })
      },
    },
    {
      why: 'sent several times at once',
      deliver: async (sale, items) => {
        const answers = await Promise.all([1, 2, 3, 4].map(() => send(sale, items)))
        expect(answers.filter(({ created }) => created)).toHaveLength(1)
        expect(new Set(answers.map(({ payment }) => payment.id)).size).toBe(1)
      },
    },
    {
      why: 'lines sent after the payment',
      deliver: async (sale, items) => {
        await send(sale)
        await send(sale, items)
      },
    },
    {
      why: 'a lost line sent again with the others',
      deliver: async (sale, items) => {
        await send(sale, items.slice(1))
        await send(sale, items)
      },
    },
    {
      why: 'after a plain insert whose answer was lost',
      deliver: async (sale, items) => {
        await insertOnline(sale, [1000, 2000])
        await send(sale, items)
      },
    },
    {
      why: 'after a plain insert that lost its lines',
      deliver: async (sale, items) => {
        await insertOnline(sale, [])
        await send(sale, items)
      },
    },
    {
      why: 'after a plain insert without a transaction id',
      deliver: async (sale, items) => {
        await insertOnline({ ...sale, client_txn_id: null as never }, [1000, 2000])
        await send(sale, items)
      },
    },
    {
      why: 'arguments as JSON text',
      deliver: (sale, items) => send(JSON.stringify(sale) as never, JSON.stringify(items)),
    },
  ]

  test.each(ways)('$why', async ({ deliver }) => {
    const sale = aSale()
    await deliver(sale, linesOf(1000, 2000))
    const [stored, ...more] = await readSales(sale)
    expect(more).toEqual([])
    expect(stored).toMatchObject({ reference: sale.reference, client_txn_id: sale.client_txn_id })
    expect(stored.payment_items.map((line: { total_price: number }) => line.total_price).sort()).toEqual([
      1000, 2000,
    ])
  })
})

test('another sale that drew the same reference is stored beside the first', async () => {
  const first = aSale()
  const second = aSale({ reference: first.reference, amount: 4500 })
  await send(first, linesOf(3000))
  await send(second, linesOf(4500))
  await send(second, linesOf(4500))
  const suffix = second.client_txn_id.slice(0, 8)
  expect(await readSales(first)).toMatchObject([
    { reference: first.reference, amount: 3000, payment_items: [{ total_price: 3000 }] },
    { reference: `${first.reference}-${suffix}`, amount: 4500, payment_items: [{ total_price: 4500 }] },
  ])
})

describe('what a sale sent again may change', () => {
  const gateway = { response_order_id: 'order-1', provider_metadata: { paid: true } }

  test.each([
    {
      why: 'a newer status and time are taken',
      stored: { payment_status: 'partial', provider_metadata: { balance_due: 1000 } },
      sent: { payment_status: 'paid', provider_metadata: '{"balance_due": 0}', created_at: later },
      left: { payment_status: 'paid', provider_metadata: { balance_due: 0 }, created_at: later },
    },
    {
      why: 'an older one is not',
      stored: { payment_status: 'partial', updated_at: later },
      sent: { payment_status: 'unpaid', updated_at: noon, created_at: later },
      left: { payment_status: 'partial', updated_at: later, created_at: noon },
    },
    {
      why: 'a received payment never goes back, and keeps the answer that confirmed it',
      stored: { payment_status: 'Success', ...gateway },
      sent: {
        payment_status: 'Pending',
        response_order_id: 'order-2',
        provider_metadata: {},
        created_at: later,
      },
      left: { payment_status: 'Success', ...gateway, created_at: later },
    },
    {
      why: 'what the device does not know stays',
      stored: { payment_status: 'completed', ...gateway },
      sent: {
        payment_status: 'completed',
        response_order_id: null,
        provider_metadata: null,
        created_at: later,
      },
      left: { ...gateway, created_at: later },
    },
    {
      why: 'amount and reference never change',
      stored: {},
      sent: { amount: 9999, reference: 'REZ-other' },
      left: { amount: 3000 },
    },
  ])('$why', async ({ stored, sent, left }) => {
    const sale = aSale(stored)
    await send(sale)
    await send({ ...sale, updated_at: later, ...sent })
    const sales = await readSales(sale)
    expect(sales).toHaveLength(1)
    expect(sales[0]).toMatchObject(left)
  })

  test('missing attribution is filled in without making the sale look edited', async () => {
    const sale = aSale()
    await send(sale)
    const member = randomUUID()
    const { payment } = await send({ ...sale, team_member_id: member })
    expect(payment).toMatchObject({ team_member_id: member })
    expect(Date.parse(payment.updated_at as string)).toBe(Date.parse(noon))
    const other = await send({ ...sale, team_member_id: randomUUID() })
    expect(other.payment).toMatchObject({ team_member_id: member })
  })
})

test('nothing that a sale names has to be there', async () => {
  const missing = {
    customer_id: randomUUID(),
    discount_id: '',
    location_id: 'main',
    shift_log_id: randomUUID(),
  }
  const line = {
    ...linesOf(3000)[0],
    item_id: randomUUID(),
    variation_id: randomUUID(),
    tax_details: [{ rate: 18 }],
  }
  const { payment, items } = await send(aSale(missing), [line])
  expect(payment).toMatchObject({
    ...missing,
    customer_id: null,
    discount_id: null,
    location_id: null,
    api_source: 'OFFLINE',
    payment_status: 'completed',
  })
  expect(items).toMatchObject([
    { item_id: null, variation_id: null, quantity: 1, tax_details: '[{"rate": 18}]' },
  ])
})

test('a split sale gets its parts from its summary, once', async () => {
  const parts = [
    { amount: 1000, paymentMethod: 'cash', displayMethod: 'Cash' },
    { amount: 2000, paymentMethod: 'M-Pesa', displayMethod: null },
  ]
  const response_desc = JSON.stringify({ split: { total: 3000, parts } })
  const sale = aSale({ api_source: 'SPLIT', response_desc })
  await send(sale)
  await send(sale)
  const [stored] = await readSales(sale)
  expect(stored.parts).toMatchObject([
    {
      part_index: 0,
      payment_method: 'cash',
      network_name: 'Cash',
      amount: 1000,
      reference: `${sale.reference}-1`,
    },
    {
      part_index: 1,
      payment_method: 'M-Pesa',
      network_name: null,
      amount: 2000,
      reference: `${sale.reference}-2`,
    },
  ])
  const unreadable = aSale({ api_source: 'SPLIT', response_desc: 'Paid in two parts' })
  await send(unreadable)
  expect(await readSales(unreadable)).toMatchObject([{ parts: [] }])
})

test.each(['client_txn_id', 'reference'])('a sale without %s is refused', async (column) => {
  const { error } = await client.rpc('sync_offline_payment', { p_payment: aSale({ [column]: '' }) })
  expect(error?.code).toBe('22023')
})
