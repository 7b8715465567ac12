import { QueryClient, type QueryKey } from '@tanstack/react-query'

import { invalidationHelpers, queryKeys } from './query-keys'

test.each([
  { key: queryKeys.units.all(), is: ['units', { userId: 'no-user' }] },
  {
    key: queryKeys.units.list({ includeInactive: true }),
    is: ['units', { userId: 'no-user' }, 'list', { includeInactive: true, userId: 'no-user' }],
  },
  { key: queryKeys.units.system(), is: ['units', { userId: 'system' }, { system: true }] },
  { key: queryKeys.transactions.recent(), is: ['transactions', 'list', { recent: 20 }] },
  { key: queryKeys.onlineOrders.list('l1'), is: ['online-orders', 'list', { locationId: 'l1' }] },
  { key: queryKeys.tickets.items('t1'), is: ['tickets', 'detail', 't1', 'items'] },
  {
    key: queryKeys.tickets.withTeamInfo({ status: 'open', locationId: null }),
    is: ['tickets', 'list', { withTeamInfo: true, status: 'open' }],
  },
])('key $is', ({ key, is }) => expect(key).toEqual(is))

describe('refreshing', () => {
  const list = (categoryId: string | undefined, locationId: string) =>
    queryKeys.items.list({ categoryId, includeInactive: false, search: undefined, locationId })
  const cached = {
    drinksHere: list('drinks', 'here'),
    drinksThere: list('drinks', 'there'),
    foodHere: list('food', 'here'),
    allHere: list(undefined, 'here'),
    item: queryKeys.items.detail('cola'),
    barcode: queryKeys.items.byBarcode('123', 'here'),
    counts: queryKeys.categories.withCounts('here'),
    tree: queryKeys.categories.hierarchy('here'),
    topCategories: queryKeys.categories.subcategories(null, 'here'),
    category: queryKeys.categories.detail('drinks'),
    unitsOfAnn: queryKeys.units.list({ userId: 'ann' }),
    unitsOfBob: queryKeys.units.list({ userId: 'bob' }),
    systemUnits: queryKeys.units.system(),
  }

  test.each<{ by: string; key: QueryKey; refreshed: (keyof typeof cached)[] }>([
    {
      by: 'a category at a location',
      key: invalidationHelpers.invalidateItemsByCategory('drinks', 'here'),
      refreshed: ['drinksHere'],
    },
    {
      by: 'a category, without a location',
      key: invalidationHelpers.invalidateItemsByCategory('drinks', null),
      refreshed: ['drinksHere', 'drinksThere'],
    },
    {
      by: 'the items',
      key: invalidationHelpers.invalidateItems(),
      refreshed: ['drinksHere', 'drinksThere', 'foodHere', 'allHere', 'item', 'barcode'],
    },
    {
      by: 'the category lists',
      key: queryKeys.categories.lists(),
      refreshed: ['counts', 'tree', 'topCategories'],
    },
    { by: 'the top categories', key: queryKeys.categories.subcategories(null), refreshed: ['topCategories'] },
    { by: 'the units of a user', key: invalidationHelpers.invalidateUnits('ann'), refreshed: ['unitsOfAnn'] },
  ])('by $by', async ({ key, refreshed }) => {
    const client = new QueryClient()
    for (const each of Object.values(cached)) client.setQueryData(each, 'data')
    await client.invalidateQueries({ queryKey: key })
    const stale = Object.entries(cached).filter(([, each]) => client.getQueryState(each)?.isInvalidated)
    expect(stale.map(([name]) => name)).toEqual(refreshed)
    client.clear()
  })

  test('a list published for all items is the one that a screen without filters asks for', () => {
    const client = new QueryClient()
    client.setQueryData(queryKeys.items.list({ includeInactive: false, locationId: 'here' }), 'published')
    expect(client.getQueryData(cached.allHere)).toBe('published')
    client.clear()
  })
})
