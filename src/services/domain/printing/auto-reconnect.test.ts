import { alertQueue } from '@/services/platform/device/alert-queue'
import { asyncStore } from '@/services/platform/device/async-store'
import { permissionState } from '@/services/platform/device/permissions.node'

import { attachRadio } from '@test/bluetooth'
import { ThermalPrinterService as printers } from '.'
import { AutoReconnectService as service } from './auto-reconnect'
import { BluetoothDeviceService } from './bluetooth'

const ADDRESS = 'AA:BB:CC:DD:EE:01'
const pass = (seconds: number) => jest.advanceTimersByTimeAsync(seconds * 1000)
const isConnected = async () => (await printers.getSavedPrinters())[0]?.isConnected
let events: string[]

beforeEach(async () => {
  jest.useFakeTimers()
  await asyncStore.removeItem('auto_reconnect_settings')
  await printers.savePrinterConnection({ connectionType: 'Bluetooth', bluetoothAddress: ADDRESS })
  events = []
  service.addEventListener(() => {
    throw new Error('A faulty listener keeps nothing from the others')
  })
  service.addEventListener(({ status }) => events.push(status))
})
afterEach(async () => {
  service.stop()
  await pass(60)
  jest.useRealTimers()
})

test('a printer that is off is tried twice, rested for five minutes, and connected once it is back', async () => {
  const radio = attachRadio()
  void service.start()
  await pass(310)
  expect(events).toEqual(['attempting', 'failed', 'attempting', 'failed'])
  expect(service.getStatus().retryStatus).toMatchObject([{ retries: 2 }])

  radio.inRange.push({ address: ADDRESS })
  await pass(20)
  expect(events.slice(4)).toEqual(['attempting', 'success'])
  expect(await isConnected()).toBe(true)
  expect(service.getStatus().retryStatus).toEqual([])
})

test('a pass that falls due during another is skipped, and a stop during the first leaves no timer', async () => {
  attachRadio().connect.mockImplementation(() => new Promise(() => undefined))
  void service.start()
  await pass(6)
  void service.forceCheck()
  await pass(1)
  expect(events).toEqual(['attempting'])

  service.stop()
  await pass(10)
  expect(jest.getTimerCount()).toBe(0)
})

test('a stop right after the start holds', async () => {
  const starting = service.start()
  service.stop()
  await starting
  expect(service.getStatus().isRunning).toBe(false)
})

test('switched off, it stays off until it is switched on', async () => {
  attachRadio([{ address: ADDRESS }])
  await service.updateSettings({ enabled: false })
  await service.start()
  await service.forceCheck()
  expect(await service.getSettings()).toEqual({
    enabled: false,
    checkInterval: 20,
    maxRetries: 2,
    onlyWhenAppActive: true,
  })
  expect(await isConnected()).toBe(false)

  await service.updateSettings({ enabled: true })
  await pass(1)
  expect(await isConnected()).toBe(true)
})

test('a pass does not break off a scan', async () => {
  const radio = attachRadio()
  void BluetoothDeviceService.startScan(8)
  await service.start()
  expect(radio.cancelDiscovery).not.toHaveBeenCalled()
})

test('neither a pass nor a print asks for permissions; a check at the wish of the user does', async () => {
  const radio = attachRadio([{ address: ADDRESS }])
  radio.isEnabled.mockResolvedValue(false)
  Object.assign(permissionState, { refused: ['android.permission.BLUETOOTH_SCAN'], asked: [] })
  await service.start()
  await pass(60)
  expect(radio.requestEnabled).not.toHaveBeenCalled()
  await printers.hasConnectedPrinter()
  expect([...permissionState.asked, ...alertQueue.getState().alerts]).toEqual([])

  await service.updateAllPrinterStatus()
  expect(alertQueue.getState().alerts).toMatchObject([{ title: 'Bluetooth Permissions Required' }])
})
