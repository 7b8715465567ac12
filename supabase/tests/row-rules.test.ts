import { randomUUID } from 'node:crypto'

import type { Database } from '@/types/database'

import { anonymous, operator, signUpOwner, type Account } from '@test/backend'

type Tables = Database['public']['Tables']
type TableName = keyof Tables

/** One row of the owner for every table. The type makes sure that none is missing. The first column is the key. */
const rowsOf = (owner: string, paymentId: number, id: (name: string) => string) =>
  ({
    profiles: { id: owner },
    pos_locations: { id: id('location'), user_id: owner, name: 'Main' },
    location_pos_policies: { location_id: id('location') },
    location_ticket_action_policies: { location_id: id('location') },
    job_roles: { id: randomUUID(), business_owner_id: owner, name: 'Cashier' },
    team_members: { id: id('member'), business_owner_id: owner, preferred_name: 'Ada', pin_code: '1234' },
    pos_shifts: { id: id('shift'), user_id: owner, name: 'Morning' },
    clock_sessions: { id: randomUUID(), business_owner_id: owner, clock_in_time: '2026-01-01T08:00:00Z' },
    shift_logs: { id: randomUUID(), business_owner_id: owner, clock_in_time: '2026-01-01T08:00:00Z' },
    clock_event_sync_receipts: { event_id: randomUUID(), business_owner_id: owner },
    shift_assignments: {
      id: randomUUID(),
      business_owner_id: owner,
      team_member_id: id('member'),
      shift_id: id('shift'),
    },
    team_member_sales: { id: randomUUID(), business_owner_id: owner, team_member_id: id('member') },
    pos_departments: { id: randomUUID(), user_id: owner, name: 'Bar' },
    pos_categories: { id: randomUUID(), user_id: owner, name: 'Drinks' },
    pos_units: { id: randomUUID(), user_id: owner, name: 'Piece', abbreviation: 'pc' },
    pos_items: { id: id('item'), user_id: owner, name: 'Tea' },
    pos_variations: { id: id('variation'), user_id: owner, item_id: id('item'), stock_quantity: 1 },
    inventory_movements: {
      id: randomUUID(),
      user_id: owner,
      variation_id: id('variation'),
      quantity_delta: 1,
      movement_type: 'recount',
    },
    pos_discounts: { id: randomUUID(), user_id: owner, name: 'Regulars', type: 'percentage' },
    pos_taxes: { id: id('tax'), user_id: owner, name: 'VAT' },
    pos_tax_items: { id: randomUUID(), user_id: owner, tax_id: id('tax'), item_id: id('item') },
    pos_modifier_groups: { id: id('group'), user_id: owner, name: 'Milk' },
    pos_modifier_options: { id: randomUUID(), user_id: owner, group_id: id('group'), name: 'Oat' },
    pos_item_modifier_groups: {
      id: randomUUID(),
      user_id: owner,
      item_id: id('item'),
      group_id: id('group'),
    },
    pos_recipes: { id: id('recipe'), user_id: owner, name: 'Syrup' },
    pos_recipe_stock_movements: {
      id: randomUUID(),
      user_id: owner,
      recipe_id: id('recipe'),
      movement_type: 'purchase',
      quantity: 1,
    },
    pos_variation_recipes: {
      id: randomUUID(),
      user_id: owner,
      variation_id: id('variation'),
      recipe_id: id('recipe'),
    },
    pos_product_recipes: { id: randomUUID(), user_id: owner, item_id: id('item'), recipe_id: id('recipe') },
    pos_storage_items: { id: randomUUID(), user_id: owner },
    pos_recipe_components: { id: randomUUID(), recipe_id: id('recipe') },
    customers: { id: id('customer'), user_id: owner, first_name: 'Cy' },
    customer_groups: { id: id('customerGroup'), user_id: owner, name: 'Regulars' },
    customer_group_members: { id: randomUUID(), customer_id: id('customer'), group_id: id('customerGroup') },
    customer_transactions: { id: randomUUID(), user_id: owner, customer_id: id('customer') },
    loyalty_programs: { id: id('program'), user_id: owner },
    loyalty_rules: { id: randomUUID(), program_id: id('program'), rule_type: 'visit' },
    loyalty_tiers: { id: randomUUID(), program_id: id('program'), name: 'Gold' },
    loyalty_promotions: { id: id('promotion'), program_id: id('program'), promotion_type: 'bonus_points' },
    loyalty_promotion_locations: {
      id: randomUUID(),
      promotion_id: id('promotion'),
      location_id: id('location'),
    },
    loyalty_promotion_items: { id: randomUUID(), promotion_id: id('promotion'), item_id: id('item') },
    loyalty_promotion_categories: {
      id: randomUUID(),
      promotion_id: id('promotion'),
      category_id: randomUUID(),
    },
    customer_loyalty_wallets: { id: id('wallet'), user_id: owner, customer_id: id('customer') },
    loyalty_transactions: {
      id: randomUUID(),
      user_id: owner,
      wallet_id: id('wallet'),
      transaction_type: 'earn',
      points_amount: 1,
    },
    payments: {
      reference: randomUUID(),
      user_id: owner,
      api_source: 'TERMINAL',
      amount: 5,
      response_order_id: 'request-1',
    },
    payment_items: { id: randomUUID(), user_id: owner, payment_id: paymentId },
    payment_parts: { id: randomUUID(), user_id: owner, payment_id: paymentId, part_index: 0, amount: 5 },
    receipts: { id: randomUUID(), user_id: owner, payment_id: paymentId },
    payment_provider_settings: {
      id: randomUUID(),
      user_id: owner,
      country_code: 'TZ',
      context: 'checkout',
      provider: 'snippe',
    },
    payment_callbacks: { id: randomUUID(), user_id: owner },
    payment_reconciliations: { id: randomUUID(), user_id: owner },
    pos_transactions: { id: id('transaction'), user_id: owner },
    pos_transaction_items: { id: randomUUID(), transaction_id: id('transaction') },
    invoices: { id: id('invoice'), user_id: owner },
    invoice_items: { id: randomUUID(), invoice_id: id('invoice') },
    invoice_payments: { id: randomUUID(), invoice_id: id('invoice') },
    pos_floors: { id: randomUUID(), user_id: owner, name: 'Garden' },
    pos_tables: { id: randomUUID(), user_id: owner, name: 'Table 1' },
    saved_orders: { id: id('ticket'), user_id: owner },
    saved_order_items: { id: randomUUID(), saved_order_id: id('ticket') },
    ticket_assignments: { id: randomUUID(), user_id: owner, ticket_id: id('ticket') },
    ticket_links: { ticket_id: id('ticket'), linked_id: id('ticket'), user_id: owner },
    ticket_changes: { id: randomUUID(), user_id: owner },
    ticket_rounds: {
      change_id: randomUUID(),
      user_id: owner,
      previous_id: 0,
      ticket_id: id('ticket'),
      is_first: true,
      ticket: {},
      lines: [],
    },
    line_trails: { line_id: randomUUID(), next_id: randomUUID(), user_id: owner, is_apart: false },
    taken_off_lines: { ticket_id: id('ticket'), user_id: owner, line: {} },
    ticket_action_events: {
      id: randomUUID(),
      user_id: owner,
      idempotency_key: 'print-1',
      action: 'bill_print',
    },
    menu_order_inquiries: { id: id('inquiry'), business_owner_id: owner, status: 'ACKNOWLEDGED' },
    menu_order_payments: { id: randomUUID(), inquiry_id: id('inquiry') },
    kds_push_tokens: { id: randomUUID(), user_id: owner, token: 'kitchen' },
    pos_vendors: { id: id('vendor'), user_id: owner, profile_id: owner, name: 'Dairy' },
    pos_expenses: { id: id('bill'), user_id: owner, profile_id: owner, vendor_id: id('vendor'), amount: 9 },
    pos_expense_payments: {
      id: randomUUID(),
      user_id: owner,
      profile_id: owner,
      expense_id: id('bill'),
      amount: 1,
    },
    pos_devices: { id: randomUUID(), user_id: owner, device_uid: 'tablet' },
    pos_push_tokens: { token: randomUUID(), user_id: owner },
    user_notifications: { id: randomUUID(), user_id: owner, event_key: 'ticket:1' },
    app_broadcast_notifications: { id: randomUUID(), target_user_id: owner },
    email_log: { id: randomUUID(), user_id: owner, recipient: 'ada@example.com' },
    // Shared by all accounts
    system_units: { id: randomUUID(), name: randomUUID(), abbreviation: 'x', category: 'Count' },
    pos_expense_categories: { category_key: randomUUID(), display_name: 'Other' },
  }) satisfies { [Name in TableName]: Tables[Name]['Insert'] }

const names = Object.keys(rowsOf('', 0, String)) as TableName[]
const READ_BY_ALL: string[] = ['system_units', 'pos_expense_categories']

const ids = new Map<string, string>()
/** The same id for the same name, since rows refer to each other. */
function idOf(name: string) {
  if (!ids.has(name)) ids.set(name, randomUUID())
  return ids.get(name)!
}

let owner: Account
let stranger: Account
let rows: Record<TableName, Record<string, unknown>>

beforeAll(async () => {
  ;[owner, stranger] = await Promise.all([signUpOwner(), signUpOwner()])
  const sale = { reference: randomUUID(), user_id: owner.userId, api_source: 'TERMINAL', amount: 5 }
  const { data: payment } = await operator()
    .from('payments')
    .insert({ ...sale, response_order_id: 'request-1' })
    .select('id')
    .single()
    .throwOnError()
  rows = rowsOf(owner.userId, payment!.id, idOf)
  for (const name of names) {
    // Other test files count these rows, so this uses one that is there.
    if (READ_BY_ALL.includes(name)) {
      rows[name] = (await operator().from(name).select().limit(1).single().throwOnError()).data!
    } else if (name !== 'profiles') await operator().from(name).insert(rows[name]).throwOnError()
  }
})

test.each(names)('%s: another account reads and writes nothing, no account gets an error', async (name) => {
  const row = rows[name]
  const [key, value] = Object.entries(row)[0]!
  const asStranger = () => stranger.client.from(name)

  const own = await owner.client.from(name).select().eq(key, value)
  if (name === 'email_log') expect(own.error?.code).toBe('42501')
  else expect(own.data).toHaveLength(1)

  const read = await asStranger().select().eq(key, value)
  expect(read.data ?? []).toHaveLength(READ_BY_ALL.includes(name) ? 1 : 0)

  await asStranger().update(row).eq(key, value)
  await asStranger().delete().eq(key, value)
  const copy = key === 'id' && name !== 'profiles' ? { ...row, id: randomUUID() } : row
  const inserted = await asStranger().insert(copy)
  expect(inserted.error?.code).toBe(name === 'pos_expense_payments' ? 'P0002' : '42501')
  const { data: stored } = await operator().from(name).select().eq(key, value)
  expect(stored).toEqual([expect.objectContaining(own.data?.[0] ?? row)])

  const signedOut = await anonymous().from(name).select().limit(1)
  expect({ data: signedOut.data, code: signedOut.error?.code }).toEqual({ data: null, code: '42501' })
})

test.each([
  'tickets_with_team_info',
  'unattributed_payments',
  'suspected_duplicate_payments',
  'inventory_balance_drift',
])('%s: shows own rows only, and an error without a session', async (view) => {
  const { data, error } = await stranger.client.from(view).select()
  expect({ data, error }).toEqual({ data: [], error: null })
  expect((await owner.client.from(view).select()).data).not.toHaveLength(0)
  expect((await anonymous().from(view).select()).error?.code).toBe('42501')
})

test.each<{ child: string; row: Record<string, number> }>([
  { child: 'payment_items', row: {} },
  { child: 'payment_parts', row: { part_index: 7, amount: 1 } },
  { child: 'receipts', row: {} },
])('$child cannot be hung on a sale of another account', async ({ child, row }) => {
  const { client } = stranger
  const sale = { reference: randomUUID(), api_source: 'TERMINAL', amount: 1 }
  const { data: mine } = await client.from('payments').insert(sale).select('id').single().throwOnError()
  const foreign = { payment_id: rows.payment_items.payment_id }
  expect((await client.from(child).insert({ ...row, ...foreign })).error?.code).toBe('42501')
  const own = { ...row, payment_id: mine!.id }
  const { data: stored } = await client.from(child).insert(own).select('id').single().throwOnError()
  expect((await client.from(child).update(foreign).eq('id', stored!.id)).error?.code).toBe('42501')
})

describe('what another account stores takes no place:', () => {
  test('the points of a sale are booked, and taken back', async () => {
    const keys = ['pos-payment', 'paid-twice'].map((name) => `${name}:${rows.payment_items.payment_id}`)
    for (const { client } of [stranger, owner]) {
      const [customer_id, wallet_id] = [randomUUID(), randomUUID()]
      await client.from('customers').insert({ id: customer_id, first_name: 'Di' }).throwOnError()
      await client.from('customer_loyalty_wallets').insert({ id: wallet_id, customer_id }).throwOnError()
      for (const idempotency_key of keys) {
        const points = { wallet_id, transaction_type: 'earn', points_amount: 1, idempotency_key }
        await client.from('loyalty_transactions').insert(points).throwOnError()
        const again = await client.from('loyalty_transactions').insert(points)
        expect(again.error?.code).toBe('23505')
      }
    }
  })

  test('a deleted item keeps its name for a register that still sells it', async () => {
    const id = randomUUID()
    for (const [name, { client }] of [['Chapati', owner] as const, ['Mine', stranger] as const]) {
      await client.from('pos_items').insert({ id, name }).throwOnError()
      await client.from('pos_items').delete().eq('id', id).throwOnError()
    }
    const { payment_id } = rows.payment_items
    await owner.client.from('payment_items').insert({ payment_id, item_id: id }).throwOnError()
    const { data } = await owner.client.from('pos_items').select('name').eq('id', id)
    expect(data).toEqual([{ name: 'Chapati' }])
  })
})

test('only the storefront’s server leaves an order: no visitor, and not the owner either', async () => {
  const order = { business_owner_id: owner.userId, total_amount: -5 }
  const leave = async (client: Account['client']) =>
    (await client.from('menu_order_inquiries').insert(order)).error?.code
  const codes = await Promise.all([anonymous(), stranger.client, owner.client, operator()].map(leave))
  expect(codes).toEqual(['42501', '42501', '42501', undefined])
})

test.each<{ table: TableName; column: string; parent: TableName; row?: object }>([
  { table: 'pos_items', column: 'category_id', parent: 'pos_categories', row: { name: 'Tea' } },
  { table: 'pos_categories', column: 'parent_id', parent: 'pos_categories', row: { name: 'Hot' } },
  { table: 'pos_variations', column: 'item_id', parent: 'pos_items' },
  { table: 'ticket_assignments', column: 'ticket_id', parent: 'saved_orders' },
  { table: 'pos_expenses', column: 'vendor_id', parent: 'pos_vendors', row: { amount: 1 } },
])('$table.$column cannot point at a row of another account', async ({ table, column, parent, row }) => {
  const { error } = await stranger.client.from(table).insert({ ...row, [column]: rows[parent].id })
  expect(error?.code).toBe('23503')
})

test('a row cannot be moved under a foreign parent, but may arrive together with its own', async () => {
  const [parent, child] = [randomUUID(), randomUUID()]
  const categories = () => stranger.client.from('pos_categories')
  await categories()
    .insert([
      { id: child, name: 'Hot', parent_id: parent },
      { id: parent, name: 'Drinks', parent_id: null },
    ])
    .throwOnError()
  const moved = await categories().update({ parent_id: rows.pos_categories.id }).eq('id', child)
  expect(moved.error?.code).toBe('23503')
})

test('a stranger cannot take the place of a customer’s wallet', async () => {
  const customer_id = randomUUID()
  await owner.client.from('customers').insert({ id: customer_id, first_name: 'Di' }).throwOnError()
  const open = async ({ client }: Account) =>
    (await client.from('customer_loyalty_wallets').insert({ customer_id })).error?.code
  expect([await open(stranger), await open(owner)]).toEqual(['23503', undefined])
})
