import { randomUUID } from 'node:crypto'

import { anonymous, operator, signUpOwner, type Account } from '@test/backend'

let owner: Account
let stranger: Account
/** The stranger's own, of the same name as the owner's. */
let soda: string
const ids: Record<string, string> = {}

async function insert(table: string, row: object) {
  const { data } = await owner.client.from(table).insert(row).select('id').single().throwOnError()
  return (ids[table] = data!.id)
}

beforeAll(async () => {
  ;[owner, stranger] = await Promise.all([signUpOwner(), signUpOwner()])
  for (const account of [owner, stranger]) {
    const named = { owner_user_id: account.userId, requested_pin: '0001' }
    await account.client.rpc('ensure_owner_team_member', named).throwOnError()
  }
  const { data } = await owner.client.from('team_members').select('id').single().throwOnError()
  ids.team_members = data!.id
  await insert('pos_locations', { name: 'Main' })
  const item_id = await insert('pos_items', { name: 'Soda' })
  const own = { name: 'Soda', is_active: false }
  soda = (await stranger.client.from('pos_items').insert(own).select('id').single().throwOnError()).data!.id
  await insert('pos_variations', { item_id, stock_quantity: 10 })
  await insert('pos_recipes', { name: 'Syrup' })
  const customer_id = await insert('customers', { first_name: 'Cy' })
  await insert('payments', { reference: randomUUID(), api_source: 'TERMINAL', amount: 1, customer_id })
  const order = { business_owner_id: owner.userId }
  const { data: placed } = await operator()
    .from('menu_order_inquiries')
    .insert(order)
    .select('id')
    .single()
    .throwOnError()
  ids.menu_order_inquiries = placed!.id
  await insert('saved_orders', { ticket_name: 'Ada' })
  await insert('saved_order_items', { saved_order_id: ids.saved_orders, total_price: 5 })
  const log = { team_member_id: ids.team_members, clock_in_time: '2026-01-05T08:00:00Z' }
  await insert('shift_logs', log)
  const event = { p_ticket_id: ids.saved_orders, p_action: 'bill_print' }
  const { data: events } = await owner.client.rpc('authorize_ticket_action', event).throwOnError()
  ids.ticket_action_events = events[0].event_id
})

const calls: { name: string; args: () => object; code?: string; answer?: unknown }[] = [
  {
    name: 'adjust_variation_stock_and_log',
    args: () => ({
      p_variation_id: ids.pos_variations,
      p_new_stock_quantity: 0,
      p_user_id: stranger.userId,
      p_adjustment_type: 'recount',
      p_adjustment_amount: 0,
      p_previous_stock: 0,
    }),
    code: 'P0002',
  },
  {
    name: 'replace_items',
    args: () => ({ p_old_ids: [ids.pos_items], p_new_ids: [ids.pos_items] }),
    answer: null,
  },
  { name: 'replace_items', args: () => ({ p_old_ids: [ids.pos_items], p_new_ids: [soda] }), answer: null },
  {
    name: 'get_unified_sales_report',
    args: () => ({ p_user_id: owner.userId, p_start: '2020-01-01', p_end: '2999-01-01' }),
    code: '42501',
  },
  {
    name: 'save_ticket_with_items',
    args: () => ({ p_ticket: { id: ids.saved_orders, user_id: owner.userId, ticket_name: 'Mine' } }),
    code: '42501',
  },
  {
    name: 'save_ticket_with_items',
    args: () => ({ p_ticket: { id: randomUUID() }, p_items: [{ id: ids.saved_order_items, note: 'Mine' }] }),
    // It gets an id of its own. Otherwise somebody who uses the wanted id could block the ticket.
    answer: expect.objectContaining({ items: [expect.objectContaining({ note: 'Mine' })] }),
  },
  {
    name: 'save_online_sale',
    args: () => ({ p_payment: {}, p_ticket: { id: ids.menu_order_inquiries }, p_lines: [] }),
    code: 'P0002',
  },
  {
    name: 'merge_tickets',
    args: () => ({ p_target_id: randomUUID(), p_source_id: ids.saved_orders }),
    code: 'P0002',
  },
  {
    name: 'split_ticket',
    args: () => ({ p_ticket_id: ids.saved_orders, p_moves: [{ id: ids.saved_order_items, quantity: 1 }] }),
    code: 'P0002',
  },
  {
    name: 'authorize_ticket_action',
    args: () => ({ p_ticket_id: ids.saved_orders, p_action: 'bill_print', p_pin: '0001' }),
    code: 'P0002',
  },
  {
    name: 'complete_ticket_action_event',
    args: () => ({ p_event_id: ids.ticket_action_events, p_status: 'failed' }),
    answer: null,
  },
  {
    name: 'sync_offline_ticket_action_event',
    args: () => ({ p_event: { id: randomUUID(), ticket_id: ids.saved_orders, action: 'bill_print' } }),
    answer: null,
  },
  {
    name: 'update_location_ticket_action_policy',
    args: () => ({
      p_location_id: ids.pos_locations,
      p_pin: '0001',
      p_require_bill_reprint_override: true,
      p_require_ticket_print_override: true,
      p_require_add_items_override: true,
    }),
    code: 'P0002',
  },
  { name: 'ensure_owner_team_member', args: () => ({ owner_user_id: owner.userId }), code: '42501' },
  { name: 'ensure_owner_role_and_member', args: () => ({ owner_user_id: owner.userId }), code: '42501' },
  { name: 'generate_unique_pin', args: () => ({ p_owner_id: owner.userId }), code: '42501' },
  { name: 'get_active_shift_log', args: () => ({ p_team_member_id: ids.team_members }), answer: [] },
  { name: 'start_shift', args: () => ({ p_team_member_id: ids.team_members }), code: 'P0002' },
  { name: 'end_shift', args: () => ({ p_shift_log_id: ids.shift_logs }), code: 'P0002' },
  {
    name: 'accrue_loyalty_points',
    args: () => ({
      p_payment_id: ids.payments,
      p_program_id: null,
      p_points: 1,
      p_base_points: 1,
      p_bonus_points: 0,
    }),
    code: 'P0002',
  },
  {
    name: 'adjust_recipe_stock',
    args: () => ({
      p_movement_id: randomUUID(),
      p_recipe_id: ids.pos_recipes,
      p_movement_type: 'sale',
      p_quantity: 1,
    }),
    code: 'P0002',
  },
]

const readOwn = () =>
  Promise.all(
    Object.entries(ids).map(
      async ([table, id]) => (await owner.client.from(table).select().eq('id', id)).data,
    ),
  )

test.each(calls)("$name leaves another account's rows alone, and asks for a session", async (call) => {
  const before = await readOwn()
  const { data, error } = await stranger.client.rpc(call.name, call.args())
  expect(error?.code).toBe(call.code)
  if (!call.code) expect(data).toEqual(call.answer)
  expect(await readOwn()).toEqual(before)
  expect((await anonymous().rpc(call.name, call.args())).error?.code).toBe('42501')
})

test.each([
  ['sync_offline_payment', { p_payment: {} }],
  [
    'record_inventory_movement',
    { p_variation_id: null, p_movement_type: '', p_quantity_delta: 0, p_client_movement_id: null },
  ],
  ['record_inventory_movements', { p_movements: [] }],
  ['sync_clock_events', { p_events: [] }],
  ['get_assigned_shift_for_today', { p_team_member_id: null }],
  ['update_overdue_expenses', {}],
  ['get_pos_server_time', {}],
  ['is_username_free', { p_username: '' }],
  ['begin_transaction', {}],
])('%s asks for a session', async (name, args) => {
  expect((await anonymous().rpc(name, args)).error?.code).toBe('42501')
})

test('a procedure that no migration has opened is closed to visitors and owners', async () => {
  const ask = async (client: Account['client']) =>
    (await client.rpc('find_payment_by_callback_token', { p_token: randomUUID() })).error?.message
  const refusal = expect.stringContaining('permission denied for function')
  expect([await ask(anonymous()), await ask(owner.client)]).toEqual([refusal, refusal])
})
