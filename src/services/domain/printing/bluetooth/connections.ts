import { findBluetooth, type BluetoothConnectOptions } from '@/services/platform/device/bluetooth'
import { messageOf } from '@/utils/errors'
import { pause } from '@/utils/time'

import { toSingleBytes } from '../bridge/markup'
import { normalizeBluetoothAddress, toDevice, type BluetoothConnectResult } from './devices'
import { getDiscoveredDevices, stopScan } from './discovery'
import { findPairedDevice } from './pairing'
import { withTimeout } from './time-limit'

// What is "unlocked" here runs inside the operation queue, and is given a normalised address.

const CONNECT_MS = 6500
const BETWEEN_ATTEMPTS_MS = 350
const WRITE_MS = 8000
const ADVICE =
  'Make sure the printer is paired in system Bluetooth settings, powered on, and not connected to another phone/tablet.'

export async function isAddressConnected(given: string): Promise<boolean> {
  const address = normalizeBluetoothAddress(given)
  const bridge = findBluetooth()
  if (!address || !bridge) return false
  return bridge.isConnected(address).catch(() => false)
}

export async function disconnectFromDeviceUnlocked(address: string): Promise<boolean> {
  const bridge = findBluetooth()
  if (!address || !bridge) return false
  return bridge.disconnect(address).then(
    () => true,
    () => false,
  )
}

async function connectToDeviceUnlocked(
  address: string,
  options?: BluetoothConnectOptions,
): Promise<BluetoothConnectResult> {
  const bridge = findBluetooth()
  if (!bridge) return { success: false, error: 'Bluetooth connection not available in this build.' }
  try {
    const entry = await withTimeout(
      bridge.connect(address, options),
      CONNECT_MS,
      'Bluetooth connection timed out.',
    )
    return { success: true, device: toDevice(entry, address) }
  } catch (error) {
    return { success: false, error: messageOf(error, 'Failed to connect to bluetooth device.') }
  }
}

/** Many cheap printers take only a socket without encryption. */
function buildConnectionOptionCandidates(given?: BluetoothConnectOptions) {
  const candidates = [given, undefined, { secureSocket: false }]
  return [...new Map(candidates.map((options) => [JSON.stringify(options), options])).values()]
}

export async function connectToDeviceWithRetriesUnlocked(
  address: string,
  options?: BluetoothConnectOptions,
): Promise<BluetoothConnectResult> {
  if (!address) return { success: false, error: 'Bluetooth address is required.' }
  await stopScan()
  let lastError = ''
  for (const candidate of buildConnectionOptionCandidates(options)) {
    if (lastError) {
      await disconnectFromDeviceUnlocked(address)
      await pause(BETWEEN_ATTEMPTS_MS)
    }
    const result = await connectToDeviceUnlocked(address, candidate)
    if (result.success) return result
    lastError = result.error
  }
  return { success: false, error: `${lastError} ${ADVICE}` }
}

export async function ensureConnectedUnlocked(
  address: string,
  options?: BluetoothConnectOptions,
): Promise<BluetoothConnectResult> {
  if (!(await isAddressConnected(address))) return connectToDeviceWithRetriesUnlocked(address, options)
  const discovered = getDiscoveredDevices().find((device) => device.address === address)
  return { success: true, device: discovered ?? findPairedDevice(address) }
}

async function reconnect(address: string): Promise<void> {
  await disconnectFromDeviceUnlocked(address)
  const result = await connectToDeviceWithRetriesUnlocked(address)
  if (!result.success) throw new Error(result.error)
}

function prepareWrite(address: string, payload: string): () => Promise<unknown> {
  const bridge = findBluetooth()
  if (!address) throw new Error('Bluetooth address is required.')
  if (!bridge) throw new Error('Bluetooth write is not available in this build.')
  return () =>
    withTimeout(bridge.write(address, toSingleBytes(payload)), WRITE_MS, 'Bluetooth write timed out.')
}

export async function writeToDeviceUnlocked(address: string, payload: string): Promise<void> {
  const write = prepareWrite(address, payload)
  if (!(await ensureConnectedUnlocked(address)).success) await reconnect(address)
  try {
    await write()
  } catch (error) {
    console.warn('[Bluetooth] Write failed, reconnecting:', error)
    await reconnect(address)
    await write()
  }
}

/** For a caller with retries of its own: after a failure, its next attempt gets a fresh connection. */
export async function writeOnceUnlocked(address: string, payload: string): Promise<void> {
  const write = prepareWrite(address, payload)
  const connection = await ensureConnectedUnlocked(address)
  if (!connection.success) throw new Error(connection.error)
  try {
    await write()
  } catch (error) {
    await disconnectFromDeviceUnlocked(address)
    throw error
  }
}
