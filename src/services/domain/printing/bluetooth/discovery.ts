import { findBluetooth, type BluetoothEntry } from '@/services/platform/device/bluetooth'
import { messageOf } from '@/utils/errors'

import { deduplicateDevices, toDevice, type BluetoothDevice } from './devices'

export interface BluetoothScanResult {
  success: boolean
  devices: BluetoothDevice[]
  error?: string
}

let discovered: BluetoothDevice[] = []
let isScanning = false
let autoStop: ReturnType<typeof setTimeout> | undefined

export const toDevices = (entries: BluetoothEntry[]) =>
  deduplicateDevices(entries.map((entry) => toDevice(entry)))

export const getDiscoveredDevices = (): BluetoothDevice[] => [...discovered]

export const isCurrentlyScanning = (): boolean => isScanning

/** The scan counts as running until `seconds` after its devices have come. */
export async function startScan(seconds = 15): Promise<BluetoothScanResult> {
  const bridge = findBluetooth()
  if (!bridge) {
    const error = 'Bluetooth discovery not available in this build.'
    return { success: false, devices: getDiscoveredDevices(), error }
  }
  if (isScanning) return { success: true, devices: getDiscoveredDevices() }

  clearTimeout(autoStop)
  isScanning = true
  discovered = []
  try {
    discovered = toDevices(await bridge.discover())
    if (isScanning) autoStop = setTimeout(stopScan, seconds * 1000)
    return { success: true, devices: getDiscoveredDevices() }
  } catch (error) {
    isScanning = false
    return { success: false, devices: [], error: messageOf(error, 'Failed to scan for bluetooth devices.') }
  }
}

/** Forgets the scan without cancelling it. */
export function cleanup(): void {
  clearTimeout(autoStop)
  isScanning = false
}

export async function stopScan(): Promise<void> {
  cleanup()
  try {
    await findBluetooth()?.cancelDiscovery()
  } catch (error) {
    console.warn('[Bluetooth] cancelDiscovery failed:', error)
  }
}
