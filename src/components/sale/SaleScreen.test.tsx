import { randomUUID } from 'node:crypto'

import { act, fireEvent, screen, waitFor, within } from '@testing-library/react-native'

import { aCategory, anItem, aVariation } from '@test/catalog'
import { aGroup, anOption } from '@test/modifiers'
import { alerts, answerAlert, toasts } from '@test/notices'
import { renderScreen, resize } from '@test/render-screen'
import { scanInto } from '@test/scan-into'
import { aMember, aRole } from '@test/team'

import { announceScan } from '@/components/item-editor/barcode-scans'
import { cacheRows } from '@/services/domain/shared/catalog-copies'
import { updateCurrentUserId } from '@/services/platform/database/engine'
import { asyncStore } from '@/services/platform/device/async-store'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { playedSounds } from '@/services/platform/device/sound.node'
import { appEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { Category } from '@/types/catalog'
import type { Location } from '@/types/location'
import type { TeamMember } from '@/types/team'

import { POSScreen } from './SaleScreen'

const [user_id, location_id] = [randomUUID(), randomUUID()]
const breads = aCategory({ name: 'Breads', user_id, location_id })
const drinks = aCategory({ name: 'Drinks', user_id, location_id })
const sodas = aCategory({ name: 'Sodas', user_id, location_id, parent_id: drinks.id })

const sold = { user_id, location_id, category_id: breads.id }
const chapati = anItem({
  ...sold,
  name: 'Chapati',
  barcode: 'CHAPATI',
  variations: [aVariation({ price: 10, stock_quantity: 3, barcode: '20000003' })],
})
const maandazi = anItem({
  ...sold,
  name: 'Maandazi',
  barcode: 'MAANDAZI',
  variations: [aVariation({ stock_quantity: 0 })],
})
const burger = anItem({
  ...sold,
  name: 'Burger',
  barcode: 'BURGER',
  variations: [aVariation({ barcode: '20000003' })],
})
const cola = anItem({
  ...sold,
  name: 'Cola',
  category_id: sodas.id,
  barcode: 'COLA',
  variations: [
    aVariation({ name: 'Can', barcode: '20000001' }),
    aVariation({ name: 'Bottle', barcode: '20000002' }),
  ],
})
const retired = anItem({ ...sold, name: 'Retired', barcode: 'RETIRED', variations: [] })

async function openRegister(width: number) {
  const { cart } = await renderScreen(<POSScreen />, { size: { width, height: 800 } })
  await screen.findByPlaceholderText('Search items...')
  return () => cart.getState().items.map(({ name, quantity }) => `${quantity} ${name}`)
}
const TABLET = 1180
const PHONE = 390

const press = (name: RegExp | string) => fireEvent.press(screen.getByRole('button', { name }))
const openTab = (name: string) => fireEvent.press(screen.getByRole('tab', { name }))
const searchField = () => screen.getByPlaceholderText('Search items...')
function enter(text: string) {
  fireEvent.changeText(searchField(), text)
  fireEvent(searchField(), 'submitEditing', { nativeEvent: { text } })
}

let typed = ''
const fields = new Set<unknown>()

beforeAll(() => {
  reportNetworkState({ isConnected: false, isInternetReachable: false })
  updateCurrentUserId(user_id)
  useLocationStore.setState({ currentLocation: { id: location_id, name: 'Harbour' } as Location })
  usePOSDataStore.setState({ isInitialDataLoaded: true })
})
beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  const list = { includeInactive: false, locationId: location_id }
  const tree = [breads, { ...drinks, subcategories: [sodas] }]
  queryClient.setQueryData(queryKeys.categories.list(list), tree)
  queryClient.setQueryData(queryKeys.items.list(list), [burger, chapati, cola, maandazi, retired])
  queryClient.setQueryData(queryKeys.modifiers.list({ itemIdsWithModifiers: true }), [burger.id])
  queryClient.setQueryData(queryKeys.modifiers.forItem(burger.id), [])
})
beforeEach(() => void (playedSounds.length = 0))
afterEach(() => queryClient.clear())

test('a shop without categories shows its items, and says when it has none', async () => {
  const list = { includeInactive: false, locationId: location_id }
  queryClient.setQueryData(queryKeys.categories.list(list), [])
  await openRegister(TABLET)
  expect(await screen.findByText('Chapati')).toBeVisible()
  act(() => void queryClient.setQueryData(queryKeys.items.list(list), []))
  expect(await screen.findByText('There are no items to sell yet.')).toBeVisible()
})

test('the first item is offered to whoever may create it, and only while there is none', async () => {
  const isOffered = () => screen.queryByRole('button', { name: 'Add Your First Item' }) !== null
  await openRegister(PHONE)
  setCategories([breads, aCategory({ name: 'Hot', user_id, location_id })])
  fireEvent.press(await screen.findByRole('tab', { name: 'Hot' }))
  expect(await screen.findByText('Category Empty')).toBeVisible()
  expect(isOffered()).toBe(false)
  fireEvent.changeText(searchField(), 'soup')
  expect(await screen.findByText('No Items Found')).toBeVisible()
  expect(isOffered()).toBe(false)

  press('Clear search text')
  const list = { includeInactive: false, locationId: location_id }
  act(() => void queryClient.setQueryData(queryKeys.items.list(list), []))
  fireEvent.press(await screen.findByRole('button', { name: 'Add Your First Item' }))
  const findForm = () => screen.queryByText('Create item')
  expect(findForm()).toBeVisible()

  act(() => void useTeamStore.setState({ currentTeamMember: aMember({ job_role: aRole() }) }))
  expect(isOffered()).toBe(false)
  expect(findForm()).toBeNull()
  act(() => void useTeamStore.setState({ currentTeamMember: null }))
})

test('taps build the sale', async () => {
  const sale = await openRegister(TABLET)
  press(/^Chapati, /)
  press(/^Chapati, /)
  expect(sale()).toEqual(['2 Chapati'])

  press('Maandazi, sold out')
  expect(await answerAlert()).toEqual({ title: 'Out of stock', message: 'Maandazi is out of stock.' })

  press(/^Burger, /)
  expect(screen.getByText('QUANTITY')).toBeVisible()
  press('Add')
  expect(screen.queryByText('QUANTITY')).toBeNull()
  expect(sale()).toEqual(['2 Chapati', '1 Burger'])
})

test('the library follows the categories, and a search looks through all of them', async () => {
  await openRegister(TABLET)
  expect(screen.queryByText('Cola')).toBeNull()
  openTab('Drinks')
  expect(await screen.findByText('Cola')).toBeVisible()
  expect(screen.queryByText('Chapati')).toBeNull()

  fireEvent.changeText(searchField(), 'chap')
  expect(await screen.findByText('Chapati')).toBeVisible()
  expect(screen.queryByRole('tab', { name: 'Breads' })).toBeNull()
  fireEvent.changeText(searchField(), 'soup')
  expect(await screen.findByText('No items matched "soup".')).toBeVisible()

  press('Clear search text')
  expect(await screen.findByText('Cola')).toBeVisible()
  expect(screen.getByRole('tab', { name: 'Drinks' })).toBeSelected()
})

const setCategories = (tree: Category[]) =>
  act(
    () =>
      void queryClient.setQueryData(
        queryKeys.categories.list({ includeInactive: false, locationId: location_id }),
        tree,
      ),
  )

test.each([
  { what: 'deleted', left: [breads] },
  {
    what: 'moved below another',
    left: [{ ...breads, subcategories: [{ ...drinks, parent_id: breads.id }, sodas] }],
  },
])('an open category that is $what elsewhere stays until the cashier leaves it', async ({ left }) => {
  await openRegister(TABLET)
  openTab('Drinks')
  openTab('Sodas')
  await screen.findByText('Cola')
  setCategories(left)
  expect(await screen.findByText(/"Sodas" has been moved or deleted/)).toBeVisible()
  expect(screen.getByRole('tab', { name: 'Sodas' })).toBeSelected()
  expect(screen.getByText('Cola')).toBeVisible()
  expect(screen.queryByText('Chapati')).toBeNull()

  openTab('Breads')
  expect(await screen.findByText('Chapati')).toBeVisible()
  expect(screen.queryByText(/has been moved or deleted/)).toBeNull()
  expect(screen.queryByRole('tab', { name: 'Sodas' })).toBeNull()
})

test('the next sale begins with a category that is there', async () => {
  await openRegister(TABLET)
  openTab('Drinks')
  setCategories([breads])
  await screen.findByText(/"Drinks" has been moved or deleted/)
  act(() => appEvents.emit('PAYMENT_HANDED_OVER'))
  expect(await screen.findByText('Chapati')).toBeVisible()
  expect(screen.queryByRole('tab', { name: 'Drinks' })).toBeNull()
})

test('what lies deeper than two levels is sold at the second', async () => {
  await openRegister(TABLET)
  setCategories([
    breads,
    { ...drinks, parent_id: breads.id },
    sodas,
    { ...aCategory({ name: 'Hot' }), parent_id: sodas.id },
  ])
  openTab('Drinks')
  expect(await screen.findByText('Cola')).toBeVisible()
})

test.each([
  { code: '20000001', says: 'Cola added to cart', sale: ['1 Cola'] },
  { code: ' CHAPATI ', says: 'Chapati added to cart', sale: ['1 Chapati'] },
  { code: 'chap20000001', says: 'Cola added to cart', sale: ['1 Cola'] },
  { code: 'RETIRED', says: 'Item has no available variations', sale: [] },
  { code: '99999999', says: 'No item found matching this barcode', sale: [] },
])('without a network, the code "$code": $says', async ({ code, says, sale }) => {
  const lines = await openRegister(TABLET)
  enter(code)
  expect(await screen.findByText(says)).toBeVisible()
  expect(lines()).toEqual(sale)
  expect(searchField().props.value).toBe('')
})

test('a code of an item with several variations asks which one', async () => {
  const lines = await openRegister(TABLET)
  enter('COLA')
  fireEvent.press(await screen.findByRole('radio', { name: /^Bottle/ }))
  press('Add')
  expect(screen.getByText('Cola added to cart')).toBeVisible()
  expect(lines()).toEqual(['1 Cola'])
})

test('a code that was given to two items offers both', async () => {
  const lines = await openRegister(TABLET)
  enter('20000003')
  fireEvent.press(await screen.findByRole('radio', { name: /^Chapati/ }))
  expect(await screen.findByText('Chapati added to cart')).toBeVisible()
  expect(lines()).toEqual(['1 Chapati'])
})

/** As Android's unseen field tells it, wherever it is drawn now. */
function scan(code: string) {
  const field = screen.getByTestId('hardware-scans')
  typed = `${fields.has(field) ? typed : ''}${code}`
  fields.add(field)
  fireEvent(field, 'submitEditing', { nativeEvent: { text: typed } })
}

test('three scans without a pause are three lines, also when one of them is refused', async () => {
  const lines = await openRegister(TABLET)
  for (const code of ['20000001', 'MAANDAZI', 'SODA-LESS', '20000001']) scan(code)
  await waitFor(() => expect(lines()).toEqual(['2 Cola']))
  expect(alerts()).toEqual([])
  expect(toasts()).toEqual(['Maandazi is out of stock.', 'No item found matching this barcode'])
  expect(playedSounds).toEqual(['refusal', 'refusal'])
})

test('what is scanned behind an editor is in the cart when it closes', async () => {
  const lines = await openRegister(TABLET)
  press(/^Burger, /)
  scan('20000001')
  scan('20000001')
  expect(lines()).toEqual([])
  press('Add')
  await waitFor(() => expect(lines()).toEqual(['1 Burger', '2 Cola']))
})

test.each(['Quantity', 'Unit price', 'Note'])(
  'a scan into the field "%s" of a line is goods, and no entry',
  async (label) => {
    const lines = await openRegister(TABLET)
    press(/^Chapati, /)
    fireEvent.press(screen.getAllByRole('button', { name: /^Chapati/ }).at(-1)!)
    const before = screen.getByLabelText(label).props.value
    scanInto(label, '20000001')
    await waitFor(() => expect(screen.getByLabelText(label).props.value).toBe(before))
    press(/^Save /)
    await waitFor(() => expect(lines()).toEqual(['1 Chapati', '1 Cola']))
    expect(alerts()).toEqual([])
  },
)

test.each([true, false])(
  '"Save" in the moment of a scan keeps the typed quantity, and adds the goods (Enter has come: %s)',
  async (isEnded) => {
    const lines = await openRegister(TABLET)
    press(/^Chapati, /)
    fireEvent.press(screen.getAllByRole('button', { name: /^Chapati/ }).at(-1)!)
    press('Increase quantity')
    scanInto('Quantity', '20000001', isEnded)
    press(/^Save /)
    await waitFor(() => expect(lines()).toEqual(['2 Chapati', '1 Cola']))
    expect(alerts()).toEqual([])
  },
)

test('a scan into the quantity of goods that are being chosen adds the scanned goods, and is no quantity', async () => {
  const lines = await openRegister(TABLET)
  press(/^Burger, /)
  scanInto('Quantity', '20000001')
  await waitFor(() => expect(screen.getByLabelText('Quantity').props.value).toBe('1'))
  press('Add')
  await waitFor(() => expect(lines()).toEqual(['1 Burger', '1 Cola']))
})

test('the sale that is being paid does not grow, and whoever scans hears it', async () => {
  const lines = await openRegister(TABLET)
  press(/^Chapati, /)
  press(/^Charge /)
  scan('20000001')
  expect(playedSounds).toEqual(['refusal'])
  press('Close')
  scan('20000001')
  await waitFor(() => expect(lines()).toEqual(['1 Chapati', '1 Cola']))
})

test('a scan into the amount of a split payment does not change the amount', async () => {
  await openRegister(TABLET)
  press(/^Chapati, /)
  press(/^Charge /)
  press('Split amount')
  const { value } = screen.getByLabelText('Payment amount').props
  scanInto('Payment amount', '20000001')
  await waitFor(() => expect(screen.getByLabelText('Payment amount').props.value).toBe(value))
  expect(playedSounds).toEqual(['refusal'])
})

test.each(['20000001', '20000003'])(
  'what %s stands for is no part of the next sale when it is found too late',
  async (code) => {
    const { cart } = await renderScreen(<POSScreen />, { size: { width: TABLET, height: 800 } })
    press(/^Chapati, /)
    scan(code)
    act(() => cart.getState().clearCart())
    await waitFor(() =>
      expect(toasts()).toEqual([expect.stringMatching(/ was not added: its sale has ended.$/)]),
    )
    expect(cart.getState().items).toEqual([])
    expect(screen.queryByText('Which one was scanned?')).toBeNull()
  },
)

test('scanned goods open the sheet of a tap where a choice is required, one after another', async () => {
  const deposit = aGroup('Deposit', [anOption('Bottle', { price: 500 })], { is_required: true })
  const extras = aGroup('Extras', [anOption('Cheese')])
  const ids = [burger.id, chapati.id, cola.id]
  queryClient.setQueryData(queryKeys.modifiers.list({ itemIdsWithModifiers: true }), ids)
  queryClient.setQueryData(queryKeys.modifiers.forItem(cola.id), [extras, deposit])
  queryClient.setQueryData(queryKeys.modifiers.forItem(burger.id), [deposit])
  queryClient.setQueryData(queryKeys.modifiers.forItem(chapati.id), [extras])
  const lines = await openRegister(TABLET)
  scan('CHAPATI')
  await waitFor(() => expect(lines()).toEqual(['1 Chapati']))
  scan('20000002')
  scan('BURGER')
  expect(await screen.findByRole('button', { name: 'Add' })).toBeDisabled()
  expect(screen.getByRole('radio', { name: /^Bottle \$/ })).toBeChecked()
  for (const name of ['Cola', 'Burger']) {
    expect(await screen.findByRole('header', { name })).toBeVisible()
    fireEvent.press(screen.getByRole('checkbox', { name: /^Bottle/ }))
    press('Add')
  }
  expect(lines()).toEqual(['1 Chapati', '1 Cola', '1 Burger'])
})

test('goods are added by the camera alone, once it has left the sale', async () => {
  const lines = await openRegister(PHONE)
  expect(screen.getByRole('button', { name: 'Scan barcode' })).toBeVisible()
  act(() => announceScan('20000001', 'library-scan'))
  await waitFor(() => expect(lines()).toEqual(['1 Cola']))
  act(() => announceScan('20000002', 'items-tab-search'))
  expect(lines()).toEqual(['1 Cola'])
})

test('what is no code stays and narrows the library', async () => {
  await openRegister(TABLET)
  enter('cola')
  expect(searchField().props.value).toBe('cola')
  expect(await screen.findByText('Cola')).toBeVisible()
})

test('the next person at the register does not find the search of the last one', async () => {
  await openRegister(PHONE)
  const takeOver = (member: TeamMember | null) =>
    act(async () => void useTeamStore.setState({ currentTeamMember: member }))
  enter('cola')
  await takeOver({ id: randomUUID() } as TeamMember)
  expect(searchField()).toHaveDisplayValue('cola')
  await takeOver({ id: randomUUID() } as TeamMember)
  expect(searchField()).toHaveDisplayValue('')
  await takeOver(null)
})

test('a phone shows a list, and the way to the cart once there is something in it', async () => {
  await openRegister(PHONE)
  expect(screen.queryByRole('button', { name: /^Show items as/ })).toBeNull()
  expect(screen.queryByRole('button', { name: /items? •/ })).toBeNull()
  press(/^Chapati, /)
  expect(screen.getByRole('button', { name: '1 item • $10.00' })).toBeVisible()
  press(/^Chapati, /)
  press('2 items • $20.00')
  expect(screen.getByText('Current sale (1)')).toBeVisible()
})

test('a phone names the ticket in the cart: what is tapped next goes there', async () => {
  const { cart } = await renderScreen(<POSScreen />, { size: { width: PHONE, height: 800 } })
  press(/^Chapati, /)
  act(() => cart.setState({ currentTicketId: 'T', currentTicketName: 'Table 2' }))
  expect(within(screen.getByRole('button', { name: /1 item • / })).getByText('• Table 2')).toBeVisible()
  act(() => cart.getState().clearCart())
  press(/^Chapati, /)
  expect(screen.queryByText('• Table 2')).toBeNull()
})

test('a payment stays open when the window changes between a tablet and a phone', async () => {
  await openRegister(TABLET)
  press(/^Chapati, /)
  press(/^Charge /)
  for (const width of [PHONE, TABLET]) {
    resize({ width, height: 800 })
    expect(screen.getByText('Split amount')).toBeVisible()
  }
})

test('a tablet remembers how it shows the items', async () => {
  await asyncStore.setItem('@pos_view_mode', 'list')
  await openRegister(TABLET)
  press('Show items as a grid')
  expect(screen.getByRole('button', { name: 'Show items as a list' })).toBeVisible()
  expect(await asyncStore.getItem('@pos_view_mode')).toBe('grid')
})

test('an item made on another screen is for sale at once', async () => {
  await openRegister(TABLET)
  const { variations, ...bun } = anItem({ ...sold, name: 'Bun' })
  await cacheRows('pos_items', [bun])
  await cacheRows('pos_variations', variations!)
  act(() => appEvents.emit('ITEM_CREATED'))
  expect(await screen.findByText('Bun')).toBeVisible()
})
