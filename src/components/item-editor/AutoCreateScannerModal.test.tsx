import { act, fireEvent, screen } from '@testing-library/react-native'

import { fill, press, renderScreen } from '@test/render-screen'
import { appEvents } from '@/services/platform/events'

import { AutoCreateScannerModal } from './AutoCreateScannerModal'
import { BARCODE_SCANNED_EVENT } from './barcode-scans'

const owner = { onBarcodeProcessed: jest.fn(), onClose: jest.fn(), targetId: 'mine' }
const modal = (visible: boolean) => <AutoCreateScannerModal {...owner} visible={visible} />
const scanFor = (target: string, barcode: string) =>
  act(() => appEvents.emit(BARCODE_SCANNED_EVENT, { barcode, type: 'ean8', target }))

async function expectSelected(code: string) {
  await press('Select')
  expect(owner.onBarcodeProcessed.mock.calls).toEqual([[code]])
  expect(owner.onClose).toHaveBeenCalledTimes(1)
}

afterEach(() => jest.clearAllMocks())

test('of the lines that a scanner types, the last valid one is handed back formatted', async () => {
  await renderScreen(modal(true))
  for (const text of ['4006381333931', '\r\n', 'abc123\n']) await fill('Scanner input', text)
  expect(screen.getByRole('button', { name: 'Select' })).toBeDisabled()
  for (const text of ['036000291452\n', '4006381333931\r', 'AB-12\r']) await fill('Scanner input', text)
  await expectSelected('400-6381-33393-1')
})

test('Enter captures and ends the listening; the next opening listens again and still offers the code', async () => {
  const { rerender } = await renderScreen(modal(true))
  fireEvent(screen.getByLabelText('Scanner input'), 'submitEditing', { nativeEvent: { text: '96385074' } })
  expect(screen.queryAllByText(/^Ready for/).length).toBe(0)
  rerender(modal(false))
  rerender(modal(true))
  screen.getByText('Ready for external scanner input...')
  await expectSelected('9638-5074')
})

test('the camera counts only for its target, and only while it is shown', async () => {
  const { rerender } = await renderScreen(modal(true))
  scanFor('mine', 'MINE')
  scanFor('other', 'OTHER')
  rerender(modal(false))
  scanFor('mine', 'HIDDEN')
  rerender(modal(true))
  await expectSelected('MINE')
})

test('a GTIN can be typed, and a name is not taken for one', async () => {
  await renderScreen(modal(true))
  await press('Cancel')
  await fill('Search', '96385074')
  await fill('Search', 'COLA')
  await expectSelected('9638-5074')
})
