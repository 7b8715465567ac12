/*
 * Checks inserts, upserts, updates and deletes as a user of the Supabase client meets them: the
 * rows that come back, the status and the error code. One owner serves all tests, so updates and
 * deletes pick rows by names or ids that the test itself has written.
 */
import { randomUUID } from 'node:crypto'

import { insertAll, newOwner } from './test-client'

const { client, userId } = newOwner()
const categories = () => client.from('pos_categories')

test('an insert answers nothing, or the new rows with what belongs to them', async () => {
  expect(await categories().insert({ name: 'Quiet' })).toMatchObject({ error: null, data: null, status: 201 })
  const parent = randomUUID()
  await categories().insert({ id: parent, name: 'Parent' })
  // The two rows have different keys. For a list, the client names all keys that occur in the
  // `columns` parameter, so the server writes null where a row lacks one.
  const children = [
    { name: 'A', parent_id: parent },
    { name: 'B', icon_name: 'leaf' },
  ]
  // Nobody sends `user_id`, yet it comes back filled. A column that no row names is left to its
  // default.
  const { data } = await categories()
    .insert(children)
    .select('name, icon_name, user_id, parent:parent_id(name)')
  expect(data).toEqual([
    { name: 'A', icon_name: null, user_id: userId, parent: { name: 'Parent' } },
    { name: 'B', icon_name: 'leaf', user_id: userId, parent: null },
  ])
})

test('columns that a row leaves out are null, or their defaults on request', async () => {
  const rows = [{ name: 'A', level: 3 }, { name: 'B' }]
  // Here B gets null for `level`, which the column does not accept. 23502 is the Postgres code for
  // a not-null violation.
  const refused = await client.from('job_roles').insert(rows)
  expect(refused).toMatchObject({ status: 400, error: { code: '23502' } })
  // With `defaultToNull: false` the server puts in the column's default, 10, for the level that B
  // leaves out.
  const { data } = await client.from('job_roles').insert(rows, { defaultToNull: false }).select('name, level')
  expect(data).toEqual([
    { name: 'A', level: 3 },
    { name: 'B', level: 10 },
  ])
})

test('an upsert changes what is there, by its key or by the columns named', async () => {
  const id = randomUUID()
  await categories().insert({ id, name: 'Old', icon_name: 'leaf' })
  const rows = [
    { id, name: 'New' },
    { id: randomUUID(), name: 'Other' },
  ]
  // No row sends `icon_name`. The existing category therefore keeps its leaf, while the new one
  // has none.
  const { data } = await categories().upsert(rows).select('name, icon_name')
  expect(data).toEqual([
    { name: 'New', icon_name: 'leaf' },
    { name: 'Other', icon_name: null },
  ])

  const device = { device_uid: 'tablet', device_name: 'First' }
  // The devices are sent without their primary key, so the conflict has to be found by these two
  // columns.
  const onConflict = 'user_id,device_uid'
  const mine = (device_name: string) => ({ ...device, user_id: userId, device_name })
  await client.from('pos_devices').insert(device).throwOnError()
  await client.from('pos_devices').upsert(mine('Second'), { onConflict }).throwOnError()
  // An ignored duplicate is neither changed nor returned. The answer is an empty list without an
  // error, and the device is still called Second.
  const ignored = await client
    .from('pos_devices')
    .upsert([mine('Third')], { onConflict, ignoreDuplicates: true })
    .select()
  expect(ignored).toMatchObject({ error: null, data: [] })
  expect((await client.from('pos_devices').select('device_name')).data).toEqual([{ device_name: 'Second' }])
})

test('an update answers the changed rows, also when they no longer fit its conditions', async () => {
  // The update makes its own condition false, since the row is called Taken afterwards. It must
  // come back all the same, or a caller could not tell that the claim succeeded.
  const claim = () => categories().update({ name: 'Taken' }).eq('name', 'Free').select('name')
  await categories().insert({ name: 'Free' })
  expect((await claim()).data).toEqual([{ name: 'Taken' }])
  expect((await claim()).data).toEqual([])
  // Without `select` there is no body, hence 204, but the number of changed rows is still told.
  const counted = await categories().update({ icon_name: 'x' }, { count: 'exact' }).eq('name', 'Taken')
  expect(counted).toMatchObject({ status: 204, count: 1 })
})

test('a delete answers the deleted rows', async () => {
  await insertAll(client, { pos_categories: [{ name: 'Gone' }, { name: 'Gone' }] })
  // `single` wants one row. Two would be deleted, so nothing happens.
  const single = await categories().delete().eq('name', 'Gone').select().single()
  expect(single).toMatchObject({ status: 406, error: { details: 'The result contains 2 rows' } })
  // Both rows are found again, which shows that the refused delete was undone.
  const { data } = await categories().delete().eq('name', 'Gone').select('name')
  expect(data).toEqual([{ name: 'Gone' }, { name: 'Gone' }])
})

test('amounts keep every digit, and structured values their shape', async () => {
  // Quotes, a backslash, a letter beyond ASCII and a nested null would suffer if the value were
  // escaped or converted once too often.
  const permissions = { text: 'a "b" \\ ü', deep: [{ x: null }] }
  const { data } = await client
    .from('job_roles')
    .insert({ name: 'C', level: 0.1, permissions })
    .select()
    .single()
  expect(data).toMatchObject({ level: 0.1, permissions })
})

describe('refusals', () => {
  const parent = randomUUID()
  beforeAll(async () => {
    await insertAll(client, { pos_categories: [{ id: parent, name: 'Parent' }] })
    // Goes in after its parent, to which it refers. This reference is what later keeps the parent
    // from being deleted.
    await insertAll(client, { pos_categories: [{ parent_id: parent, name: 'Child' }] })
  })
  // The requests are functions, so they are sent only when their test runs, after `beforeAll` has
  // written the rows. PGRST204 and 21000 are raised while the SQL is being built. The other codes
  // come from Postgres: 23505 for a duplicate key, 23503 for a broken reference, 42501 for a
  // missing right and 22P02 for text that does not fit the type.
  test.each([
    ['a second row with one key', () => categories().insert({ id: parent, name: 'Again' }), 409, '23505'],
    ['a row that others name', () => categories().delete().eq('id', parent), 409, '23503'],
    ['a row of another owner', () => categories().insert({ name: 'X', user_id: randomUUID() }), 403, '42501'],
    ['an unknown column', () => categories().insert({ nope: 1 }), 400, 'PGRST204'],
    ['a value of another type', () => categories().insert({ name: 'X', parent_id: '' }), 400, '22P02'],
    ['changing every row at once', () => categories().update({ name: 'X' }), 400, '21000'],
    ['deleting every row at once', () => categories().delete(), 400, '21000'],
  ])('%s', async (_what, ask, status, code) => {
    expect(await ask()).toMatchObject({ data: null, status, error: { code } })
  })
})
