/*
 * Tests the forms of a variation through what a user sees and presses, with a shop set up by the
 * test helpers. `aPizza` adds a variation with two recipe links and `edit` opens it in the modal.
 * Results are checked in the callbacks, in the emitted events or in the stored rows. Where
 * `toVariationInput` is used, a key that is absent from its result is one that would not be
 * written.
 */
import { act, screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { failNext } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop, workAs } from '@test/shop'

import { appEvents } from '@/services/platform/events'
import type { ItemVariation } from '@/types/catalog'

import { AddVariationModal } from '../AddVariationModal'
import { CostSourceBadge } from '../CostSourceBadge'
import { CreateVariation } from '../CreateVariation'
import { EditVariationModal } from '../EditVariationModal'
import { stockToneOf } from '../recipe/stock-level'
import { AddVariation, EditVariation } from '../VariationRoutes'
import { toVariationDraft, toVariationInput, type VariationDraft } from './variation-draft'

/**
 * The figure depends on recipes that load later, hence the wait. The label reads "Cost (auto)"
 * only while recipe automation is on.
 */
const cost = (value: string) =>
  waitFor(() => expect(screen.getByLabelText('Cost (auto)').props.value).toBe(value))

async function edit(variation: VariationDraft) {
  const answers = { onVariationUpdated: jest.fn(), onVariationDeleted: jest.fn(), onClose: jest.fn() }
  await renderScreen(<EditVariationModal variation={variation} itemId={variation.item_id} {...answers} />)
  // Reads the first call of the callback, so it is meant to be used once for each opened form.
  const done = async (): Promise<VariationDraft> => {
    await press('Done')
    return answers.onVariationUpdated.mock.calls[0][0]
  }
  return { ...answers, done }
}

/** Made of 0.2 of a dough that costs 100, and of one sauce that costs 30. */
async function aPizza(shop: Shop) {
  const { locationId: location_id } = shop
  const item_id = await shop.add('pos_items', { name: 'Pizza', location_id })
  // The stored cost equals what the links add up to, 0.2 × 100 + 1 × 30 = 50, so opening the form
  // has no reason to change it.
  const own = { name: 'Large', price: 900, stock_quantity: 10, cost_price: 50, cost_mode: 'auto_recipe' }
  const variation_id = await shop.add('pos_variations', { item_id, location_id, ...own })
  for (const [name, cost, quantity_used] of [
    ['Dough', 100, 0.2],
    ['Sauce', 30, 1],
  ]) {
    const recipe_id = await shop.add('pos_recipes', { name, cost })
    await shop.add('pos_variation_recipes', { variation_id, recipe_id, quantity_used })
  }
  // Taking the first row works because the shop has no other variation at this point.
  return toVariationDraft((await shop.read('pos_variations'))[0] as ItemVariation)
}

test('a new variation gets its fields, stock and recipe, and keeps them when it is opened again', async () => {
  const shop = await signInToShop()
  // The recipe's own cost of 999 must not show up anywhere: its components decide, first with 2 ×
  // 1.5 = 3.
  const egg = await shop.add('pos_recipes', { name: 'Boiled egg', cost: 999 })
  await shop.add('pos_recipes', { name: 'Toast' })
  const component = async (quantity_required: number, cost_per_unit: number) => {
    const storage_item_id = await shop.add('pos_storage_items', { cost_per_unit })
    await shop.add('pos_recipe_components', { recipe_id: egg, storage_item_id, quantity_required })
  }
  await component(2, 1.5)
  const [onCreated, onClose] = [jest.fn(), jest.fn()]
  await renderScreen(<AddVariationModal itemId="tea" onVariationCreated={onCreated} onClose={onClose} />)

  await fill('Name', ' Large ')
  // A lone point is not a number and is refused like a missing price. The comma in the next
  // attempt is read as a thousands separator, giving 1500.
  await fill('Price', '.')
  await press('Done')
  expect(await answerAlert('OK')).toEqual({ title: 'Required Field', message: 'Please enter a price' })
  await fill('Price', '1,500')
  await fill('Expiry date (optional)', '2027-01-05')
  // Only the first code is addressed to this form. The second comes later and would replace it if
  // the target were ignored.
  for (const [barcode, target] of [
    ['123', 'add-variation-tea'],
    ['456', 'add-variation-other'],
  ] as const) {
    act(() => appEvents.emit('BARCODE_SCANNED_EVENT', { barcode, target, type: 'code128' }))
  }

  await press('Stock on hand, 0 units')
  await press('Stock received')
  await fill('Received', '2')
  await press('Save')
  await screen.findByText('2 units')

  // Automation without a linked recipe costs 0.
  await press('Recipe automation', 'switch')
  await cost('0.00')
  await press('Add Existing Recipe')
  await press(/^Toast/, 'checkbox')
  // Added while the picker is open. The cost rises by 0.5 × 4 to 5, and the pattern below finds
  // the row only once it shows that. The tick on Toast has to survive this reload.
  await component(0.5, 4)
  await press(/^Boiled egg, \D*5\b/, 'checkbox')
  // Toast was ticked first, yet only the egg gets linked: the picker hands over in the order of
  // its list, and the form takes the first.
  await press('Add Selected')
  // Typed after linking, to show that a later change keeps the cost and that the surrounding
  // spaces are dropped.
  await fill('Name', ' Larger ')
  await cost('5.00')
  await press('Done')

  expect(onClose).toHaveBeenCalledTimes(1)
  const created = onCreated.mock.calls[0][0]
  const expected = {
    item_id: 'tea',
    name: 'Larger',
    price: 1500,
    barcode: '123',
    expiry_date: '2027-01-05',
    stock_quantity: 2,
    cost_price: 5,
    cost_mode: 'auto_recipe',
    user_id: shop.userId,
    is_default: false,
    recipes: [{ recipe_id: egg, quantity_used: 1 }],
  }
  expect(toVariationInput(created)).toMatchObject(expected)

  screen.unmount()
  // Opening the created draft and pressing Done without a change has to give the same values
  // again.
  expect(toVariationInput(await (await edit(created)).done())).toMatchObject(expected)
})

test('stored links keep their quantities, and are not written when something else is changed', async () => {
  const editor = await edit(await aPizza(await signInToShop()))
  await cost('50.00')
  // Switching automation off turns the field into a manual one that starts from the calculated
  // figure; switching it on again must bring the links back as they were.
  await press('Recipe automation', 'switch')
  expect(screen.getByLabelText('Cost').props.value).toBe('50.00')
  await press('Recipe automation', 'switch')
  await fill('Name', 'Family')

  const input = toVariationInput(await editor.done())
  expect(input).toMatchObject({ name: 'Family', cost_price: 50, cost_mode: 'auto_recipe' })
  // Neither links nor stock were touched, so both keys are absent. Writing them anyway could
  // overwrite what another device has stored meanwhile.
  expect(input).not.toHaveProperty('recipes')
  expect(input).not.toHaveProperty('stock_quantity')
})

test('removing one link leaves the other as it was', async () => {
  const editor = await edit(await aPizza(await signInToShop()))
  await press('Remove Sauce')
  // The dough alone costs 0.2 × 100 = 20. `toMatchObject` compares the length of arrays, so this
  // also proves that just one link is left.
  expect(toVariationInput(await editor.done())).toMatchObject({
    cost_price: 20,
    recipes: [{ quantity_used: 0.2 }],
  })
})

test('links that could not be read are left alone', async () => {
  const shop = await signInToShop()
  const pizza = await aPizza(shop)
  // Keeps the expected error out of the output and lets the test wait for it.
  const logged = jest.spyOn(console, 'error').mockImplementation()
  await failNext(shop.userId, 'GET', 'pos_variation_recipes')
  // The draft comes without links and reading them fails, so the form cannot know them. An empty
  // list must not be mistaken for the wish to remove them.
  const editor = await edit({ ...pizza, recipes: [] })
  // Without this wait the form could be finished before the failure has happened.
  await waitFor(() =>
    expect(logged).toHaveBeenCalledWith('Error fetching variation recipes:', expect.anything()),
  )
  await fill('Price', '950')

  const input = toVariationInput(await editor.done())
  expect(input).toMatchObject({ price: 950, cost_price: 50, cost_mode: 'auto_recipe' })
  expect(input).not.toHaveProperty('recipes')
})

test('adjustments of one opening add up, and a unit made elsewhere is still shown', async () => {
  const shop = await signInToShop()
  const unit_id = await shop.add('pos_units', {
    name: 'Tray',
    abbreviation: 'tr',
    category: 'custom',
  })
  const editor = await edit({ ...(await aPizza(shop)), unit_id })
  // The second round finds its row only if the first one has already raised the figure from 10 to
  // 15.
  for (const shown of ['10 tr', '15 tr']) {
    await press(`Stock on hand, ${shown}`)
    await press('Stock received')
    await fill('Received', '5')
    await press('Save')
  }
  // The two changes stay separate entries instead of one of 10, while the quantity holds their
  // sum.
  expect(await editor.done()).toMatchObject({
    unit_id,
    stock_quantity: 20,
    stockChange: [{ by: 5 }, { by: 5 }],
  })
})

test('deleting a stored variation needs the right to delete', async () => {
  const pizza = await aPizza(await signInToShop())
  // May read and update but not delete, so the form itself still opens.
  await workAs({ inventory: { read: true, update: true } })
  const editor = await edit(pizza)
  await press('Delete variation')
  expect(await answerAlert('OK')).toMatchObject({ title: 'Access Restricted' })
  expect(editor.onVariationDeleted).not.toHaveBeenCalled()
})

test('the route finds its variation by ids, announces a deletion and leaves once', async () => {
  const shop = await signInToShop()
  const { id, item_id } = await aPizza(shop)
  const heard = jest.fn()
  const stop = appEvents.on('VARIATION_DELETED_EVENT', heard)
  const { router } = await renderScreen(<EditVariation />, { params: { itemId: item_id, variationId: id } })
  await press('Delete variation')
  expect(await answerAlert('Delete')).toMatchObject({ title: 'Delete Variation' })
  // Stops listening before the checks, so a failing one leaves no listener behind for the next
  // test.
  stop()
  // The list of calls is compared whole: one event, with the id as its only argument.
  expect(heard.mock.calls).toEqual([[id]])
  expect(router.back).toHaveBeenCalledTimes(1)
})

test('opened by their addresses, the forms of a variation store', async () => {
  const shop = await signInToShop()
  const pizza = await aPizza(shop)
  const params = { itemId: pizza.item_id, variationId: pizza.id }
  // Lists the active variations only, so a deleted one drops out. Sorting makes the comparison
  // independent of the order of the rows.
  const sold = async () =>
    (await shop.read('pos_variations', { is_active: true }))
      .map(({ name, price }) => `${name} ${price}`)
      .sort()

  await renderScreen(<EditVariation />, { params })
  await fill('Price', '950')
  await press('Done')
  // No item form is open to take the result, so it has to reach the stored rows. The write goes on
  // after Done, hence the wait.
  await waitFor(async () => expect(await sold()).toEqual(['Large 950']))
  screen.unmount()
  // The params still name the pizza's variation, yet the new one must appear beside it and not
  // replace it.
  await renderScreen(<AddVariation />, { params })
  await fill('Name', 'Small')
  await fill('Price', '600')
  await press('Done')
  await waitFor(async () => expect(await sold()).toEqual(['Large 950', 'Small 600']))
  screen.unmount()
  await renderScreen(<EditVariation />, { params })
  await press('Delete variation')
  await answerAlert('Delete')
  await waitFor(async () => expect(await sold()).toEqual(['Small 600']))
})

test('the short form refuses a missing name and a price of 0, then announces the variation', async () => {
  await signInToShop()
  const heard = jest.fn()
  const stop = appEvents.on('VARIATION_CREATED_EVENT', heard)
  await renderScreen(<CreateVariation />)
  // Both fields are empty here, and the name is the first to be asked for.
  await press('Add Variation')
  expect(await answerAlert('OK')).toMatchObject({ message: 'Please enter a variation name' })
  await fill('Variation name', ' Small ')
  // The text is not empty, so this shows that the number is checked too.
  await fill('Price (TZS)', '0.00')
  await press('Add Variation')
  expect(await answerAlert('OK')).toMatchObject({ message: 'Please enter a valid price' })
  await fill('Price (TZS)', '12.5')
  // A negative stock is not refused but becomes 0.
  await fill('Stock quantity', '-3')
  await press('Add Variation')
  stop()
  // The refused attempts must not have announced anything, so exactly one event is expected.
  expect(heard.mock.calls).toMatchObject([[{ name: 'Small', price: 12.5, stock_quantity: 0 }]])
})

test("the badge shows the mode that it is given, else the variation's", async () => {
  // The first badge gets two modes that contradict each other, and `mode` wins. The second has
  // neither and counts as manual. `compact` shortens the text.
  await renderScreen(
    <>
      <CostSourceBadge compact mode="auto_recipe" variation={{ cost_mode: 'manual_override' }} />
      <CostSourceBadge variation={{ cost_price: 10 }} />
    </>,
  )
  expect(screen.getAllByText(/Recipe|Manual/).map(({ props }) => props.children)).toEqual([
    'Recipe',
    'Manual cost',
  ])
})

// The rows sit on the limits: 10 × 10 = 100 still counts as danger, 25 × 4 = 100 still as warning,
// and 26 × 4 = 104 is the first success. With no quantity, an empty stock is danger because 0 is
// not above 0.
test.each([
  { current_stock: 10, quantity: 100, tone: 'danger' },
  { current_stock: 25, quantity: 100, tone: 'warning' },
  { current_stock: 26, quantity: 100, tone: 'success' },
  { current_stock: 0, quantity: 0, tone: 'danger' },
])("a recipe's stock of $current_stock in $quantity is $tone", ({ tone, ...recipe }) => {
  expect(stockToneOf(recipe)).toBe(tone)
})
