import type { BluetoothBridge } from './bluetooth'

/** A browser has no Bluetooth Classic. */
export const findBluetooth = (): BluetoothBridge | null => null
