import { rmSync } from 'node:fs'

import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import { alerts, answerAlert } from '@test/notices'
import { fill, press, renderScreen } from '@test/render-screen'
import { scanInto } from '@test/scan-into'
import { signInToShop, workAs } from '@test/shop'
import { loseNextAnswer } from '@test/ticket-shop'
import { fillOnTop, pressOnTop } from '@test/top-sheet'
import { createDefaultUnitsForUser } from '@/services/domain/pos-service/default-units'
import { findItemByBarcode } from '@/services/domain/pos-service/items'
import { offerFile } from '@/services/platform/device/files.node'
import { appEvents } from '@/services/platform/events'

import { CreateItem, CreateItemModal } from './CreateItemModal'

const onClose = jest.fn()
const layer = (isVisible = true) => <CreateItemModal isVisible={isVisible} onClose={onClose} />
const textOf = (label: string) => screen.getByLabelText(label).props.value
const scan = (barcode: string, target: string) =>
  act(async () => appEvents.emit('BARCODE_SCANNED_EVENT', { barcode, type: 'ean13', target }))

beforeEach(() => void onClose.mockClear())
afterEach(() => void jest.restoreAllMocks())

async function openShop() {
  const shop = await signInToShop()
  const category = await shop.add('pos_categories', { name: 'Beverages', location_id: shop.locationId })
  await createDefaultUnitsForUser(shop.userId)
  await shop.loadCatalog()
  return { ...shop, category }
}

async function fillTea() {
  await fill('Item name', ' Tea ')
  await press('Categories, Select a category')
  await press('Beverages', 'radio')
  await fill('Price', '500')
  await fill('Stock quantity', '3')
}

async function addLarge(button = 'Add variation') {
  await press(button)
  await fill('Name', 'Large')
  await fillOnTop('Price', '800')
  await press('Done')
}

async function pickPicture(name: string) {
  await press('Edit POS tile')
  const file = offerFile(name, 'picture')
  await press('Choose from library')
  await pressOnTop('Save')
  return file
}

const save = async () => {
  await press('Save')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
}

test('an item with two variations, a picture and a barcode is stored whole', async () => {
  const shop = await openShop()
  const created = jest.fn()
  const stop = appEvents.on('ITEM_CREATED', created)
  const { rerender } = await renderScreen(layer())
  await fillTea()
  await fill('Barcode (optional)', '4006381333931')
  await fill('Expiry date (optional)', '2030-01-31')
  await pickPicture('photo.of my tea')
  await addLarge()
  expect(screen.queryAllByText('Price and inventory').length).toBe(0)
  await save()
  stop()

  const [item] = await shop.read('pos_items')
  expect(item).toMatchObject({ name: 'Tea', price: 500, stock_quantity: 3, category_id: shop.category })
  expect(item.image_url).toMatch(/\/pos\/item-images\/\d+\.jpg$/)
  expect(await (await fetch(item.image_url)).text()).toBe('picture')
  expect(await shop.read('pos_variations', { is_default: true })).toMatchObject([
    { name: 'Regular', price: 500, stock_quantity: 3, barcode: '4006381333931', expiry_date: '2030-01-31' },
  ])
  const [large] = await shop.read('pos_variations', { name: 'Large', price: 800 })
  expect(await shop.read('pos_units', { id: large.unit_id })).toMatchObject([{ name: 'Per Item' }])
  expect(created).toHaveBeenCalledTimes(1)

  rerender(layer(false))
  rerender(layer())
  expect(textOf('Item name')).toBe('')
})

test('a stock and an expiry date become no other number by the keys that they are typed with', async () => {
  const shop = await openShop()
  await renderScreen(layer())
  await fillTea()
  async function type(label: string, keys: string) {
    await fill(label, '')
    for (const key of keys) fireEvent.changeText(screen.getByLabelText(label), textOf(label) + key)
  }
  await type('Stock quantity', '12.5')
  await press('Save')
  await screen.findByText('Stock is counted in whole units.')
  expect(await shop.read('pos_items')).toEqual([])

  await type('Stock quantity', '1,500')
  await type('Expiry date (optional)', '31/12/2026')
  await save()
  expect(await shop.read('pos_variations')).toMatchObject([
    { stock_quantity: 1500, expiry_date: '2026-12-31' },
  ])
})

test.each([
  { why: 'the size has no code', isScannedFirst: true, isScannedTwice: false },
  { why: 'the size was given the same code', isScannedFirst: true, isScannedTwice: true },
  { why: 'it was scanned last', isScannedFirst: false, isScannedTwice: false },
])(
  'an exempt bottle that was scanned and is sold by its size alone is found by its code: $why',
  async (scanned) => {
    const shop = await openShop()
    await renderScreen(layer())
    await fillTea()
    await fill('Price', '')
    if (scanned.isScannedFirst) await scan('4006381333931', 'create-item')
    await press('Add variation')
    await fill('Name', '500 ml')
    await fillOnTop('Price', '800')
    if (scanned.isScannedTwice) await fillOnTop('Barcode (optional)', '4006381333931')
    await press('Done')
    if (!scanned.isScannedFirst) await scan('4006381333931', 'create-item')
    expect(textOf('Barcode (optional)')).toBe('4006381333931')
    await press('Taxable', 'switch')
    await save()
    expect(alerts()).toEqual([])
    expect(await findItemByBarcode('4006381333931')).toMatchObject({
      item: { name: 'Tea', is_taxable: false },
    })
    expect(await shop.read('pos_variations')).toMatchObject([{ name: '500 ml', price: 800 }])
  },
)

test("another item's code is asked about, also when it will belong to none of the sizes", async () => {
  const shop = await openShop()
  const { locationId: location_id } = shop
  await shop.add('pos_items', { name: 'Cola', barcode: '4006381333931', location_id })
  await renderScreen(layer())
  await fillTea()
  await fill('Price', '')
  await scan('4006381333931', 'create-item')
  await addLarge()
  await press('Save')
  expect((await answerAlert('Save anyway')).message).toMatch(/already the barcode of Cola/)
  await waitFor(() => expect(onClose).toHaveBeenCalled())
})

test('Save after a lost answer completes the first try', async () => {
  const shop = await openShop()
  await renderScreen(layer())
  await fillTea()
  loseNextAnswer()
  await press('Save')
  expect((await answerAlert()).message).toMatch(/^Failed to create item: "/)
  expect(await shop.read('pos_items')).toHaveLength(1)

  await fill('Price', '600')
  await save()
  expect(await shop.read('pos_items')).toMatchObject([{ price: 600 }])
  expect(await shop.read('pos_variations')).toMatchObject([{ price: 600 }])
})

test('after a failed upload the user stops, or goes on without the picture', async () => {
  const shop = await openShop()
  await renderScreen(layer())
  await fillTea()
  rmSync((await pickPicture('tea.png')).uri)
  await press('Save')
  expect(await answerAlert()).toMatchObject({ title: 'Upload Failed' })
  await answerAlert('Cancel')
  expect(await shop.read('pos_items')).toEqual([])

  await press('Save')
  await answerAlert()
  await answerAlert('Continue')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(await shop.read('pos_items')).toMatchObject([{ image_url: null }])
})

test('a scan fills what is empty, and leaving then asks', async () => {
  await openShop()
  await renderScreen(layer())
  await screen.findByText('Per Item')
  await fill('Item name', 'My cola')
  await scan('1234567890123', 'create-item')
  await screen.findByRole('button', { name: 'Categories, Beverages' })
  expect(['Item name', 'Price', 'Barcode (optional)'].map(textOf)).toEqual([
    'My cola',
    '1500',
    '1234567890123',
  ])

  await press('Close')
  expect(await answerAlert('Resume')).toMatchObject({ title: 'Unsaved changes' })
  expect(onClose).not.toHaveBeenCalled()
})

test('of two products scanned one after the other, the second is the one that is looked up', async () => {
  await openShop()
  await renderScreen(layer())
  await screen.findByText('Per Item')
  await act(async () => {
    for (const barcode of ['1234567890123', '123456789012'])
      appEvents.emit('BARCODE_SCANNED_EVENT', { barcode, type: 'ean13', target: 'create-item' })
  })
  await screen.findByDisplayValue('Sample Milk')
  expect(textOf('Barcode (optional)')).toBe('123456789012')
})

test.each(['Item name', 'Price', 'Item description', null])(
  'an external scanner fills the barcode, though the focus is on "%s"',
  async (field) => {
    await openShop()
    await renderScreen(layer())
    await fillTea()
    const before = field && textOf(field)
    if (field) scanInto(field, '4006381333931')
    else {
      const unseen = screen.getByTestId('hardware-scans')
      fireEvent(unseen, 'submitEditing', { nativeEvent: { text: '4006381333931' } })
    }
    await waitFor(() => expect(textOf('Barcode (optional)')).toBe('4006381333931'))
    if (field) expect(textOf(field)).toBe(before)
    expect(onClose).not.toHaveBeenCalled()
  },
)

test.each([true, false])(
  '"Save" right after a scan into the price stores the barcode, and the typed price (Enter has come: %s)',
  async (isEnded) => {
    const shop = await openShop()
    await renderScreen(layer())
    await fillTea()
    scanInto('Price', '4006381333931', isEnded)
    await save()
    expect(await shop.read('pos_variations')).toMatchObject([{ price: 500, barcode: '4006381333931' }])
  },
)

test('a price that is typed in a hurry, with "Save" right after it, is no barcode', async () => {
  const shop = await openShop()
  await renderScreen(layer())
  await fillTea()
  scanInto('Price', '150000', false)
  await save()
  expect(await shop.read('pos_variations')).toMatchObject([{ price: 150_000, barcode: null }])
})

test("a scan into a new variation leaves the item's own barcode alone", async () => {
  await openShop()
  await renderScreen(layer())
  await press('Add variation')
  for (const unseen of screen.getAllByTestId('hardware-scans'))
    fireEvent(unseen, 'submitEditing', { nativeEvent: { text: '4006381333931' } })
  const barcodes = screen.getAllByLabelText('Barcode (optional)').map(({ props }) => props.value)
  expect(barcodes).toEqual(['', '4006381333931'])
})

test('a typed demonstration code fills the texts, but no category', async () => {
  await openShop()
  await renderScreen(layer())
  await fill('Barcode (optional)', '1234567890123')
  await screen.findByDisplayValue('Sample Cola')
  screen.getByRole('button', { name: 'Categories, Select a category' })
})

test('a shop without categories is offered to make one, which is then chosen', async () => {
  await signInToShop({ business_type: 'Retail' })
  await renderScreen(layer())
  expect(await answerAlert('Create Category')).toMatchObject({ title: 'No categories available' })
  await fill('Category name', 'Soap')
  await pressOnTop('Save')
  await screen.findByRole('button', { name: 'Categories, Soap' })
  expect(screen.queryAllByText('Department').length).toBe(0)
})

test("the route takes the first category, and no other form's scan", async () => {
  const shop = await openShop()
  const { router } = await renderScreen(<CreateItem />)
  await fill('Item name', 'Tea')
  await addLarge('Create variation')
  await fill('Price', '500')
  await scan('111', 'create-item')
  await scan('222', 'add-variation-1')
  await press('Taxable', 'switch')
  await press('Save')

  await screen.findByText('Item created successfully')
  expect(await shop.read('pos_items')).toMatchObject([{ category_id: shop.category, is_taxable: false }])
  expect(await shop.read('pos_variations', { is_default: true })).toMatchObject([
    { price: 500, barcode: '111' },
  ])
  expect(await shop.read('pos_variations', { name: 'Large' })).toMatchObject([{ barcode: null }])
  expect(router.back).toHaveBeenCalledTimes(1)
})

test('who may only read the inventory creates nothing by the address', async () => {
  await openShop()
  await workAs({ inventory: { read: true } })
  await renderScreen(<CreateItem />)
  await press('Save')
  expect(await answerAlert()).toMatchObject({ title: 'Access Restricted' })
})
