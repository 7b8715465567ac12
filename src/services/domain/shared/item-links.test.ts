import { openShop, signInNewOwner } from '@test/owner-session'

import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'

import { fetchItemLinks } from './item-links'

const newIds = (count: number) => Array.from({ length: count }, () => randomUUID())

afterEach(() => jest.restoreAllMocks())

test.each([
  { table: 'pos_tax_items', owners: 'pos_taxes', key: 'tax_id' },
  { table: 'pos_item_modifier_groups', owners: 'pos_modifier_groups', key: 'group_id' },
] as const)('$table travel when one has changed, and only then', async ({ table, owners, key }) => {
  const userId = await signInNewOwner()
  const locationId = openShop()
  const isOfTaxes = key === 'tax_id'
  const [items, ids, [owner, other]] = [newIds(300), newIds(300), newIds(2)]
  const named = (id: string | undefined) => ({ id, name: 'Some', location_id: locationId })
  const rows = [
    ['pos_items', items.map(named)],
    [owners, [owner, other].map(named)],
    [
      table,
      ids.map((id, index) => ({
        id,
        item_id: items[index],
        [key]: owner,
        ...(isOfTaxes ? { location_id: locationId } : { sort_order: 2 }),
      })),
    ],
  ] as const
  for (const [name, some] of rows)
    await supabase
      .from(name)
      .insert(some as never)
      .throwOnError()

  const change = (index: number, fields: object) =>
    supabase
      .from(table as 'pos_tax_items')
      .update(fields)
      .eq('id', ids[index]!)
      .throwOnError()
  const requests = jest.spyOn(globalThis, 'fetch')
  const countReads = () =>
    requests.mock.calls.filter(([url]) => String(url).includes(`/${table}?select`)).length

  const changes = [
    async () => undefined, // This device has none yet.
    () => change(0, { [key]: other }),
    () => Promise.all([change(0, { item_id: items[1] }), change(1, { item_id: items[0] })]),
    () => change(5, isOfTaxes ? { tax_id: other } : { sort_order: 1 }),
    () => supabase.from(table).delete().eq('id', ids[7]!).throwOnError(),
  ]
  const scope = { includeInactive: true, ...(isOfTaxes ? { locationId } : { userId }) }
  const read = async () =>
    (await fetchItemLinks(table, scope))
      .map(({ id, item_id, ...link }) => [id, item_id, Object(link)[key]])
      .sort()
  for (const [index, makeChange] of changes.entries()) {
    await makeChange()
    const links = await read()
    expect(countReads()).toBe(index + 1)
    expect(await read()).toEqual(links)
    expect(countReads()).toBe(index + 1)
  }
})
