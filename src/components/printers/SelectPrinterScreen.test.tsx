import { act, screen } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { ThermalPrinterService } from '@/services/domain/printing'
import { permissionState } from '@/services/platform/device/permissions.node'

import { SelectPrinterScreen } from './SelectPrinterScreen'

const countRows = () => screen.queryAllByText(/^Bluetooth • /).length

beforeEach(() => signInToShop())
afterEach(() => {
  jest.useRealTimers()
  permissionState.refused = []
})

test('a scan adds two samples, and choosing one goes back without storing it', async () => {
  const { router } = await renderScreen(<SelectPrinterScreen />)
  await screen.findByText('⭐ Your Model - Recommended')
  jest.useFakeTimers()
  await press('Scan')
  await act(() => jest.advanceTimersByTimeAsync(2000))
  jest.useRealTimers()
  expect(countRows()).toBe(5)

  await press(/^Zebra ZD220/)
  await answerAlert('Select')
  expect((await answerAlert()).message).toContain('Name: Zebra ZD220\nAddress: 00:11:22:33:44:59')
  expect(router.back).toHaveBeenCalledTimes(1)
  expect(await ThermalPrinterService.getSavedPrinters()).toEqual([])
})

test('refused permissions leave the samples, and refuse the scan', async () => {
  permissionState.refused = ['android.permission.BLUETOOTH_SCAN']
  await renderScreen(<SelectPrinterScreen />)
  await answerAlert('Cancel')
  expect((await answerAlert()).title).toBe('Bluetooth Permission Required')
  await press('Scan')
  expect((await answerAlert()).title).toBe('Permission Required')
  expect(countRows()).toBe(3)
})
