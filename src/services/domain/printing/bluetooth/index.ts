import { findBluetooth } from '@/services/platform/device/bluetooth'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { createSingleFlight } from '@/utils/single-flight'

import { PermissionService } from '../permission-service'
import {
  connectToDeviceWithRetriesUnlocked,
  disconnectFromDeviceUnlocked,
  ensureConnectedUnlocked,
  isAddressConnected,
  writeOnceUnlocked,
  writeToDeviceUnlocked,
} from './connections'
import {
  annotateDevicesWithDetection,
  deduplicateDevices,
  filterThermalPrinters,
  isRomesonZJ80UB,
  normalizeBluetoothAddress,
  type BluetoothConnectResult,
} from './devices'
import { cleanup, getDiscoveredDevices, isCurrentlyScanning, startScan, stopScan } from './discovery'
import { getPairedDevices, pairDeviceUnlocked } from './pairing'

/** The Bluetooth stack never sees two of these at once, whatever their addresses. */
const runBluetoothOperation = createTaskQueue()

const queued =
  <Rest extends unknown[], Result>(operation: (address: string, ...rest: Rest) => Promise<Result>) =>
  (address: string, ...rest: Rest) =>
    runBluetoothOperation(() => operation(normalizeBluetoothAddress(address), ...rest))

const pairingRequests = createSingleFlight<BluetoothConnectResult>()

/** Asks the user for what is missing, permissions and the adapter: never for work in the background. */
async function initialize(): Promise<boolean> {
  const { allGranted } = await PermissionService.requestThermalPrinterPermissions()
  const bridge = findBluetooth()
  if (!allGranted || !bridge) return false
  try {
    if (!(await bridge.isEnabled())) await bridge.requestEnabled()
    return true
  } catch (error) {
    console.error('[Bluetooth] Initialization failed:', error)
    return false
  }
}

/** The only way to Bluetooth. */
export const BluetoothDeviceService = {
  initialize,
  getPairedDevices,
  startScan,
  stopScan,
  cleanup,
  isCurrentlyScanning,
  getDiscoveredDevices,
  isAddressConnected,
  isDeviceConnected: isAddressConnected,

  pairDevice: (address: string) =>
    pairingRequests.run(() => queued(pairDeviceUnlocked)(address), normalizeBluetoothAddress(address)),
  ensureConnected: queued(ensureConnectedUnlocked),
  connectToDevice: queued(connectToDeviceWithRetriesUnlocked),
  disconnectFromDevice: queued(disconnectFromDeviceUnlocked),
  writeToDevice: queued(writeToDeviceUnlocked),
  writeOnce: queued(writeOnceUnlocked),

  deduplicateDevices,
  annotateDevicesWithDetection,
  filterThermalPrinters,
  isRomesonZJ80UB,
}
