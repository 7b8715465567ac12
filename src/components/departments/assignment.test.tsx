/*
 * Drives the assign dialogs and the assign route by presses and typed text, then reads the stored
 * rows to see what was written. Each test begins with openShop, which signs in, adds the same
 * departments, categories and items, and loads the catalog. The tests cover failed requests, a
 * role that may only read, and work without a connection.
 */
import { act, screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'

import { AssignItemsModal, AssignItemsScreen } from './AssignItemsModal'
import { AssignItemsToDepartmentModal } from './AssignToDepartment'

/** Beer is in the bar and among the drinks; cola is in the kitchen and among the sodas; tea is nowhere. */
async function openShop() {
  const shop = await signInToShop()
  const add = (table: string, name: string, row = {}) =>
    shop.add(table, { name, location_id: shop.locationId, ...row })
  const [bar, kitchen] = [await add('pos_departments', 'Bar'), await add('pos_departments', 'Kitchen')]
  const [drinks, sodas] = [await add('pos_categories', 'Drinks'), await add('pos_categories', 'Sodas')]
  // Retired is inactive and isn't offered for assignment: where Beer is already in place, the
  // tests count 2 items to assign, Cola and Tea, not 3.
  const items = {
    Beer: { department_id: bar, category_id: drinks },
    Cola: { department_id: kitchen, category_id: sodas },
    Tea: {},
    Retired: { is_active: false },
  }
  for (const [name, row] of Object.entries(items)) {
    await shop.add('pos_variations', {
      item_id: await add('pos_items', name, row),
      name: 'Regular',
      price: 10,
    })
  }
  // Comes after the last add, so that the rows above are there to be loaded.
  await shop.loadCatalog()
  return { ...shop, bar, drinks }
}

test('a failed load is tried again, a search keeps the ticks, and so does a failed write', async () => {
  const shop = await openShop()
  const onClose = jest.fn()
  const modal = (isVisible: boolean) => (
    <AssignItemsToDepartmentModal departmentId={shop.bar} departmentName="Bar" {...{ isVisible, onClose }} />
  )
  // Mounted hidden at first, so that the failure can be set up before the dialog opens and asks
  // for its items.
  const { rerender } = await renderScreen(modal(false))
  await failNext(shop.userId, 'GET', 'pos_items')
  rerender(modal(true))
  await press('Retry')
  await press(/^Tea, No category/, 'checkbox')
  // Finds Cola by the name of its category, since the searched texts of an item include it. Tea
  // drops out of view but stays ticked.
  await fill('Search items...', 'sodas')
  await press(/^Cola/, 'checkbox')
  // The first number counts the ticks, Tea and Cola, and the second the rows that the search
  // leaves, Cola alone.
  screen.getByText('2 of 1 items selected')

  // After the failed write the dialog must stay open with both ticks, so that the same button can
  // be pressed again without choosing anew.
  await failNext(shop.userId, 'PATCH', 'pos_items')
  await press('Assign 2 items')
  expect(await answerAlert()).toMatchObject({ message: 'Failed to assign items. Please try again.' })
  expect(onClose).not.toHaveBeenCalled()
  await press('Assign 2 items')
  expect(await answerAlert()).toMatchObject({ message: '2 items assigned to Bar.' })
  expect(onClose).toHaveBeenCalledTimes(1)
  // Beer was in the bar from the start; Tea and Cola have joined it, Cola by leaving the kitchen.
  expect(await shop.read('pos_items', { department_id: shop.bar })).toHaveLength(3)

  // Closed and opened again, the dialog has nothing left to offer, and the two earlier ticks are
  // gone from the count.
  rerender(modal(false))
  rerender(modal(true))
  await screen.findByText('All items are already assigned to Bar or other departments')
  screen.getByText('0 of 0 items selected')
})

test('the route puts the other items into its category and goes back', async () => {
  const shop = await openShop()
  const params = { categoryId: shop.drinks, categoryName: 'Drinks' }
  const { router } = await renderScreen(<AssignItemsScreen />, { params })
  // Waits for a row to be drawn, so that "Select All" has something to tick.
  await screen.findByRole('checkbox', { name: /^Cola, Sodas/ })
  await press('Select All')
  await press('Assign 2 items')
  await waitFor(() => expect(router.back).toHaveBeenCalledTimes(1))
  // Beer was already among the drinks, and Cola and Tea make it three.
  expect(await shop.read('pos_items', { category_id: shop.drinks })).toHaveLength(3)
})

test('who may only read assigns nothing by address', async () => {
  const shop = await openShop()
  await workAs({ inventory: { read: true } })
  // The rows can still be ticked and the button pressed; the refusal comes only at the write, as
  // an alert.
  await renderScreen(<AssignItemsScreen />, { params: { categoryId: shop.drinks } })
  await press('Select All')
  await press('Assign 2 items')
  expect(await answerAlert()).toMatchObject({ title: 'Access Restricted' })
  // Only Beer, which was there before, so nothing was written.
  expect(await shop.read('pos_items', { category_id: shop.drinks })).toHaveLength(1)
})

test('a category is given items without a connection', async () => {
  const shop = await openShop()
  const onItemsAssigned = jest.fn()
  await renderScreen(
    <AssignItemsModal
      isVisible
      categoryId={shop.drinks}
      categoryName="Drinks"
      onClose={jest.fn()}
      onItemsAssigned={onItemsAssigned}
    />,
  )
  await act(async () => goOffline())
  await press('Select All')
  await press('Assign 2 items')
  // Both items have left the list while the connection is still down, so the change shows without
  // waiting for the server.
  await screen.findByText('No items available')
  expect(onItemsAssigned).toHaveBeenCalledTimes(1)
  await act(async () => goOnline())
})
