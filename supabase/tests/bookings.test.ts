/*
 * Tests the database functions that book loyalty points, move stock, mark bills overdue, look up
 * accounts and refuse transactions. One owner is signed up first and shared, so the tests insert
 * the sales, recipes and bills they examine. The owner's client does most of the work, the
 * operator acts across owners, and the anonymous client asks without an account.
 */
import { randomUUID } from 'node:crypto'

import { anonymous, operator, signUpOwner, type Account } from '@test/backend'

let account: Account
let client: Account['client']

beforeAll(async () => {
  account = await signUpOwner()
  client = account.client
})

/**
 * A refused insert throws here, so a test cannot go on with a missing id.
 */
async function insert(table: string, row: object) {
  const { data } = await client.from(table).insert(row).select('id').single().throwOnError()
  return data!.id
}

/**
 * The given fields are spread last and override the defaults. The random reference keeps the sales
 * apart.
 */
const insertSale = (sale: object) =>
  insert('payments', { reference: randomUUID(), api_source: 'TERMINAL', amount: 100, ...sale })

describe('loyalty points', () => {
  // Base and bonus add up to the points: 5 are sent as 4.5 and 0.5. The program id differs in each
  // call, so a repeat must be recognised by its payment.
  const accrue = (p_payment_id: number, p_points: number) =>
    client.rpc('accrue_loyalty_points', {
      p_payment_id,
      p_points,
      p_program_id: randomUUID(),
      p_base_points: p_points - 0.5,
      p_bonus_points: 0.5,
    })

  test('are booked once for each sale', async () => {
    const customer_id = await insert('customers', { first_name: 'Cy' })
    const [first, second] = [await insertSale({ customer_id }), await insertSale({ customer_id })]
    // Three calls run at once for one sale. One of them may book, and all three must name the same
    // transaction.
    const answers = await Promise.all([1, 2, 3].map(() => accrue(first, 10).throwOnError()))
    expect(answers.map(({ data }) => data.accrued).sort()).toEqual([false, false, true])
    expect(new Set(answers.map(({ data }) => data.transaction_id)).size).toBe(1)
    // 10 points from the first sale and 5 from the second make 15. Had the repeats been booked as
    // well, it would be 35.
    expect((await accrue(second, 5)).data).toMatchObject({ accrued: true, points_balance: 15 })

    const { data: wallets } = await client
      .from('customer_loyalty_wallets')
      .select()
      .eq('customer_id', customer_id)
    expect(wallets).toMatchObject([{ points_balance: 15, lifetime_earned: 15, lifetime_redeemed: 0 }])
    const { data: ledger } = await client.from('loyalty_transactions').select().eq('payment_id', second)
    expect(ledger).toMatchObject([
      {
        transaction_type: 'earn',
        points_amount: 5,
        balance_after: 15,
        reason: 'POS loyalty accrual',
        reference_type: 'payment',
        reference_id: String(second),
        idempotency_key: `pos-payment:${second}`,
        rule_snapshot: { basePoints: 4.5, bonusPoints: 0.5 },
      },
    ])
  })

  test('need a sale with a customer', async () => {
    // The first sale exists but has no customer, and it gets the same answer as the fixed id 1.
    const errors = [await accrue(await insertSale({}), 10), await accrue(1, 10)].map(({ error }) => error)
    expect(errors).toMatchObject(Array(2).fill({ code: 'P0002', message: 'Payment not found' }))
  })
})

test("an ingredient's stock changes once for each movement, also below nothing", async () => {
  const p_recipe_id = await insert('pos_recipes', { name: 'Syrup', current_stock: 2 })
  const adjust = (p_quantity: number, more: object = {}) =>
    client.rpc('adjust_recipe_stock', {
      p_movement_id: randomUUID(),
      p_recipe_id,
      p_movement_type: 'production',
      p_quantity,
      ...more,
    })
  // Spread last, this id replaces the random one, so the next two calls are one movement sent
  // twice.
  const once = { p_movement_id: randomUUID() }
  // 2 less 2.5 is -0.5. The repeat reports that stock without changing it, and 4 more under a new
  // id give 3.5.
  expect((await adjust(-2.5, once)).data).toEqual({ applied: true, current_stock: -0.5 })
  expect((await adjust(-2.5, once)).data).toEqual({ applied: false, current_stock: -0.5 })
  expect((await adjust(4)).data).toEqual({ applied: true, current_stock: 3.5 })
  expect((await adjust(1, { p_recipe_id: randomUUID() })).error).toMatchObject({ code: 'P0002' })
})

describe('bills turn overdue', () => {
  // These two are 26 hours apart, so never on the same day.
  const [west, east] = ['Etc/GMT+12', 'Etc/GMT-14']
  // The en-CA locale writes a date as YYYY-MM-DD, the form that due_date takes.
  const dayIn = (timeZone: string) => new Date().toLocaleDateString('en-CA', { timeZone })

  // The time zone belongs to the location, so a bill gets a location of its own. Cases that name
  // no zone use UTC.
  async function aBill(bill: object, report_timezone = 'UTC') {
    const location_id = await insert('pos_locations', { name: 'Main', report_timezone })
    const vendor_id = await insert('pos_vendors', { name: 'Dairy' })
    return insert('pos_expenses', { vendor_id, location_id, amount: 9, ...bill })
  }
  const statusOf = async (id: string) =>
    (await operator().from('pos_expenses').select('status').eq('id', id).single()).data!.status

  // The sign in Etc zone names is reversed: west is 12 hours behind UTC, east 14 hours ahead. A
  // bill due on today's date in the west is therefore late at a location in the east, but not at
  // one in the west.
  test.each([
    { why: 'the day after they were due', bill: { due_date: dayIn(west) }, zone: east, status: 'overdue' },
    { why: 'not on the day itself', bill: { due_date: dayIn(west) }, zone: west, status: 'outstanding' },
    {
      why: 'also when a part is paid',
      bill: { due_date: '2026-01-05', status: 'partial' },
      status: 'overdue',
    },
    { why: 'not when they are paid', bill: { due_date: '2026-01-05', status: 'paid' }, status: 'paid' },
    { why: 'not without a date', bill: {}, status: 'outstanding' },
  ])('$why', async ({ bill, zone, status }) => {
    const id = await aBill(bill, zone)
    await client.rpc('update_overdue_expenses').throwOnError()
    expect(await statusOf(id)).toBe(status)
  })

  test('an owner changes own bills, the schedule all of them', async () => {
    const id = await aBill({ due_date: '2026-01-05' })
    const stranger = await signUpOwner()
    // The stranger's call must succeed, and still leave this bill as it was.
    await stranger.client.rpc('update_overdue_expenses').throwOnError()
    expect(await statusOf(id)).toBe('outstanding')
    await operator().rpc('update_overdue_expenses').throwOnError()
    expect(await statusOf(id)).toBe('overdue')
  })
})

test.each(['check_user_exists', 'check_user_exists_simple'])('%s tells who has an account', async (name) => {
  const ask = async (email_input: string | null) => (await anonymous().rpc(name, { email_input })).data
  // Capitals and blanks around the address make no difference.
  expect(await ask(` ${account.email.toUpperCase()} `)).toBe(true)
  expect(await ask(`${randomUUID()}@example.com`)).toBe(false)
  expect(await ask(null)).toBe(false)
})

test.each([
  ['begin_transaction', {}],
  ['commit_transaction', { client_id: 'a' }],
  ['rollback_transaction', { client_id: 'a' }],
])('%s is refused rather than imitated', async (name, args) => {
  // 0A000 is the SQL code for a feature that is not supported.
  expect((await client.rpc(name, args)).error).toMatchObject({
    code: '0A000',
    message: 'Transactions over several requests are not supported',
  })
})
