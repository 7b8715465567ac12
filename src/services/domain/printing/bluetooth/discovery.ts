import { findBluetooth, type BluetoothEntry } from '@/services/platform/device/bluetooth'
import { messageOf } from '@/utils/errors'
import { withTimeLimit } from '@/utils/time'

import { deduplicateDevices, toDevice, type BluetoothDevice } from './devices'

export interface BluetoothScanResult {
  success: boolean
  devices: BluetoothDevice[]
  error?: string
}

/** Between asking for the end of a discovery and its answer. */
const STOPPING_MS = 2000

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
    return { success: false, devices: [], error: messageOf(error, 'Failed to scan for bluetooth devices.') }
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
