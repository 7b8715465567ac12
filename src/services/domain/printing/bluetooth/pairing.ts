import { findBluetooth } from '@/services/platform/device/bluetooth'
import { messageOf } from '@/utils/errors'

import { toDevice, type BluetoothConnectResult, type BluetoothDevice } from './devices'
import { stopScan, toDevices } from './discovery'
import { withTimeout } from './time-limit'

const PAIRING_MS = 20_000
const COOLDOWN_MS = 60_000
const PAIRING_FAILED = 'Failed to pair bluetooth device.'

let paired: BluetoothDevice[] = []
const cooldownUntil = new Map<string, number>()

export const findPairedDevice = (address: string) => paired.find((device) => device.address === address)

export async function getPairedDevices(): Promise<BluetoothDevice[]> {
  const entries = (await findBluetooth()?.listBonded()) ?? []
  paired = toDevices(entries).map((device) => ({ ...device, bonded: true }))
  return [...paired]
}

export async function pairDeviceUnlocked(address: string): Promise<BluetoothConnectResult> {
  if (!address) return { success: false, error: 'Bluetooth address is required.' }
  const earlier = findPairedDevice(address)
  if (earlier) return { success: true, device: earlier }
  const bridge = findBluetooth()
  if (!bridge) return { success: false, error: 'Bluetooth pairing is not available in this build.' }
  if (Date.now() < (cooldownUntil.get(address) ?? 0)) {
    const error =
      'A pairing request was already sent. Check for the Android Bluetooth PIN prompt before trying again.'
    return { success: false, error }
  }

  await stopScan()
  try {
    const entry = await withTimeout(bridge.pair(address), PAIRING_MS, 'Bluetooth pairing request timed out.')
    // Android reports a wrong PIN or a cancelled prompt as a success. The next try need not wait: no prompt is open.
    if (entry.bonded === false) return { success: false, error: PAIRING_FAILED }
    const device = { ...toDevice(entry, address), bonded: true }
    paired.push(device)
    return { success: true, device }
  } catch (error) {
    cooldownUntil.set(address, Date.now() + COOLDOWN_MS)
    return { success: false, error: messageOf(error, PAIRING_FAILED) }
  }
}
