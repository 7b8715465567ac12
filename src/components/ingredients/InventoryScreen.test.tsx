/*
 * Drives the inventory screen through its controls, and checks what it shows as well as what the
 * test shop stores. Most of it concerns a client that cannot be sure of the current state: an
 * answer is lost, reads lag behind, another device moves the stock or deletes the ingredient. The
 * steps of a test build on each other's stock figures, so an amount or the order cannot be changed
 * alone.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import { holdReads } from '@test/late-answers'
import { loseAnswers } from '@test/lost-answers'
import { answerAlert } from '@test/notices'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'

import { adjustIngredientStock } from '@/services/domain/ingredient-service'
import { randomUUID } from '@/services/platform/device/random'

import { InventoryScreen } from './InventoryScreen'

// The void drops the object that restoreAllMocks returns, as Jest expects a hook to return a
// promise or nothing.
afterEach(() => void jest.restoreAllMocks())

test('an ingredient with a new unit is stored once at a lost answer, as last entered', async () => {
  const shop = await signInToShop()
  await renderScreen(<InventoryScreen />)
  await screen.findByText('No Ingredients Yet')
  // The header and the empty list both have a button of this name; the last one is that of the
  // empty list.
  fireEvent.press(screen.getAllByRole('button', { name: 'Create Ingredient' }).at(-1)!)
  await fill('Ingredient Name', ' Flour ')
  // Zero is not blank, so the form lets the press through and the field's own rule has to refuse
  // it.
  await fill('Total Cost', '0')
  await fill('Quantity', '10')
  await press('Unit, Select unit')
  await press('Create unit')
  await press('Pound (lb)')
  await screen.findByText(/^Cost per lb/)
  await press('Create')
  await screen.findByText('Please enter a valid cost')

  await fill('Total Cost', '2,500')
  // Loses one answer, so the form reports a failure although the ingredient may be stored. The
  // values changed below must then end up in the same single row.
  loseAnswers('POST', 'pos_recipes', 1)
  await press('Create')
  await screen.findByText('Failed to create recipe. Please try again.')
  await fill('Total Cost', '25,000')
  await fill('Quantity', '20')
  await press('Create')
  await screen.findByText('Stock: 20 lb')
  await waitFor(() => expect(screen.queryAllByLabelText('Total Cost').length).toBe(0))
  const units = await shop.read('pos_units', { name: 'Pound' })
  // Creating the ingredient twice must not have doubled its new unit either.
  expect(units).toHaveLength(1)
  expect(await shop.read('pos_recipes')).toMatchObject([
    { name: 'Flour', cost: 25_000, quantity: 20, current_stock: 20, unit_id: units[0].id },
  ])
})

test('over a slow line, a new ingredient and its new stock show before the list is read again', async () => {
  await signInToShop()
  await renderScreen(<InventoryScreen />)
  await screen.findByText('No Ingredients Yet')
  fireEvent.press(screen.getAllByRole('button', { name: 'Create Ingredient' }).at(-1)!)
  await fill('Ingredient Name', 'Flour')
  await fill('Total Cost', '2500')
  await fill('Quantity', '10')
  await press('Unit, Select unit')
  await press('Create unit')
  await press('Pound (lb)')
  await screen.findByText(/^Cost per lb/)
  // List reads are held from here on, so the stock of 10 and then of 6 must come from the writes
  // themselves.
  const release = holdReads()
  await press('Create')
  await screen.findByText('Stock: 10 lb')
  await press('Adjust')
  await press('Remove Stock', 'tab')
  await fill('Quantity', '4')
  await press('Save')
  await screen.findByText('Stock: 6 lb')
  // Runs in act, so that state updates set off by the released reads are handled by React within
  // the test.
  act(release)
})

test("the stock moves once at a lost answer, and on top of another device's move", async () => {
  const shop = await signInToShop()
  const unit_id = await shop.add('pos_units', { name: 'Kilogram', abbreviation: 'kg' })
  const recipeId = await shop.add('pos_recipes', { name: 'Flour', quantity: 10, current_stock: 10, unit_id })
  await renderScreen(<InventoryScreen />)
  await press('Adjust')

  // Plays the other device while the sheet is already open on a stock of 10, and leaves 9.
  await adjustIngredientStock({ id: randomUUID(), recipeId, type: 'production', quantity: -1, notes: 'Buns' })
  await press('Remove Stock', 'tab')
  // A comma before one digit marks decimals: "7,5" is 7.5, whereas "25,000" above is 25000.
  await fill('Quantity', '7,5')
  loseAnswers('POST', 'rpc/adjust_recipe_stock', 1)
  await press('Save')
  await screen.findByText('Failed to adjust stock. Please try again.')
  // The removal did count: 9 - 7.5 = 1.5. The row lies behind the open sheet, hence the hidden
  // elements.
  await screen.findByText('Stock: 1.5 kg', { includeHiddenElements: true })
  // A different amount is not taken for a repeat of the first try. The user is told that the first
  // one counted, and 8 is not removed on top.
  await fill('Quantity', '8')
  await press('Save')
  await screen.findByText(/^Your first try was recorded after all/)
  // The first amount again is a plain repeat: it closes the sheet and leaves the stock at 1.5.
  await fill('Quantity', '7,5')
  await press('Save')
  await waitFor(() => expect(screen.queryAllByLabelText('Quantity').length).toBe(0))
  await screen.findByText('Low')
  expect(await shop.read('pos_recipes')).toMatchObject([{ current_stock: 1.5 }])

  await press('Stock Movements', 'tab')
  await screen.findByText('Stock after movement: 1.50 kg')
  expect(screen.getByText('Stock after movement: 9.00 kg')).toBeTruthy()
  // Matches the note "Buns" in spite of the capital, so the other device's movement stays and the
  // one of -7.5 goes.
  await fill('Search movements...', 'bun')
  await waitFor(() => expect(screen.queryAllByText('-7.5 kg').length).toBe(0))
  expect(screen.getByText('Stock after movement: 9.00 kg')).toBeTruthy()
  // One movement was a production and the other a removal, so this tab is empty.
  await press('Purchases', 'tab')
  await screen.findByText('No Movements Found')
  await press('View Recipes')
  await screen.findByText('Stock: 1.5 kg')
})

test('the stock of an ingredient that was deleted elsewhere is not adjusted', async () => {
  const shop = await signInToShop()
  const id = await shop.add('pos_recipes', { name: 'Flour', current_stock: 10 })
  await renderScreen(<InventoryScreen />)
  await press('Adjust')
  // Deleting means switching is_active off. It happens while the sheet is open, so the sheet still
  // holds the ingredient as it was.
  await shop.client.from('pos_recipes').update({ is_active: false }).eq('id', id).throwOnError()
  await fill('Quantity', '5')
  await press('Save')
  await screen.findAllByText(/deleted meanwhile/)
  expect(await shop.read('pos_recipes')).toMatchObject([{ current_stock: 10 }])
})

test('who may only read the inventory creates and adjusts nothing', async () => {
  const shop = await signInToShop()
  await shop.add('pos_recipes', { name: 'Salt' })
  await workAs({ inventory: { read: true } })
  await renderScreen(<InventoryScreen />)
  await screen.findByText('Salt')
  // Both buttons stay visible to a reader; the refusal comes on the press.
  for (const control of ['Create Ingredient', 'Adjust']) {
    await press(control)
    expect(await answerAlert()).toMatchObject({ title: 'Access Restricted' })
  }
})
