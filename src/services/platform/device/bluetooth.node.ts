import type { BluetoothBridge } from './bluetooth'

let attached: BluetoothBridge | null = null

export const findBluetooth = (): BluetoothBridge | null => attached

/** Node has no adapter: whoever runs the register there may bring one. */
export function attachBluetooth(bridge: BluetoothBridge | null): void {
  attached = bridge
}
