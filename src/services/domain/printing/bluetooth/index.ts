import { findBluetooth } from '@/services/platform/device/bluetooth'
import { createTaskQueue, type TaskQueue } from '@/services/platform/device/task-queue'
import type { Wire } from '@/services/platform/device/wire'
import { deviceEvents } from '@/services/platform/events'
import { createSingleFlight } from '@/utils/single-flight'

import type { Inbox } from '../bridge/conversation'
import { PermissionService } from '../permission-service'
import {
  connectToDeviceWithRetriesUnlocked,
  converseUnlocked,
  disconnectFromDeviceUnlocked,
  ensureConnectedUnlocked,
  isAddressConnected,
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
import {
  cleanup,
  findSearchAdvice,
  getDiscoveredDevices,
  isCurrentlyScanning,
  startScan,
  stopScan,
} from './discovery'
import { getPairedDevices, pairDeviceUnlocked } from './pairing'

/** A printer serves one register at a time: after so long without a print, others get their turn. */
const IDLE_MS = 10_000

const queues = new Map<string, TaskQueue>()
const idleTimers = new Map<string, ReturnType<typeof setTimeout>>()

/** One at a time on each device. One that is off takes 13 s to give up on, so no other waits for it. */
async function runBluetoothOperation<Result>(address: string, operation: () => Promise<Result>) {
  const queue = queues.get(address) ?? createTaskQueue()
  queues.set(address, queue)
  return queue(async () => {
    clearTimeout(idleTimers.get(address))
    try {
      return await operation()
    } finally {
      if (await isAddressConnected(address))
        idleTimers.set(
          address,
          setTimeout(() => disconnectIdle(address), IDLE_MS),
        )
    }
  })
}

const disconnectIdle = (address: string) =>
  void queues.get(address)?.(async () => {
    await disconnectFromDeviceUnlocked(address)
  })

// A connection that opens after its time limit is used by the next try, or closed after a while like any other.
deviceEvents.on('LATE_BLUETOOTH_CONNECTION', (address) =>
  runBluetoothOperation(address, async () => undefined),
)

const queued =
  <Rest extends unknown[], Result>(operation: (address: string, ...rest: Rest) => Promise<Result>) =>
  (rawAddress: string, ...rest: Rest) => {
    const address = normalizeBluetoothAddress(rawAddress)
    return runBluetoothOperation(address, () => operation(address, ...rest))
  }

const pairingRequests = createSingleFlight<BluetoothConnectResult>()

/** Asks the user to switch the adapter on. True when it is on. */
async function switchOn(): Promise<boolean> {
  const bridge = findBluetooth()
  if (!bridge) return false
  try {
    if (!(await bridge.isEnabled())) await bridge.requestEnabled()
    return true
  } catch (error) {
    console.warn('[Bluetooth] The adapter stays off:', error)
    return false
  }
}

/** Asks for the permissions too: only where a printer is added or looked after, never at a print. */
async function initialize(): Promise<boolean> {
  const { allGranted } = await PermissionService.requestThermalPrinterPermissions()
  return allGranted && (await switchOn())
}

/** The only way to Bluetooth. */
export const BluetoothDeviceService = {
  initialize,
  switchOn,
  getPairedDevices,
  startScan,
  stopScan,
  cleanup,
  isCurrentlyScanning,
  getDiscoveredDevices,
  findSearchAdvice,
  isAddressConnected,
  isDeviceConnected: isAddressConnected,

  pairDevice: (address: string) =>
    pairingRequests.run(() => queued(pairDeviceUnlocked)(address), normalizeBluetoothAddress(address)),
  ensureConnected: queued(ensureConnectedUnlocked),
  connectToDevice: queued(connectToDeviceWithRetriesUnlocked),
  disconnectFromDevice: queued(disconnectFromDeviceUnlocked),
  writeToDevice: queued(writeToDeviceUnlocked),
  /** Nothing else uses the connection until `talk` has ended. */
  converse: <Result>(address: string, talk: (wire: Wire, inbox: Inbox) => Promise<Result>) =>
    queued(converseUnlocked<Result>)(address, talk),

  deduplicateDevices,
  annotateDevicesWithDetection,
  filterThermalPrinters,
  isRomesonZJ80UB,
}
