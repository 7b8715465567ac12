/*
 * Tests change_record, which changes a record together with its lists and reports what somebody
 * else had entered since the form was loaded. The helper add stores a row for the shared owner,
 * and change calls the function as that owner unless another account is given. The tests cover the
 * comparison of values, repeated saves, saves that fail halfway, and records or fields that may
 * not be changed.
 */
import { randomUUID } from 'node:crypto'

import { signUpOwner, type Account } from '@test/backend'

let owner: Account

beforeAll(async () => {
  owner = await signUpOwner()
})

async function add(table: string, row: object): Promise<string> {
  // The id is chosen here, so the row need not be read back.
  const id = randomUUID()
  await owner.client
    .from(table)
    .insert({ id, ...row })
    .throwOnError()
  return id
}

/**
 * The default for by is evaluated at each call, when beforeAll has already set the owner.
 */
const change = (p_table: string, p_id: string, p_changed: object, more: object = {}, by = owner) =>
  by.client.rpc('change_record', { p_table, p_id, p_changed, ...more })

// A field counts as replaced when its stored value differs from both the loaded and the new one.
// 10.5 equals the text 10.50, and 11:00 at +03:00 is 08:00Z. A stored 12 equals the new 12,
// although 10 was loaded. A stored null differs from 10 and 12, so it is reported.
test.each([
  { why: 'a number by its value', field: 'amount', stored: 10.5, loaded: '10.50', changed: 12, replaced: [] },
  {
    why: 'a time by its value',
    field: 'created_at',
    stored: '2026-01-05T08:00:00Z',
    loaded: '2026-01-05T11:00:00+03:00',
    changed: '2026-01-06T08:00:00Z',
    replaced: [],
  },
  {
    why: 'blanks are not a change',
    field: 'name',
    stored: 'Staff ',
    loaded: 'Staff',
    changed: 'Team',
    replaced: [],
  },
  { why: 'the same change twice', field: 'amount', stored: 12, loaded: 10, changed: 12, replaced: [] },
  {
    why: 'none is a value',
    field: 'amount',
    stored: null,
    loaded: 10,
    changed: 12,
    replaced: [{ field: 'amount', was: null, now: 12 }],
  },
])('what somebody else had entered: $why', async ({ field, stored, loaded, changed, replaced }) => {
  // The field comes last, so in the case about blanks it overrides the name given before it.
  const id = await add('pos_discounts', { name: 'Staff', type: 'percentage', [field]: stored })
  const { data } = await change('pos_discounts', id, { [field]: changed }, { p_loaded: { [field]: loaded } })
  expect(data).toMatchObject({ record: { id }, replaced })
})

test('a save whose answer was lost can be sent again', async () => {
  const item = await add('pos_items', { name: 'Tea' })
  const tax = await add('pos_taxes', { name: 'Levy' })
  const p_lists = { pos_tax_items: { added: [{ item_id: item }], changed: [], removed: [] } }
  // Both rounds send the same addition. The second must neither fail nor leave a second row.
  for (let time = 0; time < 2; time++) await change('pos_taxes', tax, {}, { p_lists }).throwOnError()
  const { data } = await owner.client.from('pos_tax_items').select('item_id').eq('tax_id', tax)
  expect(data).toEqual([{ item_id: item }])
})

test('a record and its lists change together or not at all', async () => {
  const tax = await add('pos_taxes', { name: 'Levy', rate: 5 })
  // No item has this random id, so the list breaks a foreign key, and the valid new rate must be
  // undone with it.
  const p_lists = { pos_tax_items: { added: [{ item_id: randomUUID() }], changed: [], removed: [] } }
  const { error } = await change('pos_taxes', tax, { rate: 7 }, { p_lists })
  expect(error).toMatchObject({ code: '23503' })
  expect((await owner.client.from('pos_taxes').select('rate').eq('id', tax).single()).data).toEqual({
    rate: 5,
  })
})

test('only what forms change is changed, by its owner, and only while it is there', async () => {
  const stranger = await signUpOwner()
  const tax = await add('pos_taxes', { name: 'Levy' })
  const ended = await add('pos_taxes', { name: 'Old', is_active: false })
  const dismissed = await add('team_members', { preferred_name: 'Ada', pin_code: '1234', is_active: false })
  // Gives undefined when the change succeeded.
  const codeOf = async (answer: ReturnType<typeof change>) => (await answer).error?.code
  expect(await codeOf(change('pos_taxes', tax, { name: 'Mine' }, {}, stranger))).toBe('PT410')
  // A tax that is switched off counts as gone, just like one of another owner.
  expect(await codeOf(change('pos_taxes', ended, { name: 'New' }))).toBe('PT410')
  // 22023 is the SQL code for an invalid parameter: this table cannot be changed here, nor can
  // that list belong to a tax.
  expect(await codeOf(change('payments', randomUUID(), { amount: 1 }))).toBe('22023')
  expect(await codeOf(change('pos_taxes', tax, {}, { p_lists: { pos_variations: {} } }))).toBe('22023')
  // A form can switch a member on again, so one that is off still exists.
  expect(await codeOf(change('team_members', dismissed, { preferred_name: 'Eve' }))).toBeUndefined()
})
