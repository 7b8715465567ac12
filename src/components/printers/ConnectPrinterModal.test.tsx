import { act, screen } from '@testing-library/react-native'

import { attachRadio } from '@test/bluetooth'
import { answerAlert } from '@test/notices'
import { startPrinter } from '@test/printer'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { ThermalPrinterService } from '@/services/domain/printing'
import { attachBluetooth } from '@/services/platform/device/bluetooth.node'
import { permissionState } from '@/services/platform/device/permissions.node'

import { ConnectPrinterModal, ConnectPrinterScreen } from './ConnectPrinterModal'

const savedNames = async () => (await ThermalPrinterService.getSavedPrinters()).map(({ name }) => name).sort()
const count = (text: string) => screen.queryAllByText(text).length
const open = () => renderScreen(<ConnectPrinterModal isVisible onClose={jest.fn()} />)

beforeEach(async () => {
  await signInToShop()
  for (const { id } of await ThermalPrinterService.getSavedPrinters())
    await ThermalPrinterService.removePrinter(id)
})

afterEach(() => {
  jest.useRealTimers()
  attachBluetooth(null)
})

test('a scan finds a printer and ends by itself; a second printer gets its own name, and keeps it', async () => {
  const radio = attachRadio([
    { address: 'AA:01', name: 'Romeson ZJ80UB', bonded: true },
    { address: 'AA:02', name: 'GP-58', rssi: -60 },
  ])
  await open()
  await fill('Printer name', 'Counter')
  await press('Scan devices')
  await screen.findByText('1 devices')

  jest.useFakeTimers()
  await press('Start scan')
  await act(() => jest.advanceTimersByTimeAsync(7900))
  expect(count('Scanning in progress')).toBe(1)
  await act(() => jest.advanceTimersByTimeAsync(200))
  expect([count('Last scan ready'), count('AA:02 • RSSI -60 dBm'), count('Score 2.5')]).toEqual([1, 1, 2])
  jest.useRealTimers()

  await press('Connect Romeson ZJ80UB')
  await screen.findByText('Counter is now connected and saved.')
  await press('Pair GP-58')
  await screen.findByText('GP-58 is now connected and saved.')
  expect(await savedNames()).toEqual(['Counter', 'GP-58'])

  await press('Reconnect Romeson ZJ80UB')
  await press('Go back')
  await screen.findByText('Connected to AA:01')
  await press('Run test print')
  expect(await answerAlert()).toMatchObject({ title: 'Test Successful' })
  expect(radio.printed.join('')).toContain('Counter')
  expect(radio.pair.mock.calls).toEqual([['AA:02']])
  expect(await savedNames()).toEqual(['Counter', 'GP-58'])
})

test('a failed scan, pairing or connection says why and saves nothing', async () => {
  const radio = attachRadio([
    { address: 'BB:01', name: 'Speaker', bonded: true },
    { address: 'BB:02', name: 'GP-80' },
  ])
  radio.discover.mockRejectedValueOnce(new Error('Adapter busy'))
  radio.pair.mockRejectedValue(new Error('Wrong PIN'))
  radio.connect.mockRejectedValue(new Error('Socket closed'))
  await open()
  await press('Scan devices')

  await press('Scan for printers')
  expect(await answerAlert()).toEqual({ title: 'Scan Failed', message: 'Adapter busy' })
  await press('Scan for printers')
  await press('Pair GP-80')
  expect(await answerAlert()).toEqual({
    title: 'Pairing Required',
    message: expect.stringMatching(/^Wrong PIN\n\n/),
  })
  expect(count('Scanning in progress')).toBe(0)
  await press('Connect Speaker')
  expect(await answerAlert()).toMatchObject({ title: 'Connection Failed' })
  expect(await savedNames()).toEqual([])
})

test('Android 10 with Location off: the search says so, the empty list too, and another search works', async () => {
  permissionState.apiLevel = 29
  const radio = attachRadio([{ address: 'CC:01', name: 'GP-58' }])
  radio.discover.mockRejectedValueOnce(Object.assign(new Error('Refused'), { code: 'DISCOVERY_FAILED' }))
  await open()
  await press('Scan devices')
  await press('Scan for printers')
  expect(await answerAlert()).toEqual({
    title: 'Scan Failed',
    message: expect.stringMatching(/^Location must be switched on/),
  })
  await screen.findByText(/Tap scan to refresh the list\. Location must be switched on/)
  await press('Scan for printers')
  await press('Stop scanning')
  await screen.findByText('GP-58')
  permissionState.apiLevel = 34
})

test('without Bluetooth, the route saves a network printer once its test page is out, and leaves', async () => {
  const printer = await startPrinter()
  const { router } = await renderScreen(<ConnectPrinterScreen />, { size: TABLET })
  expect(await answerAlert()).toMatchObject({ title: 'Bluetooth Error' })
  await screen.findByText('Bluetooth unavailable')
  await press('Test print')
  expect((await answerAlert()).message).toBe('Please select and connect to a Bluetooth device first.')
  await press('Network (LAN)', 'tab')
  await press('Test print')
  expect((await answerAlert()).message).toBe('Please enter IP address and port for network printer.')

  await fill('IP address', '127,0.0,1 ')
  await fill('Port', printer.record.port.replace(/\d/, '$&,'))
  printer.refuse(1)
  await press('Run test print')
  expect(await answerAlert()).toMatchObject({ title: 'Test Failed' })
  expect(await savedNames()).toEqual([])
  expect(router.back).not.toHaveBeenCalled()

  await press('Run test print')
  expect(await answerAlert()).toMatchObject({ title: 'Test Successful' })
  expect(await ThermalPrinterService.getSavedPrinters()).toMatchObject([
    { name: 'Test Printer', id: printer.record.id },
  ])
  expect(router.back).toHaveBeenCalledTimes(1)
  await printer.switchOff()
})
