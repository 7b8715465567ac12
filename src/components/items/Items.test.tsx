import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import { aBigSnapshot } from '@test/catalog'
import { holdAnswers } from '@test/late-answers'
import { alerts, answerAlert } from '@test/notices'
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { fill, PHONE, press, renderScreen, resize } from '@test/render-screen'
import { hire, type Shop, signInToShop, workAs } from '@test/shop'
import { whenCatalogReadEnded } from '@/services/app/catalog-snapshot-service'
import { clockInWithPin } from '@/services/domain/team-service/clock-in'
import { offerFile, sharedFiles } from '@/services/platform/device/files.node'
import { appEvents } from '@/services/platform/events'
import { pinPad } from '@/services/platform/device/alert-queue'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useAppStore } from '@/store/useAppStore'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { useLocationStore } from '@/store/useLocationStore'
import { useTeamStore } from '@/store/useTeamStore'

import { Items } from './Items'

let shop: Shop

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  shop = await signInToShop()
  useAppStore.getState().resetFilters()
  for (const [name, barcode] of [
    ['Cola', '400-6381-33393-1'],
    ['Tea', 'T42'],
  ]) {
    const item_id = await shop.add('pos_items', { name, location_id: shop.locationId })
    await shop.add('pos_variations', { item_id, barcode, price: 500, location_id: shop.locationId })
  }
  await shop.loadCatalog()
})
afterEach(goOnline)

const count = (text: string | RegExp) => screen.queryAllByText(text).length
const expectListed = (...names: string[]) =>
  waitFor(() =>
    expect(
      screen
        .queryAllByText(/^(Cola|Tea|New)$/)
        .map(({ props }) => props.children)
        .sort(),
    ).toEqual(names),
  )
const searchField = () => screen.getByLabelText('Search or scan')

test('the sub-tab and the search text outlast a change of layout', async () => {
  await renderScreen(<Items />, { size: { ...PHONE, width: 767 } })
  await fill('Search or scan', 'tea')
  await press('Departments', 'tab')
  resize({ ...PHONE, width: 768 })
  expect(screen.getAllByRole('tab').map(({ props }) => props.accessibilityLabel)).toEqual([
    'All items',
    'Categories',
    'Departments',
    'Discounts',
    'Units',
  ])
  expect(screen.getByRole('tab', { name: 'Departments', selected: true })).toBeTruthy()
  expect(screen.getByLabelText('Search Departments').props.value).toBe('tea')
})

test('a category left open is closed by a change of location', async () => {
  await shop.add('pos_categories', { name: 'Drinks', location_id: shop.locationId })
  const id = await shop.add('pos_locations', { name: 'Harbour' })
  await renderScreen(<Items />)
  await press('Categories', 'tab')
  await press(/^Drinks/)
  await screen.findByText('Items (0)')
  act(() => void useLocationStore.setState({ currentLocation: { ...shop.location, id } }))
  await screen.findByText('No Categories Yet')
})

test('a new department is offered to the next category', async () => {
  await renderScreen(<Items />)
  await press('Departments', 'tab')
  await press('Create')
  await fill('Department name', 'Bar')
  await press('Save')
  await waitFor(() => expect(count('Create department')).toBe(0))
  await press('Categories', 'tab')
  await press('Create')
  await press('Department, None')
  await screen.findByRole('radio', { name: 'Bar' })
})

test('items are found by text, by a keyboard scanner and by the camera', async () => {
  const { router } = await renderScreen(<Items />)
  await fill('Search or scan', 'nothing')
  await screen.findByText('No Items Found')
  await press('Clear search')
  await expectListed('Cola', 'Tea')

  await act(async () => fireEvent(searchField(), 'submitEditing', { nativeEvent: { text: ' T42 ' } }))
  expect(searchField().props).toMatchObject({ value: 'T42', selection: { start: 0, end: 3 } })
  await expectListed('Tea')

  await press('Scan barcode')
  const { target } = router.push.mock.calls[0][0].params
  const scan = { barcode: '4006381333931', type: 'ean13' }
  act(() => appEvents.emit('BARCODE_SCANNED_EVENT', { ...scan, target: 'create-item' }))
  expect(searchField().props.value).toBe('T42')
  act(() => appEvents.emit('BARCODE_SCANNED_EVENT', { ...scan, target }))
  await expectListed('Cola')
})

test('a scanner is heard without a tap into the search, and in a form by the form alone', async () => {
  await renderScreen(<Items />)
  await expectListed('Cola', 'Tea')
  const scan = (text: string) =>
    act(async () =>
      fireEvent(screen.getByTestId('hardware-scans'), 'submitEditing', { nativeEvent: { text } }),
    )
  await scan('4006381333931')
  await expectListed('Cola')
  // The pad takes all keys: a PIN is no search.
  act(() => pinPad.setState('shown'))
  expect(screen.queryByTestId('hardware-scans')).toBeNull()
  act(() => pinPad.setState('away'))
  await press('Create')
  await scan('20000001')
  expect(screen.getByLabelText('Barcode (optional)').props.value).toBe('20000001')
  expect(searchField().props.value).toBe('4006381333931')
})

test('of 10,000 items few are drawn, and neither opening nor searching downloads any', async () => {
  const key = queryKeys.items.list({ includeInactive: false, locationId: shop.locationId })
  const { rerender } = await renderScreen(<></>)
  await whenCatalogReadEnded(shop.userId, shop.locationId)
  queryClient.setQueryData(key, aBigSnapshot().items)
  const request = jest.spyOn(globalThis, 'fetch')
  rerender(<Items />)
  await screen.findByText('Item 0')
  expect(count(/^Item \d/)).toBeLessThan(100)
  await fill('Search or scan', 'item 9876')
  await screen.findByText('Item 9876')
  expect(request.mock.calls.filter(([address]) => /pos_(items|variations)/.test(String(address)))).toEqual([])
})

test('a tap opens the item', async () => {
  await renderScreen(<Items />)
  await press(/^Tea,/)
  await screen.findByDisplayValue('Tea')
})

test('items that were deactivated are found, and are for sale again', async () => {
  await shop.client.from('pos_items').update({ is_active: false }).eq('name', 'Tea').throwOnError()
  await shop.loadCatalog()
  await renderScreen(<Items />)
  await expectListed('Cola')
  await press('Deactivated', 'tab')
  await expectListed('Tea')
  const line = holdAnswers('pos_items')
  await press('Activate Tea')
  await line.whenAsked()
  expect(screen.getByRole('button', { name: 'Activate Tea', busy: true })).toBeTruthy()
  line.release()
  await screen.findByText('No Deactivated Items')
  await press('For sale', 'tab')
  await expectListed('Cola', 'Tea')
  expect(await shop.read('pos_items', { is_active: true })).toHaveLength(2)
})

test('what was deleted for good is not offered for activation, offline neither', async () => {
  await renderScreen(<Items />)
  await press(/^Tea,/)
  await press('Delete Item')
  await press('Confirm delete')
  await expectListed('Cola')
  const request = jest.spyOn(globalThis, 'fetch')
  await press('Deactivated', 'tab')
  await screen.findByText('No Deactivated Items')
  const reads = request.mock.calls
    .map(([address]) => String(address))
    .filter((one) => one.includes('/pos_items'))
  expect(reads).toEqual([expect.stringContaining('is_active=eq.false')])

  await press('For sale', 'tab')
  goOffline()
  queryClient.removeQueries({ queryKey: queryKeys.items.list({ onlyInactive: true }) })
  await press('Deactivated', 'tab')
  await screen.findByText('You are offline')
  expect(count('Activate')).toBe(0)
})

test('a failed refresh says so and keeps the list', async () => {
  await renderScreen(<Items />)
  await expectListed('Cola', 'Tea')
  await whenCatalogReadEnded(shop.userId, shop.locationId)
  jest.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Network request failed'))
  await act(async () => screen.UNSAFE_getAllByProps({ refreshing: false })[0]!.props.onRefresh())
  expect(await answerAlert()).toEqual({ title: 'Error', message: 'Could not refresh items.' })
  await expectListed('Cola', 'Tea')
})

test('a reader can only look', async () => {
  await workAs({ inventory: { read: true } })
  await renderScreen(<Items />)
  expect(await screen.findAllByText('View Only')).toHaveLength(2)
  expect(screen.queryAllByRole('button', { name: /^(Import|Create|Tea)/ }).length).toBe(0)
})

test('without the right to read there is no list', async () => {
  await workAs({ pos: { read: true } })
  await renderScreen(<Items />)
  await screen.findByText('Inventory access restricted')
  expect(count('Tea')).toBe(0)
})

test.each([
  { opened: 'Import', title: 'Import items', right: 'create inventory items' },
  { opened: /^Tea,/, title: 'Edit Item', right: 'edit items' },
])(
  'an open "$title" waits behind the PIN pad, and goes for good, with a word, when somebody without the right takes over',
  async ({ opened, title, right }) => {
    await renderScreen(<Items />)
    await press(opened)
    const { pin_code } = await act(() => hire({ inventory: { read: true } }))
    expect(useTeamStore.getState().isClockGateLocked()).toBe(true)
    expect(count(title)).toBe(1)
    expect(alerts()).toEqual([])
    await act(() => clockInWithPin(pin_code))
    expect(count(title)).toBe(0)
    expect(await answerAlert()).toEqual({
      title: 'Access Restricted',
      message: expect.stringContaining(`You don't have permission to ${right}.`),
    })
    await act(() => workAs('manager'))
    await waitFor(() => expect(count('View Only')).toBe(0))
    expect([count(title), alerts()]).toEqual([0, []])
  },
)

describe('the import', () => {
  const activeItems = async () => (await shop.read('pos_items', { is_active: true })).length

  async function open() {
    await renderScreen(<Items />)
    await press('Import')
  }
  async function pick(...lines: string[]) {
    offerFile('stock.csv', ['item_name,item_price,item_category', ...lines].join('\n'))
    await press(/browse file/)
  }
  // The first is the tab's.
  const pressImport = () =>
    act(async () => void fireEvent.press(screen.getAllByRole('button', { name: 'Import' })[1]!))

  test('starts at the pick, shows its progress and ends in a summary', async () => {
    await open()
    await press('Excel (.xlsx)')
    await waitFor(() => expect(sharedFiles.at(-1)?.name).toBe('items_template.xlsx'))
    // Fifty are stored at once. The last waits until the progress was seen.
    let release = () => {}
    const seen = new Promise<void>((resolve) => (release = resolve))
    const send = globalThis.fetch
    const sending = jest.spyOn(globalThis, 'fetch').mockImplementation(async (url, request) => {
      if (String(url).includes('/add_items')) await seen
      return send(url, request)
    })
    await pick(...Array(59).fill(',1'), 'New,5,Snacks')
    await screen.findByText('Importing... 50 of 60')
    sending.mockRestore()
    release()
    await screen.findByText('Import Complete')
    for (const text of ['2%', '1 new category created', 'Failed Items (59)', '+49 more failed items']) {
      expect(count(text)).toBe(1)
    }
    expect(count('Missing item name')).toBe(10)
    await press('Done')
    expect(count('Import items')).toBe(0)
    await expectListed('Cola', 'New', 'Tea')
  })

  test('a second import tells what is still missing, and a shop without stock can begin', async () => {
    await open()
    const soaps = Array.from({ length: 12 }, (_, index) => `Soap ${index},5`)
    await pick(...soaps)
    await screen.findByText('12 items have no stock yet. They cannot be sold until you enter it.')
    await press('Sell out-of-stock items', 'switch')
    expect(useCheckoutSettingsStore.getState().allowOutOfStockSales).toBe(true)
    await screen.findByText('12 items have no stock yet. This register sells them all the same.')
    await press('Done')

    await press('Import')
    await pick(...soaps, 'Rice,cheap')
    await screen.findByLabelText('1 Failed')
    const texts = screen.getAllByText(/^(Failed Items|Rice|Already in|\+)/).map(({ children }) => children[0])
    expect(texts).toEqual([
      'Failed Items (1)',
      'Rice',
      'Already in the catalog, left as they are (12)',
      '+2 more',
    ])
    await press('Done')

    await press('Import')
    await pick(...soaps)
    await screen.findByLabelText('0 Successful')
    expect(count('Success Rate')).toBe(0)
  })

  test('overwrite asks at the pick and at "Import" after a failure', async () => {
    await open()
    await press('Overwrite entire item library', 'switch')
    await pick('New,5')
    expect(await answerAlert('Cancel')).toMatchObject({ title: 'Overwrite items?' })
    expect(count('stock.csv')).toBe(0)

    await failNext(shop.userId, 'POST', 'rpc/replace_items', 400)
    await pick('New,5')
    await answerAlert('Overwrite')
    expect(await answerAlert()).toEqual({
      title: 'Import Error',
      message: 'Could not clear existing items before import',
    })
    await pressImport()
    expect(await activeItems()).toBe(2)
    await answerAlert('Overwrite')
    await screen.findByText('2 items are no longer for sale: the file does not have them.')
    await press('Done')
    await expectListed('New')
  })

  test('overwrite needs the right to delete', async () => {
    await workAs({ inventory: { read: true, create: true } })
    await open()
    await press('Overwrite entire item library', 'switch')
    await pick('New,5')
    await waitFor(() => expect(alerts()).toMatchObject([{ title: 'Access Restricted' }]))
    expect(await activeItems()).toBe(2)
  })
})
