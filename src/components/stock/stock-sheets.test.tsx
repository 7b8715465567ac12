import { screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { fill, press, renderScreen } from '@test/render-screen'

import { EditStockModal } from './EditStockModal'
import { ManageStockFlow } from './ManageStockFlow'
import { EditStock } from './StockRoutes'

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

test.each([ManageStockFlow, EditStockModal])('%#: half a unit is refused at its field', async (Sheet) => {
  const { onAdjusted } = await open(Sheet)
  await press('Stock received')
  await fill('Received', '2.5')
  screen.getByText('Stock is counted in whole units.')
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

test('a route that names no variation says so, and can be left', async () => {
  const { router } = await renderScreen(<EditStock />)
  await screen.findByText('Variation not found')
  await press('Close')
  expect(router.back).toHaveBeenCalledTimes(1)
})
