import { act, screen, waitFor } from '@testing-library/react-native'

import { press, renderScreen } from '@test/render-screen'
import { showToCamera } from '@/services/platform/device/camera.node'
import { permissionState } from '@/services/platform/device/permissions.node'
import { appEvents } from '@/services/platform/events'

import { BARCODE_SCANNED_EVENT, BARCODE_SCANNER_CLOSED_EVENT } from './barcode-scans'
import { BarcodeScanner } from './BarcodeScanner'
import { BarcodeScannerSheet } from './BarcodeScannerSheet'

const params = { fromScreen: 'edit-item', target: 'edit-item-7' }
const closed = [BARCODE_SCANNER_CLOSED_EVENT, params]

afterEach(() => {
  jest.useRealTimers()
  jest.restoreAllMocks()
  permissionState.refused = []
})

async function openScanner(ready = 'Position the barcode within the frame') {
  jest.spyOn(console, 'log').mockImplementation()
  const { router } = await renderScreen(<BarcodeScanner />, { params })
  await screen.findByText(ready)
  jest.useFakeTimers()
  return { back: router.back, events: jest.spyOn(appEvents, 'emit').mock.calls }
}
const see = (code: string) => act(() => showToCamera(code))
const waitASecond = () => act(() => void jest.advanceTimersByTime(1000))

test('it delivers the first code once, then leaves once', async () => {
  const { back, events } = await openScanner()
  const scanned = [BARCODE_SCANNED_EVENT, { barcode: '4006381333931', type: 'ean13', target: params.target }]
  for (const code of ['4006381333931', '4006381333931', '96385074']) see(code)
  expect(events).toEqual([scanned])

  waitASecond()
  await press('Close')
  expect(events).toEqual([scanned, closed])
  expect(back).toHaveBeenCalledTimes(1)
})

test('the cross leaves, and what the camera still sees is dropped', async () => {
  const { back, events } = await openScanner()
  await press('Close')
  see('96385074')
  waitASecond()
  expect(events).toEqual([closed])
  expect(back).toHaveBeenCalledTimes(1)
})

test('"Scan Again" stays and reads anew', async () => {
  const { back, events } = await openScanner()
  see('A')
  await press('Scan Again')
  waitASecond()
  expect(back).not.toHaveBeenCalled()
  see('B')
  expect(events.map(([, scan]) => scan)).toMatchObject([{ barcode: 'A' }, { barcode: 'B' }])
})

test('without the permission it says so, and "Go Back" leaves', async () => {
  permissionState.refused = ['android.permission.CAMERA']
  const { back, events } = await openScanner('No access to camera')
  await press('Go Back')
  expect(events).toEqual([closed])
  expect(back).toHaveBeenCalledTimes(1)
})

test('as a sheet it tells only its owner, and leaves no route', async () => {
  const owner = { onScanned: jest.fn(), onClose: jest.fn() }
  const { router } = await renderScreen(<BarcodeScannerSheet {...owner} />)
  await screen.findByText('Position the barcode within the frame')
  see('96385074')
  await waitFor(() => expect(owner.onClose).toHaveBeenCalledTimes(1))
  expect(owner.onScanned.mock.calls).toEqual([['96385074']])
  expect(router.back).not.toHaveBeenCalled()
})
