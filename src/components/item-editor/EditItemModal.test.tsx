/*
 * Drives the item editor as a user would, as a layer and as a route, and then reads the tables to
 * see what was stored. A typical test opens a shop with one item, edits it through the screen, and
 * may change the same rows behind the form's back to play another register. The recurring rule is
 * that a save carries what was changed here, so that sales, prices and links from elsewhere
 * survive. The layer's end is seen by `onClose`, the route's by an alert or `router.back`.
 */
import { randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'

import { act, screen, waitFor } from '@testing-library/react-native'

import { alerts, answerAlert } from '@test/notices'
import { failNext, goOffline } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'
import { fillOnTop, pressOnTop } from '@test/top-sheet'
import { LibraryTab } from '@/components/sale/library/LibraryTab'
import { findLocalItem, getItems } from '@/services/domain/pos-service/items'
import { offerFile } from '@/services/platform/device/files.node'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { syncPendingCatalogMutations } from '@/services/sync/catalog-sync-service'

import { EditItem, EditItemModal } from './EditItemModal'

/**
 * Shared by the tests of the layer and cleared before each one: a call left over would let
 * `closed` pass at once.
 */
const onClose = jest.fn()

/**
 * Takes back mocks and spies, then reports a network that reaches the internet. It runs after each
 * test, and also within a test at the point where the connection returns.
 */
function reconnect() {
  jest.restoreAllMocks()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
}
beforeEach(() => void onClose.mockClear())
afterEach(reconnect)

/** A shop that sells tea at 500, with 10 in stock. */
async function openShop(fields: object = {}) {
  const shop = await signInToShop()
  const here = { location_id: shop.locationId }
  const category_id = await shop.add('pos_categories', { name: 'Drinks', ...here })
  // Item and default variation start with the same price and stock, so a test can see whether a
  // save has reached both rows.
  const tea = { price: 500, stock_quantity: 10, ...here }
  const itemId = await shop.add('pos_items', { name: 'Tea', category_id, ...tea, ...fields })
  // Later fields win: `{ name: 'Large', price: 800 }` gives a variation at 800 that still has 10
  // in stock.
  const addVariation = (row: object) => shop.add('pos_variations', { item_id: itemId, ...tea, ...row })
  const regular = await addVariation({ name: 'Regular', is_default: true })
  // Writes to the table directly, past the form. `throwOnError` makes a refused write fail the
  // test instead of passing unnoticed.
  const change = (table: string, id: string, row: object) =>
    shop.client.from(table).update(row).eq('id', id).throwOnError()

  // The catalogue has to be loaded first, because the item handed to the layer comes from the
  // local list.
  async function layer() {
    await shop.loadCatalog()
    const [item] = await getItems()
    return <EditItemModal isVisible item={item} onClose={onClose} />
  }
  const openLayer = async () => renderScreen(await layer())
  async function openRoute() {
    await shop.loadCatalog()
    return renderScreen(<EditItem />, { params: { itemId } })
  }
  return { ...shop, here, itemId, regular, addVariation, change, layer, openLayer, openRoute }
}

/**
 * An earlier call satisfies it too, so a test that waits for a second closing clears `onClose` in
 * between.
 */
const closed = () => waitFor(() => expect(onClose).toHaveBeenCalled())
/**
 * Fits the layer alone: the route is not given this `onClose`.
 */
const save = () => press('Save').then(closed)

test('a price edited offline is charged at once, and reaches the backend later', async () => {
  const shop = await openShop()
  const till = <LibraryTab onCheckoutPress={jest.fn()} />
  const { cart, rerender } = await renderScreen(
    <>
      {till}
      {await shop.layer()}
    </>,
  )
  // From here on the save cannot reach the backend, and the till must take 650 from what the
  // device keeps.
  act(goOffline)
  await fill('Price', '650')
  await save()
  // Takes the form away but leaves the till mounted, so the new price has to reach a till that was
  // there before the edit.
  rerender(<>{till}</>)
  await press(/^Tea/)
  await waitFor(() => expect(cart.getState().total).toBe(650))

  act(reconnect)
  // Two are sold elsewhere while the edit still waits. The later sync must bring the price alone:
  // sending the form's stock of 10 would undo the sale.
  await shop.change('pos_variations', shop.regular, { stock_quantity: 8 })
  await syncPendingCatalogMutations()
  expect(await shop.read('pos_items')).toMatchObject([{ price: 650 }])
  expect(await shop.read('pos_variations')).toMatchObject([{ price: 650, stock_quantity: 8 }])
})

test("the route's new price reaches the variation, and undoes no sale made meanwhile", async () => {
  const shop = await openShop()
  const { router } = await shop.openRoute()
  await fill('Price', '650')
  // The form was opened at 10 in stock. Both rows go to 8 before the save, and both must still say
  // 8 afterwards.
  await shop.change('pos_variations', shop.regular, { stock_quantity: 8 })
  await shop.change('pos_items', shop.itemId, { stock_quantity: 8 })
  await press('Save')
  expect(await answerAlert()).toEqual({ title: 'Success', message: 'Item updated successfully.' })
  expect(await shop.read('pos_items')).toMatchObject([{ price: 650, stock_quantity: 8 }])
  expect(await shop.read('pos_variations')).toMatchObject([{ price: 650, stock_quantity: 8 }])
  await waitFor(() => expect(router.back).toHaveBeenCalledTimes(1))
})

// The form shows 10 + 5 = 15, but what counts at the save is the 5 received. With 2 sold elsewhere
// the backend has 8, and 8 + 5 = 13; storing 15 would lose the sale.
test('5 received while another register sells 2 ends right', async () => {
  const shop = await openShop()
  await shop.openLayer()
  await press(/^Stock quantity/)
  await press('Stock received')
  await fill('Received', '5')
  await pressOnTop('Save')
  await screen.findByText('15 units')
  await shop.change('pos_variations', shop.regular, { stock_quantity: 8 })
  await save()
  await waitFor(async () => expect(await shop.read('pos_variations')).toMatchObject([{ stock_quantity: 13 }]))
})

test('while the shelf is counted, the form shows what is sold meanwhile', async () => {
  const shop = await openShop()
  const large = await shop.addVariation({ name: 'Large' })
  await shop.openLayer()
  await press(/^Large/)
  await press(/^Stock on hand/)
  await press('Inventory re-count')
  // `stock_quantity` is what is left after the sale, not the number sold. Loading the catalogue
  // again brings it to the open form.
  const sell = async (id: string, stock_quantity: number) => {
    await shop.change('pos_variations', id, { stock_quantity })
    await act(async () => void (await shop.loadCatalog()))
  }
  await sell(large, 8)
  await screen.findByLabelText('Current stock, 8')

  await fillOnTop('New quantity', '7')
  await pressOnTop('Save')
  await screen.findByText('7 units')
  // One more is sold after 7 were counted: the backend goes from 8 to 7, a change of -1, so the
  // form must show 7 - 1 = 6.
  await sell(large, 7)
  await screen.findByText('6 units')
  await pressOnTop('Done')
  await screen.findByText('6 units')

  await press(/^Regular, /)
  // Regular's own editor is open now, with no count begun, and must follow the stock from 10 to 9.
  await sell(shop.regular, 9)
  await screen.findByLabelText('Stock on hand, 9 units')
  // A name that is changed and then put back counts as no change.
  await fillOnTop('Name', 'Regularly')
  await fillOnTop('Name', 'Regular')
  // Nobody has entered anything, so nothing is asked.
  await pressOnTop('Close')
  await waitFor(() => expect(screen.queryByText('Edit variation')).toBeNull())
  screen.getByText('9 units')
  screen.getByText('6 units')
})

test('a count holds for the moment in which it was typed: what is sold before the save comes off it', async () => {
  const shop = await openShop()
  await shop.openLayer()
  // The form was opened at 10, but 9 are there when 7 are counted, and one is sold after that. The
  // right end is 7 - 1 = 6. Taking the count as a difference from the opening stock, 7 - 10 = -3,
  // would end at 9 - 3 - 1 = 5.
  await shop.change('pos_variations', shop.regular, { stock_quantity: 9 })
  await press(/^Stock quantity/)
  await press('Inventory re-count')
  await fill('New quantity', '7')
  await pressOnTop('Save')
  await screen.findByText('7 units')
  const sale = { p_variation_id: shop.regular, p_movement_type: 'sale_deduction', p_quantity_delta: -1 }
  await shop.client
    .rpc('record_inventory_movement', { ...sale, p_client_movement_id: randomUUID() })
    .throwOnError()
  await save()
  await waitFor(async () => expect(await shop.read('pos_variations')).toMatchObject([{ stock_quantity: 6 }]))
})

test.each([{ isRoute: false }, { isRoute: true }])(
  'a price changed elsewhere while the form was open stays, unless it was changed here too; route: $isRoute',
  async ({ isRoute }) => {
    const shop = await openShop()
    // Item and default variation both carry the price, so a change made elsewhere has to touch
    // both rows.
    async function changePriceMeanwhile(price: number) {
      await shop.change('pos_items', shop.itemId, { price })
      await shop.change('pos_variations', shop.regular, { price })
    }
    const open = isRoute ? shop.openRoute : shop.openLayer
    // The route tells its success by an alert, the layer by closing. Either way the save has ended
    // before the tables are read.
    const saved = async () => void (await (isRoute ? answerAlert() : closed()))
    await open()
    // Only the name is edited here, so the 600 set elsewhere must stay, although the form was
    // opened at 500.
    await fill('Item name', 'Chai')
    await changePriceMeanwhile(600)
    await press('Save').then(saved)
    const prices = async () => [...(await shop.read('pos_items'))!, ...(await shop.read('pos_variations'))!]
    expect(await prices()).toMatchObject([{ name: 'Chai', price: 600 }, { price: 600 }])

    screen.unmount()
    onClose.mockClear()
    await open()
    // Now both sides change the price. The form's 650 wins over the 700, and a message tells what
    // was overwritten.
    await fill('Price', '650')
    await changePriceMeanwhile(700)
    await press('Save')
    await screen.findByText('Regular: Price was changed to 700 by somebody else meanwhile. It is now 650.')
    await saved()
    expect(await prices()).toMatchObject([{ price: 650 }, { price: 650 }])
  },
)

test('a barcode that belongs to another item is stored only after a warning that names that item', async () => {
  const shop = await openShop()
  const water = await shop.add('pos_items', { name: 'Water', ...shop.here })
  await shop.add('pos_variations', { item_id: water, barcode: '4006381333931', ...shop.here })
  await shop.openLayer()
  // The hyphens must not hide the match with Water's `4006381333931`. What is stored in the end is
  // the text as typed.
  await fill('Barcode (optional)', '400-6381-33393-1')
  await press('Save')
  expect(await answerAlert('Cancel')).toMatchObject({ message: expect.stringContaining('barcode of Water') })
  // Cancelling stores nothing and leaves the form open, so the next press can still save.
  expect(await shop.read('pos_variations', { id: shop.regular })).toMatchObject([{ barcode: null }])
  await press('Save')
  await answerAlert('Save anyway')
  await closed()
  expect(await shop.read('pos_variations', { id: shop.regular })).toMatchObject([
    { barcode: '400-6381-33393-1' },
  ])

  // Nobody is asked again about a barcode that is stored already.
  screen.unmount()
  onClose.mockClear()
  await shop.openLayer()
  await fill('Price', '650')
  await save()
  expect(alerts()).toEqual([])
})

test('when the default variation is removed the next takes its place, at its own price', async () => {
  const shop = await openShop()
  const large = await shop.addVariation({ name: 'Large', price: 800 })
  await shop.openLayer()
  await press(/^Regular/)
  await press('Delete variation')
  await answerAlert('Delete')
  // The form's price field already shows the price of Large before anything is saved.
  await screen.findByDisplayValue('800')
  await save()
  expect(await shop.read('pos_items')).toMatchObject([{ price: 800 }])
  expect(await shop.read('pos_variations', { is_default: true })).toMatchObject([{ id: large, price: 800 }])
  // The removed variation keeps its row and is only marked inactive.
  expect(await shop.read('pos_variations', { is_active: false })).toMatchObject([{ id: shop.regular }])
})

test('a new variation whose answer is lost is stored once', async () => {
  const shop = await openShop()
  await shop.openLayer()
  await press('Add variation')
  await fill('Name', 'Large')
  await fillOnTop('Price', '800')
  await press('Done')
  // Kept because the spy below replaces the global function and still has to send the real
  // request.
  const send = globalThis.fetch
  // Lets the request reach the backend and then throws, so the change is made but the device does
  // not learn of it. The spy withdraws before it throws, so later attempts get their answers.
  const losing = jest.spyOn(globalThis, 'fetch').mockImplementation(async (url, request) => {
    const answer = await send(url, request)
    if (!String(url).includes('change_record')) return answer
    losing.mockRestore()
    throw new TypeError('Network request failed')
  })
  await save()
  expect(await syncPendingCatalogMutations()).toMatchObject({ completed: 2, failed: 0 })
  // `toMatchObject` also compares the length of an array, so a second Large would fail here.
  expect(await shop.read('pos_variations', { name: 'Large' })).toMatchObject([{ price: 800, ...shop.here }])
})

test('a variation added offline is stored later, without a word about recipes', async () => {
  const shop = await openShop()
  await shop.openLayer()
  // Offline before the variation is begun, so adding, filling in and saving it happen without the
  // backend.
  act(goOffline)
  await press('Add variation')
  await fill('Name', 'Large')
  await fillOnTop('Price', '800')
  await press('Done')
  await save()
  expect(alerts()).toEqual([])

  act(reconnect)
  await syncPendingCatalogMutations()
  expect(await shop.read('pos_variations', { name: 'Large' })).toMatchObject([{ price: 800, ...shop.here }])
})

test('a failed upload leaves the stored picture', async () => {
  const shop = await openShop({ image_url: 'https://pictures.test/tea.png' })
  await shop.openLayer()
  await press('Edit POS tile')
  // The file is offered to the picker and deleted at once: it can be chosen, but there is nothing
  // left to upload.
  rmSync(offerFile('new.png', 'picture').uri)
  await press('Choose from library')
  await pressOnTop('Save')
  await save()
  expect(await answerAlert()).toMatchObject({ title: 'Upload Failed' })
  expect(await shop.read('pos_items')).toMatchObject([{ image_url: 'https://pictures.test/tea.png' }])
})

test('a removed picture and department are stored as none, and chosen modifiers are linked', async () => {
  const shop = await openShop({ image_url: 'https://pictures.test/tea.png' })
  const department_id = await shop.add('pos_departments', { name: 'Tea bar', ...shop.here })
  const group_id = await shop.add('pos_modifier_groups', { name: 'Milk', ...shop.here })
  await shop.change('pos_items', shop.itemId, { department_id })
  await shop.openLayer()
  await press('Edit POS tile')
  await press('Remove image')
  await pressOnTop('Save')
  await press('Department, Tea bar')
  await press('None', 'radio')
  await screen.findByText('Add modifier group')
  await press('Add modifier group')
  await press(/^Milk/, 'checkbox')
  await press('Done')
  await save()
  // Both removals must arrive as `null`. Fields merely left out of the update would keep the old
  // picture and department.
  expect(await shop.read('pos_items')).toMatchObject([{ image_url: null, department_id: null }])
  expect(await shop.read('pos_item_modifier_groups')).toMatchObject([{ group_id }])
})

test.each([
  { why: 'were read', isRead: true },
  { why: 'could not be read', isRead: false },
])('recipe links that $why stay as they are', async ({ isRead }) => {
  const shop = await openShop()
  for (const name of ['Leaves', 'Milk']) {
    // Two links at 100 × 0.2 = 20 each make the 40.00 that the form shows once they are read.
    const recipe_id = await shop.add('pos_recipes', { name, cost: 100, quantity: 1 })
    await shop.add('pos_variation_recipes', { variation_id: shop.regular, recipe_id, quantity_used: 0.2 })
  }
  await shop.loadCatalog()
  const item = (await findLocalItem(shop.itemId))!
  // Set after the catalogue was loaded and before the form is drawn, so that the request that
  // hangs is the one for the links.
  if (!isRead) await failNext(shop.userId, 'GET', 'pos_variation_recipes?*variation_id=eq', 'hang')
  await renderScreen(<EditItemModal isVisible item={item} onClose={onClose} />)
  if (isRead) await screen.findByDisplayValue('40.00')
  // The edit has nothing to do with recipes. If links that could not be read were taken for an
  // empty list, this save would remove both.
  await fill('Price', '650')
  await save()
  expect(await shop.read('pos_variation_recipes')).toMatchObject([
    { quantity_used: 0.2 },
    { quantity_used: 0.2 },
  ])
})

test.each([
  { why: 'of an ingredient is what was paid for it', component: null, cost: '20.00' },
  { why: 'of a recipe is that of its components', component: 1.5, cost: '3.00' },
])('the cost $why, when it is linked and when the item is opened again', async ({ component, cost }) => {
  const shop = await openShop()
  const recipe_id = await shop.add('pos_recipes', { name: 'Leaves', cost: 20, quantity: 1 })
  // With a component the recipe costs 1.5 × 2 = 3.00, and its own cost of 20 does not count.
  // Without one, the 20 stands.
  if (component) {
    const storage_item_id = await shop.add('pos_storage_items', { cost_per_unit: component })
    await shop.add('pos_recipe_components', { recipe_id, storage_item_id, quantity_required: 2 })
  }
  await shop.openLayer()
  await press('Recipe automation', 'switch')
  await press('Add Existing Recipe')
  await press(/^Leaves/, 'checkbox')
  await press('Add Selected')
  await screen.findByDisplayValue(cost)
  await save()
  await waitFor(async () =>
    expect(await shop.read('pos_variations')).toMatchObject([{ cost_price: Number(cost) }]),
  )

  screen.unmount()
  await shop.openLayer()
  await screen.findByDisplayValue(cost)
})

test("an older item's own recipe gives the cost", async () => {
  const shop = await openShop()
  const recipe_id = await shop.add('pos_recipes', { name: 'Leaves', cost: 120, quantity: 1 })
  // The recipe hangs on the item itself here, and no variation is linked to one.
  await shop.change('pos_items', shop.itemId, { recipe_id })
  await shop.openLayer()
  await screen.findByDisplayValue('120.00')
  // Closing asks nothing: a cost that the form worked out is not an entry of the user.
  await press('Close')
  await closed()
})

test('leaving asks only while something differs', async () => {
  const shop = await openShop()
  await shop.openLayer()
  await fill('Cost', '20')
  await press('Close')
  expect(await answerAlert('Resume')).toMatchObject({ title: 'Unsaved changes' })
  // Puts the field back to what it was at the opening, so nothing differs and the layer closes
  // without a question.
  await fill('Cost', '')
  await press('Close')
  await closed()
})

test('the layer deletes at the second press', async () => {
  const shop = await openShop()
  await shop.openLayer()
  // The first press only asks for confirmation on the button, so the row is still there.
  await press('Delete Item')
  expect(await shop.read('pos_items')).toHaveLength(1)
  await press('Confirm delete')
  await closed()
  expect(await shop.read('pos_items')).toEqual([])
})

test('the route only deactivates an item that was sold', async () => {
  const shop = await openShop()
  const payment = { reference: shop.itemId, amount: 500, api_source: 'TERMINAL' }
  const { data } = await shop.client.from('payments').insert(payment).select().single().throwOnError()
  // This sale makes the difference: the item's row must stay, marked inactive, whereas the unsold
  // item in the layer's test is gone.
  await shop.client.from('payment_items').insert({ payment_id: data.id, item_id: shop.itemId }).throwOnError()
  await shop.openRoute()
  await press('Delete Item')
  // The route confirms by an alert, not by a second press as the layer does.
  await answerAlert('Delete')
  expect(await answerAlert()).toMatchObject({ message: 'Item deleted successfully.' })
  expect(await shop.read('pos_items')).toMatchObject([{ is_active: false }])
})

test('deleting needs the right to delete', async () => {
  const shop = await openShop()
  // Reading and updating are allowed, so the form opens, but the first press on delete is already
  // refused.
  await workAs({ inventory: { read: true, update: true } })
  await shop.openLayer()
  await press('Delete Item')
  expect(await answerAlert()).toMatchObject({ title: 'Access Restricted' })
})

test('the route leaves when there is no such item', async () => {
  const shop = await openShop()
  // A variation's id exists in the shop but belongs to no item.
  const { router } = await renderScreen(<EditItem />, { params: { itemId: shop.regular } })
  expect(await answerAlert()).toEqual({ title: 'Error', message: 'Item not found' })
  expect(router.back).toHaveBeenCalledTimes(1)
})
