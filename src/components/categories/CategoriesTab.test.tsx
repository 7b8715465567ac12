import { act, screen, waitFor } from '@testing-library/react-native'

import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { syncPendingCatalogMutations } from '@/services/sync/catalog-sync-service'
import { useAppStore } from '@/store/useAppStore'
import { holdAnswers } from '@test/late-answers'
import { alerts, answerAlert } from '@test/notices'
import { failNext, goOffline } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'
import { pressOnTop } from '@test/top-sheet'

import { CategoriesTab } from './CategoriesTab'

async function openShop() {
  const shop = await signInToShop()
  const add = (table: string, name: string, row = {}) =>
    shop.add(table, { name, location_id: shop.locationId, ...row })
  const category = async (name: string) => (await shop.read('pos_categories', { name }))[0]
  return { ...shop, add, addRow: shop.add, category }
}

const isGone = (text: string) => waitFor(() => expect(screen.queryAllByText(text).length).toBe(0))

async function choose(action: string) {
  await press('More')
  await press(action)
}

async function save() {
  await press('Save')
  expect(await answerAlert()).toEqual({ title: 'Success', message: 'Category created successfully' })
}

beforeEach(() => {
  jest.restoreAllMocks()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
  useAppStore.getState().setSearchQuery('')
})

test('a tree is made, a branch moved and renamed, and names and counts follow', async () => {
  const shop = await openShop()
  const bar = await shop.add('pos_departments', 'Bar')
  await shop.add('pos_categories', 'Menu')
  await shop.loadCatalog()
  await renderScreen(<CategoriesTab />)

  await press('Create')
  await press('Department, None')
  await press('Bar', 'radio')
  await press('Close')
  expect(await answerAlert('Resume')).toMatchObject({ title: 'Unsaved changes' })
  await fill('Category name', '  ')
  await press('Save')
  await screen.findByText('Enter a category name')
  await fill('Category name', ' Drinks ')
  await save()
  expect(await shop.category('Drinks')).toMatchObject({ department_id: bar, location_id: shop.locationId })

  await press('Drinks, 0 subcategories, 0 items')
  await screen.findByText('No items in this category yet.')
  await choose('Create subcategory')
  await screen.findByText('This category will be nested under "Drinks".')
  await fill('Category name', 'Teas')
  await save()
  await screen.findByText('Subcategories (1)')

  await choose('Move to')
  await press('Menu, 0 subcategories', 'radio')
  expect(screen.getAllByRole('radio')).toHaveLength(2)
  await press('Move')
  await screen.findByText('Category updated successfully')

  await press(/^Teas/)
  await screen.findByText('Drinks /')
  await choose('Edit subcategory')
  await fill('Category name', 'Teas ')
  await press('Save')
  expect(await answerAlert()).toEqual({ title: 'Validation Error', message: 'No changes detected' })
  // Its parent is now a subcategory, which the picker does not offer.
  await press('Parent category, Drinks')
  await press('Done')
  await fill('Category name', 'Chai')
  await press('Save')
  await isGone('Edit category')
  await screen.findByRole('header', { name: 'Chai' })
  expect((await shop.category('Chai')).parent_id).toBe((await shop.category('Drinks')).id)

  await press('Go back')
  await screen.findByRole('button', { name: /^Chai/ })
  await press('Go back')
  await screen.findByRole('button', { name: 'Menu, 1 subcategory, 0 items' })
})

test('an edit keeps a parent and a department that the lists lack, until others are picked', async () => {
  const shop = await openShop()
  const stored = {
    department_id: await shop.add('pos_departments', 'Bar', { is_active: false }),
    parent_id: await shop.add('pos_categories', 'Retired', { is_active: false }),
  }
  await shop.add('pos_categories', 'Teas', stored)
  await renderScreen(<CategoriesTab />)
  await press(/^Teas/)
  await choose('Edit category')
  await fill('Category name', 'Chai')
  await press('Save')
  await screen.findByRole('header', { name: 'Chai' })
  expect(await shop.category('Chai')).toMatchObject(stored)

  await choose('Edit category')
  await press('Department, Unchanged')
  await press('None', 'radio')
  await press('Parent category, Unchanged')
  await press(/^None/, 'radio')
  await press('Done')
  await press('Save')
  await isGone('Edit category')
  expect(await shop.category('Chai')).toMatchObject({ department_id: null, parent_id: null })
})

test('the search goes along into a category, whose deletion still transfers all its items', async () => {
  const shop = await openShop()
  const drinks = await shop.add('pos_categories', 'Drinks', { description: 'Cola and more' })
  const food = await shop.add('pos_categories', 'Food')
  await shop.add('pos_items', 'Cola', { category_id: drinks })
  await shop.add('pos_items', 'Tea', { category_id: drinks })
  await shop.loadCatalog()
  await renderScreen(<CategoriesTab />)
  await screen.findByText('Food')
  await fill('Search Categories', 'COLA')
  await isGone('Food')
  await press('Drinks, 0 subcategories, 2 items')
  await screen.findByText('Items (1)')

  await choose('Delete category')
  screen.getByText(/contains 2 items.\s+What would you like to do with these items\?/)
  await press(/^Transfer items/)
  await screen.findByRole('radio', { name: 'None, Leave all items without a category', checked: true })
  await press(/^Food/, 'radio')
  await pressOnTop('Transfer')
  await screen.findByRole('button', { name: 'Food, 0 subcategories, 2 items' })
  expect(await shop.read('pos_categories')).toMatchObject([{ id: food }])
})

test('a category with a subcategory says why it stays; the subcategory is deleted with its item', async () => {
  const shop = await openShop()
  const parent_id = await shop.add('pos_categories', 'Drinks')
  const category_id = await shop.add('pos_categories', 'Teas', { parent_id })
  const item_id = await shop.add('pos_items', 'Chai', { category_id })
  for (const name of ['Cup', 'Pot']) await shop.addRow('pos_variations', { item_id, name })
  await shop.loadCatalog()
  await renderScreen(<CategoriesTab />)
  await press(/^Drinks/)
  await choose('Delete category')
  await press('Delete')
  expect((await answerAlert()).message).toMatch('Cannot delete category with 1 subcategories.')

  await press('Teas, 0 subcategories, One item')
  await press('Chai, 2 prices, 2 prices')
  await screen.findByDisplayValue('Chai')
  await pressOnTop('Close')
  await choose('Delete subcategory')
  await press('Permanently delete all, Permanently delete the category and its item')
  await screen.findByRole('header', { name: 'Drinks' })
  await isGone('Teas')
  expect(await shop.read('pos_items')).toEqual([])
})

test.each([
  { why: 'offline', arrange: async () => goOffline() },
  { why: 'without an answer', arrange: (user: string) => failNext(user, 'POST', 'pos_categories', 'drop') },
])('a category made $why is there once after the sync', async ({ arrange }) => {
  const shop = await openShop()
  await renderScreen(<CategoriesTab />)
  await screen.findByText('No Categories Yet')
  await act(() => arrange(shop.userId))
  await press('Create')
  await fill('Category name', 'Drinks')
  await save()
  await screen.findByRole('button', { name: /^Drinks/ })

  jest.restoreAllMocks()
  await act(async () => {
    reportNetworkState({ isConnected: true, isInternetReachable: true })
    await syncPendingCatalogMutations()
    await syncPendingCatalogMutations()
    await shop.loadCatalog()
  })
  expect(await shop.read('pos_categories')).toMatchObject([{ name: 'Drinks' }])
  expect(screen.getAllByText('Drinks')).toHaveLength(1)
})

test('an operator who may only read sees "View Only" and is refused every change', async () => {
  const shop = await openShop()
  await shop.add('pos_items', 'Cola', { category_id: await shop.add('pos_categories', 'Drinks') })
  await workAs({ inventory: { read: true } })
  await renderScreen(<CategoriesTab />)
  await screen.findByText('View Only')
  await press('Create')
  await press(/^Drinks/)
  await press(/^Cola/)
  await press('Assign items')
  for (const action of ['Edit category', 'Create subcategory', 'Move to', 'Delete category'])
    await choose(action)
  expect(alerts().map(({ title }) => title)).toEqual(Array(7).fill('Access Restricted'))
  expect(screen.queryAllByRole('button', { name: /^(Save|Move|Cancel|Close)$/ }).length).toBe(0)
})

test('who has gone on meanwhile is told that a category was not deleted', async () => {
  const shop = await openShop()
  const category_id = await shop.add('pos_categories', 'Drinks')
  await renderScreen(<CategoriesTab />)
  await press(/^Drinks/)
  await choose('Delete category')
  await shop.add('pos_items', 'Soda', { category_id })
  const { whenAsked, release } = holdAnswers('pos_categories')
  await press('Delete')
  await act(whenAsked)
  await press('Go back')
  release()
  const { title, message } = await answerAlert()
  expect([title, message]).toEqual(['Deletion Failed', expect.stringMatching(/^Drinks: /)])
})
