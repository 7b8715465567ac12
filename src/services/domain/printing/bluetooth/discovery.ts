import { findBluetooth, type BluetoothEntry } from '@/services/platform/device/bluetooth'
import { getApiLevel } from '@/services/platform/device/permissions'
import { codeOf, messageOf } from '@/utils/errors'
import { withTimeLimit } from '@/utils/time'

import { deduplicateDevices, toDevice, type BluetoothDevice } from './devices'

export interface BluetoothScanResult {
  success: boolean
  devices: BluetoothDevice[]
  error?: string
}

/** Between asking for the end of a discovery and its answer. */
const STOPPING_MS = 2000

/** For whoever finds no printer: Android 10 and 11 refuse to search while Location is off, whatever the app may do. */
export const findSearchAdvice = (): string =>
  [29, 30].includes(getApiLevel())
    ? 'Location must be switched on in the quick settings: without it, this Android finds no new Bluetooth devices.'
    : ''

let discovered: BluetoothDevice[] = []
let isScanning = false
let autoStop: ReturnType<typeof setTimeout> | undefined

export const toDevices = (entries: BluetoothEntry[]) =>
  deduplicateDevices(entries.map((entry) => toDevice(entry)))

export const getDiscoveredDevices = (): BluetoothDevice[] => [...discovered]

export const isCurrentlyScanning = (): boolean => isScanning

/** Android looks around for 12 s unless it is stopped; what it has found by then is its answer. */
export async function startScan(seconds = 15): Promise<BluetoothScanResult> {
  const bridge = findBluetooth()
  if (!bridge) {
    const error = 'Bluetooth discovery not available in this build.'
    return { success: false, devices: getDiscoveredDevices(), error }
  }
  if (isScanning) return { success: true, devices: getDiscoveredDevices() }

  isScanning = true
  discovered = []
  autoStop = setTimeout(stopScan, seconds * 1000)
  try {
    const found = await withTimeLimit(bridge.discover(), seconds * 1000 + STOPPING_MS, () => [])
    discovered = toDevices(found)
    return { success: true, devices: getDiscoveredDevices() }
  } catch (error) {
    const advice = codeOf(error) === 'DISCOVERY_FAILED' && findSearchAdvice()
    const reason = advice || messageOf(error, 'Failed to scan for bluetooth devices.')
    return { success: false, devices: [], error: reason }
  } finally {
    cleanup()
  }
}

/** Forgets the scan without cancelling it. */
export function cleanup(): void {
  clearTimeout(autoStop)
  isScanning = false
}

export async function stopScan(): Promise<void> {
  clearTimeout(autoStop)
  try {
    await findBluetooth()?.cancelDiscovery()
  } catch (error) {
    console.warn('[Bluetooth] cancelDiscovery failed:', error)
  }
  isScanning = false
}
