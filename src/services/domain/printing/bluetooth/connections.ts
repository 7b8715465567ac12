import {
  findBluetooth,
  type BluetoothBridge,
  type BluetoothConnectOptions,
} from '@/services/platform/device/bluetooth'
import type { Wire } from '@/services/platform/device/wire'
import { deviceEvents } from '@/services/platform/events'
import { messageOf } from '@/utils/errors'
import { pause, withTimeLimit } from '@/utils/time'

import { createInbox, type Inbox } from '../bridge/conversation'
import { toSingleBytes } from '../bridge/markup'
import { timeToPrint } from '../bridge/patience'
import { PrinterError } from '../bridge/printer-error'
import { normalizeBluetoothAddress, toDevice, type BluetoothConnectResult } from './devices'
import { getDiscoveredDevices, isCurrentlyScanning, stopScan } from './discovery'
import { findPairedDevice } from './pairing'
import { withTimeout } from './time-limit'

// Functions with "Unlocked" in their name run inside the operation queue, and take a normalised address.

const CONNECT_MS = 6500
const BETWEEN_ATTEMPTS_MS = 350
const WRITE_MS = 8000
const READ_EVERY_MS = 50
const ADVICE =
  'Make sure the printer is paired in system Bluetooth settings, powered on, and not connected to another phone/tablet'

export const outOfReach = (cause: unknown): PrinterError =>
  new PrinterError(`cannot be reached. ${ADVICE}`, 'absent', cause)

/** For where there is room for the reason alone. */
export const withoutAdvice = (reason: string): string => reason.replace(`. ${ADVICE}`, '')

export async function isAddressConnected(rawAddress: string): Promise<boolean> {
  const address = normalizeBluetoothAddress(rawAddress)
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
    const connecting = bridge.connect(address, options)
    const entry = await withTimeLimit(connecting, CONNECT_MS, () => {
      const tell = () => deviceEvents.emit('LATE_BLUETOOTH_CONNECTION', address)
      connecting.then(tell, () => undefined)
      throw new Error('Bluetooth connection timed out.')
    })
    return { success: true, device: toDevice(entry, address) }
  } catch (error) {
    return { success: false, error: messageOf(error, 'Failed to connect to bluetooth device.') }
  }
}

/** Many cheap printers take only a socket without encryption. */
function buildConnectionOptionCandidates(preferred?: BluetoothConnectOptions) {
  const candidates = [preferred, undefined, { secureSocket: false }]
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
  return { success: false, error: `${lastError} ${ADVICE}.` }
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

function requireBridge(address: string): BluetoothBridge {
  const bridge = findBluetooth()
  if (!address) throw new Error('Bluetooth address is required.')
  if (!bridge) throw new Error('Bluetooth write is not available in this build.')
  return bridge
}

/** A long text is taken no faster than it is printed. */
const writeBytes = (bridge: BluetoothBridge, address: string, bytes: string) =>
  withTimeout(bridge.write(address, bytes), WRITE_MS + timeToPrint(bytes), 'Bluetooth write timed out.')

export async function writeToDeviceUnlocked(address: string, payload: string): Promise<void> {
  const bridge = requireBridge(address)
  const write = () => writeBytes(bridge, address, toSingleBytes(payload))
  if (!(await ensureConnectedUnlocked(address)).success) await reconnect(address)
  try {
    await write()
  } catch (error) {
    console.warn('[Bluetooth] Write failed, reconnecting:', error)
    await reconnect(address)
    await write()
  }
}

/** Passes on what the printer says, until the returned function is called. */
function follow(bridge: BluetoothBridge, address: string, inbox: Inbox): () => void {
  let isFollowed = true
  async function read() {
    while (isFollowed) {
      inbox.onData(await bridge.read(address))
      await pause(READ_EVERY_MS)
    }
  }
  read().catch(inbox.onEnd)
  return () => void (isFollowed = false)
}

/** After a failure, the next one gets a fresh connection. */
export async function converseUnlocked<Result>(
  address: string,
  talk: (wire: Wire, inbox: Inbox) => Promise<Result>,
): Promise<Result> {
  const bridge = requireBridge(address)
  // Connecting ends a scan: a kitchen ticket that is tried again and again would end each search for a printer.
  while (isCurrentlyScanning()) await pause(BETWEEN_ATTEMPTS_MS)
  const connection = await ensureConnectedUnlocked(address)
  if (!connection.success) throw outOfReach(connection.error)
  // Drop late answers to the text before.
  await bridge.read(address).catch(() => '')
  const inbox = createInbox()
  const stop = follow(bridge, address, inbox)
  const write = async (bytes: string) => void (await writeBytes(bridge, address, bytes))
  try {
    return await talk({ write, close: stop }, inbox)
  } catch (error) {
    await disconnectFromDeviceUnlocked(address)
    throw error
  } finally {
    stop()
  }
}
