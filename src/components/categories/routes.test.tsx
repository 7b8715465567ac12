import { screen, waitFor } from '@testing-library/react-native'

import { appEvents } from '@/services/platform/events'
import { alerts, answerAlert } from '@test/notices'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'

import { CategoryDetailsScreen } from './CategoryDetailsScreen'
import { CreateCategory, EditCategory } from './CategoryFormRoutes'
import { MoveCategoryConfirmation, ParentCategorySelection } from './CategoryMoveRoutes'

/** Drinks > Teas > Green, with one item in Teas, and Food. */
async function openShop() {
  const shop = await signInToShop()
  const add = (table: string, name: string, row = {}) =>
    shop.add(table, { name, location_id: shop.locationId, ...row })
  const [drinks, food] = [await add('pos_categories', 'Drinks'), await add('pos_categories', 'Food')]
  const teas = await add('pos_categories', 'Teas', { parent_id: drinks })
  const green = await add('pos_categories', 'Green', { parent_id: teas })
  const chai = await add('pos_items', 'Chai', { category_id: teas })
  await shop.loadCatalog()
  const category = async (match: object) => (await shop.read('pos_categories', match))[0]
  return { ...shop, drinks, food, teas, green, chai, category }
}

test('the create form keeps its name while the parent is picked', async () => {
  const shop = await openShop()
  const { router } = await renderScreen(<CreateCategory />)
  await fill('Category name', 'Soups')
  await press('Parent category, None')
  await press('Food, 0 subcategories', 'radio')
  await press('Done')
  await press('Save')
  expect(await answerAlert()).toMatchObject({ title: 'Success' })
  expect(await shop.category({ name: 'Soups' })).toMatchObject({ parent_id: shop.food })
  await waitFor(() => expect(router.back).toHaveBeenCalledTimes(1))
})

test('the edit form keeps a parent that lies deeper, and tells the sale screen', async () => {
  const shop = await openShop()
  const heard = jest.fn()
  const stop = appEvents.on('CATEGORY_UPDATED', heard)
  await renderScreen(<EditCategory />, { params: { categoryId: shop.green } })
  await screen.findByText('This category will be nested under "Teas".')
  await fill('Category name', 'Matcha')
  await press('Save')
  expect(await answerAlert()).toEqual({ title: 'Success', message: 'Category updated successfully' })
  expect(await shop.category({ id: shop.green })).toMatchObject({ name: 'Matcha', parent_id: shop.teas })
  expect(heard).toHaveBeenCalledTimes(1)
  stop()
})

test.each([
  { which: 'teas', says: /associated with existing items/, isStillThere: true },
  { which: 'drinks', says: /with 1 subcategories/, isStillThere: true },
  { which: 'food', says: /^Category deleted successfully\.$/, isStillThere: false },
] as const)('the edit form is asked to delete $which', async ({ which, says, isStillThere }) => {
  const shop = await openShop()
  const { router } = await renderScreen(<EditCategory />, { params: { categoryId: shop[which] } })
  await press('Delete Category')
  await answerAlert('Delete')
  expect((await answerAlert()).message).toMatch(says)
  expect(Boolean(await shop.category({ id: shop[which] }))).toBe(isStillThere)
  expect(router.back).toHaveBeenCalledTimes(isStillThere ? 0 : 1)
})

test('a category that cannot be read is not offered for editing', async () => {
  const shop = await openShop()
  await renderScreen(<EditCategory />, { params: { categoryId: shop.chai } })
  expect((await answerAlert()).message).toBe('Failed to load category data. Please try again.')
  expect(screen.queryAllByText('Save').length).toBe(0)
})

test('the picker hands a move to its confirmation, which makes it', async () => {
  const shop = await openShop()
  const params = { returnTo: 'move', currentCategoryId: shop.teas, categoryName: 'Teas' }
  const picker = await renderScreen(<ParentCategorySelection />, { params })
  await press(/^Food/, 'radio')
  await press('Move')
  expect(picker.router.replace).toHaveBeenCalledTimes(1)
  screen.unmount()

  const { router } = await renderScreen(<MoveCategoryConfirmation />, picker.router.replace.mock.calls[0][0])
  await screen.findByText('Are you sure you want to move Teas to Food?')
  await press('Move')
  await waitFor(() => expect(router.replace).toHaveBeenCalledWith('/(auth)/(tabs)/items'))
  expect(await shop.category({ id: shop.teas })).toMatchObject({ parent_id: shop.food })
})

test('an operator who may only read changes nothing by address', async () => {
  const shop = await openShop()
  const before = await shop.read('pos_categories')
  await workAs({ inventory: { read: true } })
  const { rerender } = await renderScreen(<EditCategory />, { params: { categoryId: shop.green } })
  await fill('Category name', 'Matcha')
  screen.getByText('View Only')
  await press('Save')
  await press('Delete Category')
  rerender(<CreateCategory />)
  await fill('Category name', 'Soups')
  await press('Save')
  rerender(<MoveCategoryConfirmation />)
  await press('Move')
  expect(alerts().map(({ title }) => title)).toEqual(Array(4).fill('Access Restricted'))
  expect(await shop.read('pos_categories')).toEqual(before)
})

test('the details route leads to a subcategory and to an item by their ids', async () => {
  const shop = await openShop()
  const { router } = await renderScreen(<CategoryDetailsScreen />, { params: { categoryId: shop.teas } })
  await press('Green, 0 subcategories, 0 items')
  await press(/^Chai/)
  expect(router.push.mock.calls.map(([{ params }]) => params)).toEqual([
    { categoryId: shop.green, categoryName: 'Green' },
    { itemId: shop.chai },
  ])
})

test('without a category the details route is empty', async () => {
  await signInToShop()
  await renderScreen(<CategoryDetailsScreen />)
  for (const text of ['Category Details', 'Items (0)', 'Add Items']) await screen.findByText(text)
})
