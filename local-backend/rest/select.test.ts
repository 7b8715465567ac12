/*
 * Reads rows through the Supabase client from the running backend and compares the answers, from
 * conditions and columns to counts, refusals and the limit on rows. One new owner inserts a small
 * set of rows before the tests, and most cases share it, so a changed row can change many expected
 * answers. The cases stand in tables whose functions build a request, which one short body per
 * table awaits and checks. The test that needs many rows has an owner of its own.
 */
import { randomUUID } from 'node:crypto'

import { anonymous } from '@test/backend'
import { insertAll, newOwner } from './test-client'

const { client } = newOwner()
/**
 * The ids are made here rather than by the database, so that rows can name each other before they
 * are inserted: tea is in hot, whose parent is drinks.
 */
const [drinks, hot, food, tea, juice, bread] = Array.from({ length: 6 }, () => randomUUID())

// The tables are inserted one after another in the order of these keys, so items must stand before
// the variations that refer to them. The quotes, commas, parentheses and percent sign in the
// names, the missing barcode and the inactive bread are there for cases below.
beforeAll(() =>
  insertAll(client, {
    pos_categories: [
      { id: drinks, name: 'Drinks' },
      { id: food, name: 'Food' },
      { id: hot, name: 'Hot', parent_id: drinks },
    ],
    pos_items: [
      { id: tea, name: 'Tea, "green" (large)', price: 1.5, category_id: hot, barcode: '0123' },
      { id: juice, name: 'Juice', price: 1234.5678, category_id: drinks, barcode: null },
      { id: bread, name: 'Bread 100%', price: 2, category_id: food, is_active: false, barcode: '77' },
    ],
    pos_variations: [
      { item_id: tea, name: 'Cup', price: 1.5, stock_quantity: 3 },
      { item_id: tea, name: 'Pot', price: 4, stock_quantity: 0 },
      { item_id: juice, name: 'Glass', price: 3, stock_quantity: 9 },
    ],
    job_roles: [
      { name: 'Cook', level: 5.5, permissions: { pos: { read: true, note: 'a"b' }, list: [1, { x: 2 }] } },
      { name: 'Owner', level: 100, permissions: {} },
    ],
  }),
)

/**
 * Sorting by name fixes the order of the answers: bread, juice, tea.
 */
const items = (columns = 'name') => client.from('pos_items').select(columns).order('name')
const TEA = { name: 'Tea, "green" (large)' }
const JUICE = { name: 'Juice' }
const BREAD = { name: 'Bread 100%' }

/**
 * A case holds a function instead of a request, because the cases are collected before beforeAll
 * has inserted the rows.
 */
type Case = [what: string, ask: () => PromiseLike<{ data: unknown; error: unknown }>, answer: unknown]

describe('conditions', () => {
  // Tea costs 1.5, bread 2 and juice 1234.5678, so `gt 1.5` with `lte 2` leaves only bread. Juice
  // has no barcode: a plain comparison with null is never true in SQL, but isDistinct counts null
  // as different from '77' and finds it. The backslash in the `like` case makes the second percent
  // sign an ordinary character. The owner's empty permissions are contained in any object, so `cd`
  // finds that role.
  test.each<Case>([
    ['eq takes the whole value', () => items().eq('name', TEA.name), [TEA]],
    ['neq', () => items().neq('price', 2), [JUICE, TEA]],
    ['gt and lte', () => items().gt('price', 1.5).lte('price', 2), [BREAD]],
    ['gte and lt', () => items().gte('price', 1.5).lt('price', 2), [TEA]],
    ['like', () => items().like('name', '%100\\%'), [BREAD]],
    ['ilike with a star', () => items().ilike('name', 'jui*'), [JUICE]],
    ['match', () => items().regexMatch('name', '^[BJ]'), [BREAD, JUICE]],
    ['is null', () => items().is('barcode', null), [JUICE]],
    ['is false', () => items().is('is_active', false), [BREAD]],
    ['isdistinct finds null too', () => items().isDistinct('barcode', '77'), [JUICE, TEA]],
    ['in with commas and parentheses', () => items().in('name', ['Tea (x), y', 'Juice']), [JUICE]],
    ['in with nothing', () => items().in('name', []), []],
    ['in with escapes', () => items().filter('name', 'in', '("Tea, \\"green\\" (large)",x)'), [TEA]],
    ['not', () => items().not('barcode', 'is', null).not('name', 'in', '(Juice,x)'), [BREAD, TEA]],
    ['or', () => items().or('price.eq.2,barcode.is.null'), [BREAD, JUICE]],
    [
      'or with groups and quoted values',
      () =>
        items().or('and(price.gt.1,name.eq."Tea, \\"green\\" (large)"),not.and(price.lt.9,id.not.is.null)'),
      [JUICE, TEA],
    ],
    ['or with lists', () => items().or('name.in.("Juice",x),barcode.in.(77)'), [BREAD, JUICE]],
    ['two conditions on one column', () => items().gte('price', 2).not('price', 'gt', 2), [BREAD]],
    ['a value that looks like SQL', () => items().eq('name', `x' or '1'='1`), []],
    [
      'cs on JSON',
      () =>
        client
          .from('job_roles')
          .select('name')
          .contains('permissions', { pos: { read: true } }),
      [{ name: 'Cook' }],
    ],
    [
      'cd on JSON',
      () => client.from('job_roles').select('name').containedBy('permissions', { a: 1 }),
      [{ name: 'Owner' }],
    ],
    [
      'a place inside JSON',
      () => client.from('job_roles').select('name').eq('permissions->pos->>note', 'a"b'),
      [{ name: 'Cook' }],
    ],
  ])('%s', async (_what, ask, answer) => {
    const { error, data } = await ask()
    // Comparing both together makes a failed request show its error, not just the missing data.
    expect({ error, data }).toEqual({ error: null, data: answer })
  })
})

describe('columns, order and pages', () => {
  const byPrice = (ascending: boolean) =>
    client.from('pos_items').select('price').order('price', { ascending })
  // Bread is the only inactive item and false sorts before true, so it leads in the case with two
  // orders, and the other names follow in descending order. A range includes both of its ends, so
  // `range(1, 1)` is the second row alone. In `permissions->list->1->>x` the 1 means the second
  // element, and `->>` makes its number 2 the text '2'.
  test.each<Case>([
    ['numbers as numbers', () => byPrice(true), [{ price: 1.5 }, { price: 2 }, { price: 1234.5678 }]],
    [
      'aliases and casts',
      () => items('label:name, cost:price::text').eq('price', 2),
      [{ label: BREAD.name, cost: '2' }],
    ],
    [
      'places inside JSON',
      () =>
        client
          .from('job_roles')
          .select('permissions->pos->read, x:permissions->list->1->>x')
          .eq('level', 5.5),
      [{ read: true, x: '2' }],
    ],
    [
      'nulls first',
      () => client.from('pos_items').select('barcode').order('barcode', { nullsFirst: true }),
      [null, '0123', '77'].map((barcode) => ({ barcode })),
    ],
    [
      'descending, nulls last',
      () =>
        client.from('pos_items').select('barcode').order('barcode', { ascending: false, nullsFirst: false }),
      ['77', '0123', null].map((barcode) => ({ barcode })),
    ],
    [
      'two orders',
      () => client.from('pos_items').select('name').order('is_active').order('name', { ascending: false }),
      [BREAD, TEA, JUICE],
    ],
    ['limit', () => items().limit(2), [BREAD, JUICE]],
    ['range', () => items().range(1, 1), [JUICE]],
    ['behind the end', () => items().range(5, 9), []],
    ['the number of rows', () => client.from('pos_items').select('count'), [{ count: 3 }]],
  ])('%s', async (_what, ask, answer) => {
    const { error, data } = await ask()
    expect({ error, data }).toEqual({ error: null, data: answer })
  })

  test('times are ISO 8601 with an offset', async () => {
    const sent = { clock_in_time: '2026-03-01T10:00:00.120Z' }
    const { data } = await client.from('clock_sessions').insert(sent).select('clock_in_time').single()
    // The fraction loses its last zero and Z becomes an offset: `.120Z` comes back as `.12+00:00`.
    expect(data).toEqual({ clock_in_time: '2026-03-01T10:00:00.12+00:00' })
  })

  const all = { count: 'exact' } as const
  // Without a requested count the count is null. Status 206 says that the page has fewer rows than
  // were counted, here 2 of 3. A head request brings no rows, yet it counts juice and bread, the
  // two that cost more than 1.5.
  test.each([
    ['a page', () => items().select().range(0, 1), 200, null],
    ['a page of all', () => client.from('pos_items').select('id', all).limit(2), 206, 3],
    ['everything', () => client.from('pos_items').select('id', all), 200, 3],
    [
      'only the number',
      () =>
        client
          .from('pos_items')
          .select('*', { ...all, head: true })
          .gt('price', 1.5),
      200,
      2,
    ],
    ['nothing', () => client.from('pos_items').select('id', all).eq('price', 0), 200, 0],
  ])('counts %s', async (_what, ask, status, count) => {
    expect(await ask()).toMatchObject({ error: null, status, count })
  })
})

describe('refusals', () => {
  const single = 'Cannot coerce the result to a single JSON object'
  // Each case ends with the status, code and message it expects. The page from 10 to 19 is refused
  // because the 3 rows were counted; without a count, the earlier `range(5, 9)` answers an empty
  // list.
  test.each([
    ['no row', () => items().eq('price', 0).single(), 406, 'PGRST116', single],
    ['several rows', () => items().single(), 406, 'PGRST116', single],
    [
      'an unknown table',
      () => client.from('pos_nothing').select(),
      404,
      'PGRST205',
      "Could not find the table 'public.pos_nothing' in the schema cache",
    ],
    ['an unknown column', () => items('nope'), 400, '42703', 'column pos_items.nope does not exist'],
    [
      'an unknown column in a condition',
      () => items().eq('nope', 1),
      400,
      '42703',
      'column pos_items.nope does not exist',
    ],
    [
      'a value of another type',
      () => items().eq('id', 'x'),
      400,
      '22P02',
      'invalid input syntax for type uuid: "x"',
    ],
    [
      'an unknown operator',
      () => items().filter('price', 'near', 1),
      400,
      'PGRST100',
      '"failed to parse filter (near.1)" (line 1, column 1)',
    ],
    [
      'a page behind the last of the counted rows',
      () => client.from('pos_items').select('id', { count: 'exact' }).range(10, 19),
      416,
      'PGRST103',
      'Requested range not satisfiable',
    ],
    [
      'nobody signed in',
      () => anonymous().from('pos_items').select(),
      401,
      '42501',
      'permission denied for table pos_items',
    ],
  ])('%s', async (_what, ask, status, code, message) => {
    const answer = await ask()
    // toMatchObject leaves further keys of the error, such as details, unchecked.
    expect(answer).toMatchObject({ data: null, status, error: { code, message } })
  })
})

test('a request answers at most 1000 rows, and so does an embed', async () => {
  // With the shared owner, these rows would mix with those that the other tests expect.
  const { client: owner } = newOwner()
  const [item] = await owner
    .from('pos_items')
    .insert({ name: 'Shirt' })
    .select('id')
    .throwOnError()
    .then(({ data }) => data!)
  // One more than the limit is enough to show that it cuts.
  const variations = Array.from({ length: 1001 }, () => ({ item_id: item!.id }))
  await insertAll(owner, { pos_variations: variations })
  // The larger limit that is asked for gives way to 1000, but the count still covers all matching
  // rows.
  const { data, count } = await owner.from('pos_variations').select('id', { count: 'exact' }).limit(5000)
  expect([data!.length, count]).toEqual([1000, 1001])
  const embedded = await owner
    .from('pos_items')
    .select('pos_variations(id), total:pos_variations(count)')
    .single()
  expect(embedded.data!.pos_variations).toHaveLength(1000)
  // `total` embeds the same table again under another name. Its count is not cut at 1000, because
  // rowsSql sets no limit on a level that counts.
  expect(embedded.data!.total).toEqual([{ count: 1001 }])
})
