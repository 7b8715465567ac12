/*
 * Checks that an owner who follows tables through filters on the owner column hears of own rows
 * being inserted and deleted, and of no foreign ones. The helper addRows stores the parent rows
 * but returns the rows to be followed, which the test inserts and deletes itself as operator.
 * Events are collected by table, and tell wakes the step that waits for them. Foreign rows go
 * first, so an event of theirs would show up in the final comparison.
 */
import { randomUUID } from 'node:crypto'

import { operator, signUpOwner, type Account } from '@test/backend'

/** Adds a row to each table whose owner follows it, with the fields of an operator or an older register. */
async function addRows({ client, userId: user_id }: Account): Promise<Record<string, object>> {
  const add = async (table: string, row: object) =>
    (await client.from(table).insert(row).select('id').single().throwOnError()).data!.id
  const item_id = await add('pos_items', { name: 'Soda' })
  const payment_id = await add('payments', { reference: randomUUID(), api_source: 'TERMINAL', amount: 1 })
  const group_id = await add('pos_modifier_groups', { name: 'Extras' })
  const owned = { business_owner_id: user_id }
  return {
    pos_variations: { user_id, item_id },
    payment_items: { user_id, payment_id },
    payment_parts: { user_id, payment_id, part_index: 0, amount: 1 },
    clock_sessions: { ...owned, clock_in_time: '2026-01-05T08:00:00Z' },
    shift_logs: { ...owned, clock_in_time: '2026-01-05T08:00:00Z' },
    clock_event_sync_receipts: { ...owned, event_id: randomUUID() },
    job_roles: { ...owned, name: 'Runner' },
    menu_order_inquiries: owned,
    team_members: { ...owned, preferred_name: 'Ada', pin_code: '2468' },
    pos_taxes: { user_id, name: 'Levy' },
    pos_tax_items: { user_id, item_id, tax_id: await add('pos_taxes', { name: 'VAT' }) },
    pos_modifier_options: { user_id, group_id, name: 'Cheese' },
    pos_item_modifier_groups: { user_id, item_id, group_id },
    pos_recipe_components: { recipe_id: await add('pos_recipes', { name: 'Syrup' }) },
    saved_order_items: { saved_order_id: await add('saved_orders', { ticket_name: 'Ada' }) },
  }
}

/**
 * Two of the rows, such as the one for pos_recipe_components, name no owner at all. They are
 * followed by user_id, so their events match only if the database fills in that column.
 */
const ownerOf = (row: object) => ('business_owner_id' in row ? 'business_owner_id' : 'user_id')

let owner: Account
beforeAll(async () => {
  owner = await signUpOwner()
})
afterAll(() => owner.client.removeAllChannels())

test('feeds by owner tell of rows that come and go, and of nobody else’s', async () => {
  const own = await addRows(owner)
  const foreign = await addRows(await signUpOwner())
  const heard = Object.fromEntries(Object.keys(own).map((table) => [table, [] as string[]]))
  // Does nothing until a step waits, since events may arrive at any time.
  let tell = () => {}
  const channel = owner.client.channel('own rows')
  for (const [table, row] of Object.entries(own)) {
    const filter = `${ownerOf(row)}=eq.${owner.userId}`
    channel.on('postgres_changes', { event: '*', schema: 'public', table, filter }, ({ eventType }) => {
      heard[table]!.push(eventType)
      tell()
    })
  }
  // Rows are written only after the channel has sent a system message. Earlier changes could go
  // unheard.
  await new Promise<void>((resolve) => channel.on('system', {}, () => resolve()).subscribe())

  const hears = (table: string, count: number) =>
    new Promise<void>((resolve) => {
      // The count is checked at once as well, because the event may have arrived before the wait
      // began.
      tell = () => heard[table]!.length >= count && resolve()
      tell()
    })
  for (const rows of [foreign, own]) {
    for (const [table, row] of Object.entries(rows)) {
      const key = table === 'clock_event_sync_receipts' ? 'event_id' : 'id'
      const { data } = await operator().from(table).insert(row).select().single().throwOnError()
      // A hosted project only reports a new row while it exists.
      if (rows === own) await hears(table, 1)
      await operator().from(table).delete().eq(key, data[key]).throwOnError()
      if (rows === own) await hears(table, 2)
    }
  }
  // Whole lists are compared, so a repeated event or one in the wrong order fails too.
  expect(heard).toEqual(Object.fromEntries(Object.keys(own).map((table) => [table, ['INSERT', 'DELETE']])))
})
