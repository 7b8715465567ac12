import { failNext } from '@test/owner-session'
import { signInToShop } from '@test/shop'

import { updateCategory } from './category-changes'
import { type ItemsFate, removeCategory } from './category-removal'

/** "Drinks" with an active item, an inactive one and one that was sold, beside "Food" with an item of its own. */
async function openShop() {
  const shop = await signInToShop()
  const add = (table: string, name: string, row = {}) =>
    shop.add(table, { name, location_id: shop.locationId, ...row })
  const [drinks, food] = [await add('pos_categories', 'Drinks'), await add('pos_categories', 'Food')]
  await add('pos_items', 'Cola', { category_id: drinks })
  await add('pos_items', 'Old', { category_id: drinks, is_active: false })
  await add('pos_items', 'Stew', { category_id: food })
  const sold = await add('pos_items', 'Sold', { category_id: drinks })
  const payment = { reference: sold, amount: 1000, api_source: 'TERMINAL' }
  const { data } = await shop.client.from('payments').insert(payment).select().single().throwOnError()
  await shop.add('payment_items', { payment_id: data.id, item_id: sold })
  await shop.loadCatalog()

  const homes: Record<string, string> = { [drinks]: 'Drinks', [food]: 'Food' }
  const items = async () =>
    (await shop.read('pos_items'))
      .map(
        ({ name, category_id, is_active }) =>
          `${name} ${homes[category_id] ?? '-'} ${is_active ? 'on' : 'off'}`,
      )
      .sort()
  const exists = async () => (await shop.read('pos_categories', { id: drinks })).length === 1
  return { ...shop, add, drinks, food, items, exists }
}

const UNTOUCHED = ['Cola Drinks on', 'Old Drinks off', 'Sold Drinks on', 'Stew Food on']

test.each<{ why: string; fate: (food: string) => ItemsFate; left: string[] }>([
  {
    why: 'a transfer takes the inactive items along',
    fate: (targetId) => ({ kind: 'transfer', targetId }),
    left: ['Cola Food on', 'Old Food off', 'Sold Food on'],
  },
  {
    why: 'a transfer to none keeps them for sale',
    fate: () => ({ kind: 'transfer', targetId: null }),
    left: ['Cola - on', 'Old - off', 'Sold - on'],
  },
  {
    why: 'deactivated items lose their category',
    fate: () => ({ kind: 'deactivate', shown: 2 }),
    left: ['Cola - off', 'Old - off', 'Sold - off'],
  },
  {
    why: 'of deleted items the sold one stays in the records',
    fate: () => ({ kind: 'delete', shown: 2 }),
    left: ['Sold - off'],
  },
])('$why', async ({ fate, left }) => {
  const shop = await openShop()
  await removeCategory(shop.drinks, fate(shop.food))
  expect(await shop.items()).toEqual([...left, 'Stew Food on'])
  expect(await shop.exists()).toBe(false)
})

test('a subcategory, even an inactive one, refuses the deletion before any item is changed', async () => {
  const shop = await openShop()
  await shop.add('pos_categories', 'Teas', { parent_id: shop.drinks, is_active: false })
  await expect(removeCategory(shop.drinks, { kind: 'delete', shown: 2 })).rejects.toThrow(
    'with 1 subcategories',
  )
  expect(await shop.items()).toEqual(UNTOUCHED)
})

test('a category that looked empty stays while it has active items; inactive ones only lose it', async () => {
  const shop = await openShop()
  await expect(removeCategory(shop.drinks, { kind: 'none' })).rejects.toThrow('with 2 items')
  expect(await shop.items()).toEqual(UNTOUCHED)

  await shop.client.from('pos_items').update({ is_active: false }).eq('category_id', shop.drinks)
  await removeCategory(shop.drinks, { kind: 'none' })
  expect(await shop.items()).toEqual(['Cola - off', 'Old - off', 'Sold - off', 'Stew Food on'])
})

test('items that a colleague has put into the category since are neither deleted nor hidden', async () => {
  const shop = await openShop()
  await shop.add('pos_items', 'New', { category_id: shop.drinks })
  for (const kind of ['delete', 'deactivate'] as const)
    await expect(removeCategory(shop.drinks, { kind, shown: 2 })).rejects.toThrow('has 3 items by now, not 2')
  expect(await shop.items()).toEqual(['Cola Drinks on', 'New Drinks on', ...UNTOUCHED.slice(1)])
})

test('a failed step ends the chain, and a second run completes it', async () => {
  const shop = await openShop()
  await failNext(shop.userId, 'PATCH', 'pos_items')
  await expect(removeCategory(shop.drinks, { kind: 'deactivate', shown: 2 })).rejects.toThrow(
    'Failed to deactivate',
  )
  expect(await shop.items()).toEqual(UNTOUCHED)

  await failNext(shop.userId, 'DELETE', 'pos_categories')
  await expect(removeCategory(shop.drinks, { kind: 'deactivate', shown: 2 })).rejects.toThrow(
    'Failed to delete',
  )
  await removeCategory(shop.drinks, { kind: 'deactivate', shown: 2 })
  expect(await shop.exists()).toBe(false)
})

test('a category is nested neither under itself nor under its own branch', async () => {
  const { drinks, food } = await openShop()
  await updateCategory(food, { loaded: {}, changed: { parent_id: drinks } })
  for (const parent_id of [drinks, food]) {
    await expect(updateCategory(drinks, { loaded: {}, changed: { parent_id } })).rejects.toThrow(
      'cannot be nested under itself',
    )
  }
})
