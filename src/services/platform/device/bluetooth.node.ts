import type { BluetoothBridge } from './bluetooth'

let attached: BluetoothBridge | null = null

export const findBluetooth = (): BluetoothBridge | null => attached

/** Node has no Bluetooth. A test can bring some. */
export function attachBluetooth(bridge: BluetoothBridge | null): void {
  attached = bridge
}
