/*
 * Sends select strings with embedded tables through the client and compares what comes back. One
 * owner's rows are inserted before the tests, and the exact answers of the first table of cases
 * rest on those rows. The sale test then adds a payment with children of its own, which refer to
 * the same customer, item and variation. The second table of cases looks at whether an embed is
 * accepted, not at its rows. The last test covers embeds that are refused and the details that
 * come with the refusal.
 */
import { randomUUID } from 'node:crypto'

import { insertAll, newOwner } from './test-client'

const { client } = newOwner()
/**
 * Ids are made up front so that the inserted rows can refer to one another without reading
 * generated ids back.
 */
const [drinks, hot, tea, cup, customer, ada, ben, ticket] = Array.from({ length: 8 }, () => randomUUID())

beforeAll(async () => {
  // The rows of the second call point at these: Hot and Cold need Drinks, and the tickets need the
  // customer and both team members.
  await insertAll(client, {
    pos_categories: [{ id: drinks, name: 'Drinks' }],
    customers: [{ id: customer, first_name: 'Cy', last_name: 'Day' }],
    team_members: [
      { id: ada, preferred_name: 'Ada', pin_code: '0001' },
      { id: ben, preferred_name: 'Ben', pin_code: '0002' },
    ],
  })
  // The gaps are deliberate test data: Water has no category, Table 2 has no customer, assignee or
  // items, and the completed item has no variation. They make nulls, empty lists and left-out rows
  // show up in the answers.
  await insertAll(client, {
    pos_categories: [
      { id: hot, name: 'Hot', parent_id: drinks },
      { name: 'Cold', parent_id: drinks },
    ],
    pos_items: [
      { id: tea, name: 'Tea', category_id: hot },
      { name: 'Water', category_id: null },
    ],
    pos_variations: [
      { id: cup, item_id: tea, name: 'Cup', price: 2 },
      { item_id: tea, name: 'Pot', price: 5 },
    ],
    saved_orders: [
      { id: ticket, ticket_name: 'Table 1', created_by: ada, assigned_to: ben, customer_id: customer },
      { ticket_name: 'Table 2', created_by: ben },
    ],
    saved_order_items: [
      { saved_order_id: ticket, item_id: tea, variation_id: cup, status: 'pending' },
      { saved_order_id: ticket, item_id: tea, status: 'completed' },
    ],
  })
})

/**
 * `ask` is a function because the table of cases is built while the tests are collected, before
 * `beforeAll` has run. The request is made when the test calls it.
 */
type Case = [what: string, ask: () => PromiseLike<{ data: unknown; error: unknown }>, answer: unknown]

// The answers follow from the inserted rows. Pot at 5 comes before Cup at 2, as variations are
// sorted by falling price. Drinks counts 2 subcategories but 0 items, because Tea belongs to Hot
// and a count does not reach further down. A condition on embedded rows keeps Table 2 with an
// empty list. With `inner`, Table 2 goes for lack of items, and the completed item of Table 1 goes
// for lack of a variation. The count of 2 in the last case includes both items.
test.each<Case>([
  [
    'children as a list, the parent as an object',
    () =>
      client
        .from('pos_items')
        .select('name, category:pos_categories(name), variations:pos_variations(name)')
        .order('name')
        .order('price', { referencedTable: 'variations', ascending: false }),
    [
      { name: 'Tea', category: { name: 'Hot' }, variations: [{ name: 'Pot' }, { name: 'Cup' }] },
      { name: 'Water', category: null, variations: [] },
    ],
  ],
  [
    'a table in itself by its name: the children, and their number',
    () =>
      client
        .from('pos_categories')
        .select('name, subcategory_count:pos_categories(count), item_count:pos_items(count)')
        .order('name'),
    [
      { name: 'Cold', subcategory_count: [{ count: 0 }], item_count: [{ count: 0 }] },
      { name: 'Drinks', subcategory_count: [{ count: 2 }], item_count: [{ count: 0 }] },
      { name: 'Hot', subcategory_count: [{ count: 0 }], item_count: [{ count: 1 }] },
    ],
  ],
  [
    'a table in itself by the column of its key: the parent',
    () => client.from('pos_categories').select('name, parent:parent_id(name)').eq('name', 'Hot'),
    [{ name: 'Hot', parent: { name: 'Drinks' } }],
  ],
  [
    'a key that is unique leads back to one row, not to a list',
    () => client.from('customers').select('first_name, wallet:customer_loyalty_wallets(points_balance)'),
    [{ first_name: 'Cy', wallet: null }],
  ],
  [
    'two keys to one table, told apart by their names',
    () =>
      client
        .from('saved_orders')
        .select(
          `ticket_name, customer:customers(first_name),
           created_by_member:team_members!saved_orders_created_by_fkey(preferred_name),
           assigned_to_member:team_members!assigned_to(preferred_name)`,
        )
        .order('ticket_name'),
    [
      {
        ticket_name: 'Table 1',
        customer: { first_name: 'Cy' },
        created_by_member: { preferred_name: 'Ada' },
        assigned_to_member: { preferred_name: 'Ben' },
      },
      {
        ticket_name: 'Table 2',
        customer: null,
        created_by_member: { preferred_name: 'Ben' },
        assigned_to_member: null,
      },
    ],
  ],
  [
    'conditions and a limit on embedded rows leave the others alone',
    () =>
      client
        .from('saved_orders')
        .select('ticket_name, saved_order_items(status)')
        .eq('saved_order_items.status', 'pending')
        .limit(1, { referencedTable: 'saved_order_items' })
        .order('ticket_name'),
    [
      { ticket_name: 'Table 1', saved_order_items: [{ status: 'pending' }] },
      { ticket_name: 'Table 2', saved_order_items: [] },
    ],
  ],
  [
    'inner leaves out rows without a match',
    () =>
      client
        .from('saved_orders')
        .select('ticket_name, saved_order_items!inner(status, pos_variations!inner(name))')
        .or('name.eq.Cup,name.eq.Pot', { referencedTable: 'saved_order_items.pos_variations' }),
    [{ ticket_name: 'Table 1', saved_order_items: [{ status: 'pending', pos_variations: { name: 'Cup' } }] }],
  ],
  [
    'a view that shows a table is embedded as that table',
    () =>
      client
        .from('tickets_with_team_info')
        .select('created_by_name, saved_order_items(count)')
        .eq('id', ticket),
    [{ created_by_name: 'Ada', saved_order_items: [{ count: 2 }] }],
  ],
])('%s', async (_what, ask, answer) => {
  const { error, data } = await ask()
  // Error and data are compared together, so a failing case shows the server's refusal and not
  // just missing data. Lists are compared by position, which is why cases with several rows ask
  // for an order.
  expect({ error, data }).toEqual({ error: null, data: answer })
})

test('a sale comes with everything that belongs to it', async () => {
  // The amount equals the two parts of 6.25 inserted below. These fractions are exact in binary,
  // so they can be compared without rounding.
  const sale = { reference: randomUUID(), api_source: 'SPLIT', amount: 12.5, customer_id: customer }
  // The payment goes in first because its id comes from the database and the child rows need it.
  // `throwOnError` ends the test here if the insert is refused.
  const { data: payment } = await client.from('payments').insert(sale).select('id').single().throwOnError()
  const payment_id: number = payment!.id
  await insertAll(client, {
    payment_items: [{ payment_id, item_id: tea, variation_id: cup, quantity: 2.5, total_price: 12.5 }],
    payment_parts: [0, 1].map((part_index) => ({ payment_id, part_index, amount: 6.25 })),
    receipts: [{ payment_id, receipt_data: { lines: ['Tea'] } }],
  })
  const everything = `*, customer:customers(*), parts:payment_parts(*), receipts(*),
    payment_items(*, item:pos_items(name, image_url, tile_color), variation:pos_variations(name))`
  const { data } = await client.from('payments').select(everything).eq('id', payment_id).single()
  // Columns that are not named here, such as `tile_color`, are ignored. Lists must still have the
  // same length, so a third part or a second receipt would fail.
  expect(data).toMatchObject({
    ...sale,
    id: payment_id,
    customer: { first_name: 'Cy' },
    payment_items: [{ quantity: 2.5, item: { name: 'Tea', image_url: null }, variation: { name: 'Cup' } }],
    parts: [{ amount: 6.25 }, { amount: 6.25 }],
    receipts: [{ receipt_data: { lines: ['Tea'] } }],
  })
  // Such an id does not fit in 32 bits, whose unsigned maximum is 4,294,967,295. It must also
  // arrive as a number, since this matcher does not accept a string.
  expect(payment_id).toBeGreaterThanOrEqual(10_000_000_000)
})

/**
 * Naming the key after the `!` keeps the embed definite even if several keys link the two tables.
 */
const UNIT = 'unit:pos_units!pos_recipes_unit_id_fkey'
/**
 * `MEMBER('created_by', 'saved_orders')` gives
 * `created_by_member:team_members!saved_orders_created_by_fkey(preferred_name, last_name)`. The
 * alias contains the role, so several members of one row do not collide in the answer.
 */
const MEMBER = (role: string, table: string) =>
  `${role}_member:team_members!${table}_${role}_fkey(preferred_name, last_name)`

test.each([
  ['pos_items', '*, pos_variations(*)'],
  ['pos_variations', '*, item:pos_items(*, category:pos_categories(id, name))'],
  ['pos_modifier_groups', '*, options:pos_modifier_options(*)'],
  [
    'pos_item_modifier_groups',
    'item_id, group_id, sort_order, group:pos_modifier_groups(*, options:pos_modifier_options(*))',
  ],
  ['pos_recipes', `*, ${UNIT}(id, name, abbreviation)`],
  ['pos_variation_recipes', `*, recipe:pos_recipes(*, ${UNIT}(*))`],
  ['pos_product_recipes', `*, recipe:pos_recipes(*, ${UNIT}(*))`],
  ['pos_recipe_stock_movements', `*, recipe:pos_recipes(id, name, current_stock, ${UNIT}(abbreviation))`],
  ['team_members', '*, job_role:job_roles(*)'],
  [
    'clock_sessions',
    `*, team_member:team_members!inner(id, user_id, business_owner_id, preferred_name, last_name, pin_code,
      is_active, location_id, job_role:job_roles(level, name))`,
  ],
  ['shift_logs', '*, shift:pos_shifts(id, name, color, start_time, end_time)'],
  ['shift_assignments', '*, shift:pos_shifts(*, location:pos_locations(name))'],
  [
    'saved_orders',
    `*, customer:customers(first_name, last_name, email, phone_number), saved_order_items(count),
      ${['created_by', 'assigned_to', 'completed_by'].map((role) => MEMBER(role, 'saved_orders')).join()}`,
  ],
  [
    'saved_order_items',
    '*, pos_items(name, department_id, pos_departments(name)), pos_variations(name, price)',
  ],
  [
    'ticket_assignments',
    `*, ${['assigned_to', 'assigned_by'].map((role) => MEMBER(role, 'ticket_assignments')).join()}`,
  ],
  ['pos_expenses', '*, vendor:pos_vendors(*)'],
  ['customer_groups', '*, customer_group_members(count)'],
  ['customers', '*, customer_group_members!inner(group_id)'],
  [
    'loyalty_promotions',
    `*, loyalty_promotion_locations!inner(location_id), loyalty_promotion_items(item_id),
      loyalty_promotion_categories(category_id)`,
  ],
])('the embeds of %s answer', async (table, columns) => {
  // An empty list passes too. An embed that cannot be resolved is answered with an error and fails
  // under the name of its table.
  expect(await client.from(table).select(columns)).toMatchObject({ error: null, status: 200 })
})

test('an unclear or missing way between tables is refused with the choices', async () => {
  // Both `created_by` and `assigned_to` lead to `team_members`, so the bare table name does not
  // settle which key is meant.
  const unclear = await client.from('saved_orders').select('*, team_members(*)')
  expect(unclear).toMatchObject({
    status: 300,
    error: {
      code: 'PGRST201',
      message:
        "Could not embed because more than one relationship was found for 'saved_orders' and 'team_members'",
      hint: expect.stringContaining("'team_members!saved_orders_created_by_fkey'"),
    },
  })
  // One entry has to match in full. The other choices and their order stay open.
  expect(unclear.error!.details).toContainEqual({
    cardinality: 'many-to-one',
    embedding: 'saved_orders with team_members',
    relationship: 'saved_orders_created_by_fkey using saved_orders(created_by) and team_members(id)',
  })
  // Here no relationship is found at all, which has a code and status different from too many.
  expect(await client.from('pos_items').select('*, pos_units(*)')).toMatchObject({
    status: 400,
    error: { code: 'PGRST200' },
  })
  // A bare `select()` embeds nothing, so the condition names a level that the query does not have.
  expect(await client.from('pos_items').select().eq('pos_variations.name', 'Cup')).toMatchObject({
    status: 400,
    error: { code: 'PGRST108' },
  })
})
