import { screen } from '@testing-library/react-native'

import { press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { ModifierGroupSelectionModal } from './ModifierGroupSelectionModal'

const owner = { onClose: jest.fn(), onToggle: jest.fn(), onCreateNew: jest.fn() }
const drawer = (ids: string[]) => <ModifierGroupSelectionModal {...owner} visible selectedGroupIds={ids} />

test("the rows describe the active groups and follow the owner's choice", async () => {
  const shop = await signInToShop()
  const add = (name: string, group = {}) =>
    shop.add('pos_modifier_groups', { name, location_id: shop.locationId, ...group })
  const milk = await add('Milk', { max_selection: 1, min_selection: 1, is_required: true })
  const extras = await add('Extras', { max_selection: 3 })
  await add('Notes', { max_selection: null })
  await add('Retired', { is_active: false })
  for (const group_id of [milk, extras, extras])
    await shop.add('pos_modifier_options', { group_id, name: 'Oat' })

  const { rerender } = await renderScreen(drawer([]))
  await press(/^Milk/, 'checkbox')
  expect(owner.onToggle.mock.calls).toMatchObject([[{ id: milk }]])
  rerender(drawer([milk]))
  expect(screen.getAllByRole('checkbox').map(({ props }) => props.accessibilityLabel)).toEqual([
    'Extras, 2 options · up to 3',
    'Milk, 1 option · pick 1 · required',
    'Notes, 0 options · pick any',
  ])
  expect(screen.getByRole('checkbox', { checked: true })).toHaveTextContent(/^Milk/)
})

test('without groups, one can be created', async () => {
  await signInToShop()
  await renderScreen(drawer([]))
  await screen.findByText('No modifier groups')
  await press('Create New Group')
  expect(owner.onCreateNew).toHaveBeenCalled()
})
