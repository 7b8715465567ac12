/*
 * Drives the taxes screen through its visible labels and compares what is drawn with what the
 * shop's tables and the cart hold. Every test of the screen signs in to a shop first, because the
 * cached list is kept by user and location, and then waits for a text to appear before it reads a
 * table or goes on. The table of cases at the end needs no screen: it puts typed values straight
 * to the check that the form is refused by.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import { anItem, aVariation } from '@test/catalog'
import { holdReads } from '@test/late-answers'
import { answerAlert } from '@test/notices'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'
import * as taxService from '@/services/domain/tax-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

import { findProblem, NEW_TAX } from './tax-form'
import { TaxesScreen } from './TaxesScreen'

test('a tax is made once at a double tap, and the cart follows it at once', async () => {
  const shop = await signInToShop()
  const { cart } = await renderScreen(<TaxesScreen />)
  // One item of 100 goes in while no tax exists, so the total can move only through the tax: 100
  // plus 7.5 % is 107.5, and it must be 100 again once the tax has ended.
  act(() => void cart.getState().addItem(anItem({ variations: [aVariation({ price: 100 })] })))
  await screen.findByText('No taxes created yet.')

  await press('Create')
  await fill('Tax name', ' Levy ')
  // A decimal comma counts as a point: '7,5' has to be stored as the number 7.5.
  await fill('Percentage (%)', '7,5')
  const save = screen.getByRole('button', { name: 'Save' })
  // Both presses fall into one act, so the second one comes before the test waits for any result
  // of the first.
  await act(async () => {
    fireEvent.press(save)
    fireEvent.press(save)
  })

  await screen.findByText('Additive · All items')
  // For arrays toMatchObject compares the length too, so a second row from the second press would
  // fail here.
  expect(await shop.read('pos_taxes')).toMatchObject([{ name: 'Levy', rate: 7.5 }])
  await waitFor(() => expect(cart.getState().total).toBe(107.5))

  await press('Deactivate')
  await screen.findByText('No taxes created yet.')
  await waitFor(() => expect(cart.getState().total).toBe(100))
})

test('over a slow line, what was saved shows before it is read again', async () => {
  await signInToShop()
  await renderScreen(<TaxesScreen />)
  await screen.findByText('No taxes created yet.')
  // Taken only after the empty list is drawn, since that needs a read of its own. The new card and
  // its removal must both show before `release` is called.
  const release = holdReads()
  await press('Create')
  await fill('Tax name', 'Levy')
  await fill('Percentage (%)', '5')
  await press('Save')
  await screen.findByText('Additive · All items')
  await press('Deactivate')
  await screen.findByText('No taxes created yet.')
  act(release)
})

test('what is saved at one location does not show at another, where the list was read before', async () => {
  const { userId, locationId } = await signInToShop()
  const elsewhere = queryKeys.taxes.list({ userId, locationId: 'elsewhere' })
  const theirs = { taxes: [], links: [] }
  await renderScreen(<TaxesScreen />)
  // Seeds the cache as if the other location's list had been read earlier. The key differs in the
  // location alone, so a save that wrote to every list of this user would be caught.
  queryClient.setQueryData(elsewhere, theirs)
  await press('Create')
  await fill('Tax name', 'Levy')
  await fill('Percentage (%)', '5')
  await press('Save')
  await screen.findByText('Additive · All items')
  // Shows that the save did reach this location's list; without it, the unchanged list elsewhere
  // would prove little.
  expect(queryClient.getQueryData(queryKeys.taxes.list({ userId, locationId }))).not.toEqual(theirs)
  expect(queryClient.getQueryData(elsewhere)).toEqual(theirs)
})

test('saved again after a lost answer, a tax is stored once, as last entered', async () => {
  const shop = await signInToShop()
  await renderScreen(<TaxesScreen />)
  const create = taxService.createTax
  // The first call stores the tax and then throws, so the form sees a failure although the row
  // exists. Later calls reach the real function again.
  jest.spyOn(taxService, 'createTax').mockImplementationOnce(async (...args) => {
    await create(...args)
    throw new TypeError('Network request failed')
  })
  await press('Create')
  await fill('Tax name', 'Levy')
  await fill('Percentage (%)', '5')
  await press('Save')
  await screen.findByText(/No connection/)
  await fill('Percentage (%)', '6')
  await press('Save')
  // The form has closed, so the second save went through. One row at 6 must remain, not one at 5
  // beside it.
  await waitFor(() => expect(screen.queryAllByLabelText('Tax name').length).toBe(0))
  expect(await shop.read('pos_taxes')).toMatchObject([{ name: 'Levy', rate: 6 }])
})

test('a tax for chosen items is stored with them, and opens with them ticked', async () => {
  const shop = await signInToShop()
  const beer = await shop.add('pos_items', { name: 'Beer', location_id: shop.locationId })
  await shop.add('pos_items', { name: 'Old beer', location_id: shop.locationId, is_active: false })
  await renderScreen(<TaxesScreen />)

  await press('Create')
  await fill('Tax name', 'Excise')
  await fill('Percentage (%)', '10')
  await press('Select items', 'radio')
  // No item is ticked yet, so this save is refused by an alert. The form stays open with its
  // entries, and the test goes on in it.
  await press('Save')
  expect(await answerAlert()).toMatchObject({ title: 'Select items' })
  await press('Items, Select')
  // Inactive items are offered too, with their state in the label.
  await screen.findByRole('checkbox', { name: 'Old beer, Deactivated' })
  await press('Beer', 'checkbox')
  await press('Done')
  await press('Save')

  await screen.findByText('Additive · 1 items')
  expect(await shop.read('pos_tax_items')).toMatchObject([{ item_id: beer }])
  // Editing builds the form anew from the stored links, so the ticked box shows that the link was
  // read back.
  await press('Edit')
  await press('Items, 1 selected')
  expect(await screen.findByRole('checkbox', { name: 'Beer' })).toBeChecked()
})

test('who may only read the settings changes no tax', async () => {
  await signInToShop()
  await workAs({ settings: { read: true } })
  await renderScreen(<TaxesScreen />)
  await press('Create')
  expect(await answerAlert()).toMatchObject({ title: 'Access Restricted' })
  expect(screen.queryByText('Create tax')).toBeNull()
})

test('who may change the settings makes taxes and ends them', async () => {
  const shop = await signInToShop()
  await workAs({ settings: { read: true, update: true } })
  await renderScreen(<TaxesScreen />)
  await press('Create')
  await fill('Tax name', 'Levy')
  await fill('Percentage (%)', '5')
  await press('Save')
  await press('Deactivate')
  await screen.findByText('No taxes created yet.')
  // Ending a tax keeps its row and sets `is_active` to false; only the list leaves it out.
  expect(await shop.read('pos_taxes')).toMatchObject([{ name: 'Levy', is_active: false }])
})

// The rates are texts, as typed. An empty text, '0' and '1.2.3' are all refused as a rate, while
// 150 passes, because the check sets no upper limit.
test.each([
  { name: ' ', rate: '5', refusal: 'Missing name' },
  { name: 'VAT', rate: '', refusal: 'Invalid rate' },
  { name: 'VAT', rate: '0', refusal: 'Invalid rate' },
  { name: 'VAT', rate: '1.2.3', refusal: 'Invalid rate' },
  { name: 'VAT', rate: '150', refusal: undefined },
])('"$name" at "$rate": $refusal', ({ refusal, ...typed }) => {
  // For a form without a problem the check returns null, which `?.` turns into undefined; hence
  // the undefined in the last case.
  expect(findProblem({ ...NEW_TAX, ...typed })?.[0]).toBe(refusal)
})
