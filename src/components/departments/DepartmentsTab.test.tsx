import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import { LibraryTab } from '@/components/sale/library/LibraryTab'
import { teamService } from '@/services/domain/team-service'
import { clockInWithPin } from '@/services/domain/team-service/clock-in'
import { useAppStore } from '@/store/useAppStore'
import { holdAnswers } from '@test/late-answers'
import { alerts, answerAlert } from '@test/notices'
import { failNext } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { hire, signInToShop, workAs } from '@test/shop'

import { DepartmentsTab } from './DepartmentsTab'

async function openShop() {
  const shop = await signInToShop()
  const add = (table: string, name: string, row = {}) =>
    shop.add(table, { name, location_id: shop.locationId, ...row })
  return { ...shop, add, addRow: shop.add }
}

const isGone = (text: string) => waitFor(() => expect(screen.queryAllByText(text).length).toBe(0))

async function pressFirst(name: string) {
  const [button] = await screen.findAllByRole('button', { name })
  await act(async () => void fireEvent.press(button!))
}

test('a department is given items, categories and a member, whose sale screen then shows only those', async () => {
  const shop = await openShop()
  const [drinks, food] = [
    await shop.add('pos_categories', 'Drinks'),
    await shop.add('pos_categories', 'Food'),
  ]
  for (const [name, category_id] of Object.entries({
    'Lager ale': drinks,
    'Salted nuts': food,
    'Kale stew': food,
  })) {
    const item_id = await shop.add('pos_items', name, { category_id })
    await shop.addRow('pos_variations', { item_id, name: 'Regular', price: 10, is_default: true })
  }
  await shop.loadCatalog()
  await workAs('manager', 'Max')
  const ada = await hire('cashier')
  await teamService.updateTeamMember(ada.id, { loaded: {}, changed: { location_id: shop.locationId } })
  const { rerender, router } = await renderScreen(<DepartmentsTab />)
  await screen.findByText('No Departments Yet')

  await press('Create')
  await fill('Department name', ' Bar ')
  await press('Save')
  await isGone('Create department')
  await press('Bar, 0 items • 0 team members')

  await pressFirst('Assign items')
  await press(/^Salted nuts, Food/, 'checkbox')
  await press('Assign 1 items')
  expect(await answerAlert()).toEqual({ title: 'Success', message: '1 item assigned to Bar.' })
  await pressFirst('Assign categories')
  await press('Drinks', 'checkbox')
  await press('Assign 1 categories')
  await screen.findByText('Items (2)')
  await press('Assign members')
  await fill('Search team members...', 'ADA')
  await press('Select All')
  await press('Assign 1 members')
  expect(await answerAlert()).toMatchObject({ message: '1 team member assigned to Bar.' })
  await screen.findByText('Team Members (1)')
  await waitFor(async () =>
    expect(
      (await teamService.getCachedTeamMembers()).find(({ id }) => id === ada.id)?.department_id,
    ).toBeTruthy(),
  )
  await press(/^Ada/)
  expect(router.push).toHaveBeenCalledWith(expect.objectContaining({ params: { memberId: ada.id } }))

  await fill('Search items and team members', 'lager')
  await screen.findByText('Items (1)')
  screen.getByText('Team Members (0)')
  screen.getByText('Categories (1)')
  await press('Go back')
  await screen.findByText('1 item • 1 team member')

  await act(() => clockInWithPin(ada.pin_code))
  rerender(<LibraryTab onCheckoutPress={jest.fn()} />)
  await screen.findByText('Lager ale')
  expect(screen.queryAllByText('Food').length).toBe(0)
  rerender(<LibraryTab searchQuery="al" onCheckoutPress={jest.fn()} />)
  await screen.findByText('Salted nuts')
  expect(screen.queryAllByText('Kale stew').length).toBe(0)
})

test('a failed save keeps the entries, and the timer of a saved form closes no later one', async () => {
  const shop = await openShop()
  await renderScreen(<DepartmentsTab />)
  await press('Create')
  await fill('Department name', 'Bar')
  await failNext(shop.userId, 'POST', 'pos_departments', 'drop')
  await press('Save')
  expect((await answerAlert()).message).toMatch(/^Failed to create department: ./)
  await press('Save')
  await screen.findByText('0 items • 0 team members')
  expect(await shop.read('pos_departments')).toMatchObject([{ name: 'Bar', description: null }])

  // On a slow machine it has closed by itself already.
  for (const cross of screen.queryAllByRole('button', { name: 'Close' })) fireEvent.press(cross)
  await isGone('Create department')
  await press('Create')
  await fill('Description (optional)', 'Cakes')
  await expect(
    waitFor(() => expect(screen.queryAllByText('Create department').length).toBe(0), { timeout: 2000 }),
  ).rejects.toThrow()
  await press('Close')
  expect(await answerAlert('Discard')).toMatchObject({ title: 'Unsaved changes' })
  await isGone('Create department')
})

test('an edit must change something, can clear the description, and shows at once', async () => {
  const shop = await openShop()
  await shop.add('pos_departments', 'Bar', { description: 'Drinks' })
  await renderScreen(<DepartmentsTab />)
  await press(/^Bar/)
  await press('More')
  await press('Edit department')
  await fill('Department Name', ' Bar ')
  await press('Save')
  expect(await answerAlert()).toEqual({ title: 'Validation Error', message: 'No changes detected' })
  screen.getByText('No changes detected')

  await fill('Department Name', 'Pub')
  await fill('Description (optional)', '  ')
  await press('Save')
  await screen.findByRole('header', { name: 'Pub' })
  expect(await shop.read('pos_departments')).toMatchObject([{ name: 'Pub', description: null }])
  await press('Go back')
  await screen.findByRole('button', { name: /^Pub/ })
})

test('the question before a deletion names the assignments, also while the details are on their way', async () => {
  const shop = await openShop()
  await shop.add('pos_items', 'Beer', { department_id: await shop.add('pos_departments', 'Bar') })
  await renderScreen(<DepartmentsTab />)
  await screen.findByRole('button', { name: /^Bar, 1 item/ })
  const { whenAsked, release } = holdAnswers('pos_items')
  await press(/^Bar/)
  await act(whenAsked)
  await press('More')
  await press('Delete department')
  screen.getByText('Department has assignments')
  release()
})

test('a failed deletion keeps the screen; a deleted department is listed only with the inactive ones', async () => {
  const shop = await openShop()
  await shop.add('pos_items', 'Beer', { department_id: await shop.add('pos_departments', 'Bar') })
  await renderScreen(<DepartmentsTab />)
  await press(/^Bar/)
  await screen.findByText('Items (1)')
  async function deleteIt() {
    await press('More')
    await press('Delete department')
    screen.getByText('Department has assignments')
    await press('Delete')
  }

  for (let attempt = 0; attempt < 3; attempt++) await failNext(shop.userId, 'PATCH', 'pos_departments')
  await deleteIt()
  await screen.findByText('Failed to delete department')
  await deleteIt()
  await screen.findByText('No Departments Yet')
  act(() => void useAppStore.getState().setIncludeInactive(true))
  await screen.findByText('1 item • 0 team members')
})

test('a member of a deleted department sells everything again', async () => {
  const shop = await openShop()
  const department_id = await shop.add('pos_departments', 'Bar', { is_active: false })
  const category_id = await shop.add('pos_categories', 'Drinks', { department_id })
  const item_id = await shop.add('pos_items', 'Beer', { category_id })
  await shop.addRow('pos_variations', { item_id, name: 'Regular', price: 10, is_default: true })
  await shop.loadCatalog()
  const ada = await hire('cashier')
  await teamService.updateTeamMember(ada.id, { loaded: {}, changed: { department_id } })
  await teamService.getTeamMembers()
  expect(await clockInWithPin(ada.pin_code)).toMatchObject({ member: { department_id } })
  await renderScreen(<LibraryTab onCheckoutPress={jest.fn()} />)
  await screen.findByText('Beer')
})

test('who may only read the inventory changes nothing', async () => {
  const shop = await openShop()
  await shop.add('pos_items', 'Beer', { department_id: await shop.add('pos_departments', 'Bar') })
  await workAs({ inventory: { read: true } })
  await renderScreen(<DepartmentsTab />)
  await screen.findByText('View Only')
  await press('Create')
  await press(/^Bar/)
  await press(/^Beer/)
  screen.getByText('View Only')
  for (const button of ['Assign items', 'Assign members', 'Assign categories']) await pressFirst(button)
  for (const action of ['Edit department', 'Delete department']) {
    await press('More')
    await press(action)
  }
  expect(alerts().map(({ title }) => title)).toEqual(Array(7).fill('Access Restricted'))
  expect(screen.queryAllByRole('button', { name: /^(Save|Delete|Assign 0)/ }).length).toBe(0)
})
