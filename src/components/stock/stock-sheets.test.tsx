import { screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { EditStockModal } from './EditStockModal'
import { ManageStockFlow } from './ManageStockFlow'
import { AdjustStock, EditStock, ManageStock } from './StockRoutes'

async function open(Sheet: typeof EditStockModal) {
  const answers = { onAdjusted: jest.fn(), onClose: jest.fn() }
  await renderScreen(<Sheet variation={{ id: 'soda', stock_quantity: 3 }} {...answers} />)
  return answers
}

test.each([
  [ManageStockFlow, 'Stock received', 'Received', '2', 5, 2],
  [EditStockModal, 'Restock return', 'Received', '1,500', 1503, 1500],
  [EditStockModal, 'Inventory re-count', 'New quantity', '1', 1, -2],
  [ManageStockFlow, 'Damage', 'Remove stock', '-3x', 0, -3],
])('%#: a reason and an amount make the new stock', async (Sheet, reason, field, typed, total, amount) => {
  const { onAdjusted, onClose } = await open(Sheet)
  await press(reason)
  await fill(field, typed)
  screen.getByLabelText(`New total, ${total}`)
  await press('Save')
  await press('Save')
  const figures = { previousQuantity: 3, newQuantity: total, adjustmentAmount: amount }
  const texts = { variationId: 'soda', itemId: '', variationName: 'Variation', unitName: 'units' }
  await waitFor(() => expect(onClose).toHaveBeenCalledTimes(1))
  expect(onAdjusted.mock.calls).toMatchObject([[{ ...figures, ...texts }]])
})

test.each([
  [ManageStockFlow, '2.5', 'Stock is counted in whole units.'],
  [EditStockModal, '2.5', 'Stock is counted in whole units.'],
  [EditStockModal, '96385074', 'That is more than a stock can be. Is it a barcode?'],
])('%#: %s is refused at its field', async (Sheet, typed, problem) => {
  const { onAdjusted } = await open(Sheet)
  await press('Stock received')
  await fill('Received', typed)
  screen.getByText(problem)
  screen.getByLabelText('New total, 3')
  await press('Save')
  expect(onAdjusted).not.toHaveBeenCalled()
})

test.each([
  [ManageStockFlow, '4', 'Insufficient Stock'],
  [ManageStockFlow, '.', 'Invalid Input'],
  [EditStockModal, '5', 'Insufficient stock'],
  [EditStockModal, '1.2.3', 'Invalid quantity'],
])('%#: a removal that cannot be is refused', async (Sheet, typed, title) => {
  const { onAdjusted } = await open(Sheet)
  await press('Theft')
  await fill('Remove stock', typed)
  await press('Save')
  expect(await answerAlert('OK')).toMatchObject({ title })
  expect(onAdjusted).not.toHaveBeenCalled()
})

test('"Mark as sold out" counts the stock to 0', async () => {
  const { onAdjusted } = await open(ManageStockFlow)
  await press('Done')
  expect(onAdjusted).not.toHaveBeenCalled()
  await press('Mark as sold out', 'switch')
  await press('Done')
  await waitFor(() => expect(onAdjusted).toHaveBeenCalled())
  expect(onAdjusted.mock.calls).toMatchObject([[{ adjustmentType: 'recount', newQuantity: 0 }]])
})

test.each([
  { name: 'adjust-stock', Route: AdjustStock, reason: null, field: 'Adjust by', typed: '5', stock: 15 },
  { name: 'edit-stock', Route: EditStock, reason: 'Theft', field: 'Remove stock', typed: '2', stock: 8 },
  {
    name: 'manage-stock',
    Route: ManageStock,
    reason: 'Inventory re-count',
    field: 'New quantity',
    typed: '7',
    stock: 7,
  },
])('opened by its address, $name stores', async ({ Route, reason, field, typed, stock }) => {
  const shop = await signInToShop()
  const item_id = await shop.add('pos_items', { name: 'Soda', location_id: shop.locationId })
  const own = { item_id, location_id: shop.locationId, price: 500, stock_quantity: 10 }
  const variationId = await shop.add('pos_variations', own)
  await shop.loadCatalog()
  await renderScreen(<Route />, { params: { itemId: item_id, variationId } })
  if (reason) await press(reason)
  await fill(field, typed)
  await press('Save')
  await waitFor(async () =>
    expect(await shop.read('pos_variations')).toMatchObject([{ stock_quantity: stock, price: 500 }]),
  )
})

test('a route that names no variation says so, and can be left', async () => {
  const { router } = await renderScreen(<EditStock />)
  await screen.findByText('Variation not found')
  await press('Close')
  expect(router.back).toHaveBeenCalledTimes(1)
})
