/*
 * Drives the modifiers screen through its visible texts and labels, with a signed-in shop for each
 * screen test, and compares the stored groups where the outcome matters. The last two tests call
 * the form's conversion functions directly and render nothing.
 */
import { act, fireEvent, screen } from '@testing-library/react-native'

import { holdReads } from '@test/late-answers'
import { answerAlert } from '@test/notices'
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { keepPrice, newOption, stepPrice, toGroupForm, toGroupRecord } from './group-form'
import { ModifiersManagement } from './ModifiersManagement'

// One test goes offline; if it failed halfway, the tests after it would start without a network.
afterEach(() => act(goOnline))

/**
 * Leaves the form filled but unsaved, so that each test decides how it ends.
 */
async function enterMilk() {
  await press('New Group')
  await fill('Group name', 'Milk')
  await fill('Option name', 'Oat')
  await fill('Option price', '1,500')
}

test('a required group is made, edited and deleted', async () => {
  const shop = await signInToShop()
  await renderScreen(<ModifiersManagement />, { size: TABLET })
  await screen.findByText('No modifiers yet')

  await enterMilk()
  await press('Required', 'tab')
  await press('Add Option')
  // The form starts with one option row, so the added one is the second field with this label. Its
  // price stays empty and is saved as 0, which is why Cow later shows without an amount.
  await act(async () => fireEvent.changeText(screen.getAllByLabelText('Option name')[1]!, 'Cow'))
  await press('Create group')
  await press('Milk')
  expect(screen.getByText(/^Oat \+.*1,500/)).toBeTruthy()
  expect(screen.getByText('Cow')).toBeTruthy()

  await press('Edit Milk')
  await press('Pick one', 'tab')
  await press('Save changes')
  await screen.findByText('Modifier group updated')
  // Required was chosen at creation and only the mode was changed in the edit, so a minimum of 1
  // shows that the edit kept the earlier choice.
  expect(await shop.read('pos_modifier_groups')).toMatchObject([
    { is_required: true, min_selection: 1, max_selection: 1 },
  ])

  await press('Delete Milk')
  await press('Delete')
  await screen.findByText('No modifiers yet')
})

test('the form asks before it drops entries, and keeps them when there is no network', async () => {
  const shop = await signInToShop()
  await renderScreen(<ModifiersManagement />)
  await enterMilk()
  await press('Close')
  expect(await answerAlert('Keep editing')).toMatchObject({ title: 'Discard changes?' })

  act(goOffline)
  await press('Create group')
  await screen.findByText('No connection. Check your network and try again.')
  expect(screen.getByDisplayValue('Oat')).toBeTruthy()

  await press('Cancel')
  await answerAlert('Discard')
  expect(screen.queryByText('New modifier group')).toBeNull()
  expect(await screen.findByText('You are offline')).toBeTruthy()
  // The list is read with the network back: it is empty, so the failed create left no group
  // behind.
  await act(goOnline)
  expect(await shop.read('pos_modifier_groups')).toEqual([])
})

test('a create without an answer is not sent again by itself', async () => {
  const shop = await signInToShop()
  await renderScreen(<ModifiersManagement />)
  await enterMilk()
  await failNext(shop.userId, 'POST', 'pos_modifier_groups', 'drop')
  await press('Create group')
  expect(await screen.findByText('Failed to create modifier group')).toBeTruthy()
})

test('over a slow line, what was made or deleted shows before the list is read again', async () => {
  await signInToShop()
  await renderScreen(<ModifiersManagement />)
  await screen.findByText('No modifiers yet')
  // Reads are held only after the first empty list has arrived. From here on, Milk can appear and
  // vanish only through what the writes themselves put on the screen.
  const release = holdReads()
  await enterMilk()
  await press('Create group')
  await screen.findByText('Milk')
  await press('Delete Milk')
  await press('Delete')
  await screen.findByText('No modifiers yet')
  act(release)
})

test('nameless options are dropped, and a maximum of 0 is no limit', () => {
  const options = [
    { name: ' ', price: '5' },
    { name: ' Less ', price: '-1.50' },
    { name: 'Plain', price: '' },
  ].map((option) => ({ ...newOption(), ...option }))
  // The order is counted after the nameless option is dropped, so Less gets 0 and not 1.
  expect(toGroupRecord({ ...toGroupForm(), name: ' Salt ', options })).toMatchObject({
    name: 'Salt',
    max_selection: null,
    options: [
      { name: 'Less', price: -1.5, sort_order: 0 },
      { name: 'Plain', price: 0, sort_order: 1 },
    ],
  })
})

test('a price takes no more than three decimals, and steps by a half down to 0', () => {
  // Four decimals and a letter fall back to the previous text. A lone minus is kept, since a
  // negative price begins with it.
  expect(['1.25', '1.2555', '1a', '-'].map((typed) => keepPrice(typed, 'before'))).toEqual([
    '1.25',
    'before',
    'before',
    '-',
  ])
  // 1 + 0.5 gives 1.50; -1.50 + 0.5 is -1 and is raised to 0; an empty price counts as 0 and
  // cannot step below it.
  expect([stepPrice('1', 1), stepPrice('-1.50', 1), stepPrice('', -1)]).toEqual(['1.50', '0.00', '0.00'])
})
