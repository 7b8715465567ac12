import { NativeModules } from 'react-native'
import Classic, { type BluetoothDevice } from 'react-native-bluetooth-classic'

import { getApiLevel, hasPermission } from './permissions'

export interface BluetoothEntry {
  address?: string
  id?: string
  name?: string
  rssi?: number
  bonded?: boolean
  services?: string[]
}

export interface BluetoothConnectOptions {
  secureSocket?: boolean
}

/** Bluetooth Classic with its serial profile. */
export interface BluetoothBridge {
  isEnabled(): Promise<boolean>
  /** Asks the user; fails when they decline. */
  requestEnabled(): Promise<unknown>
  listBonded(): Promise<BluetoothEntry[]>
  /** Resolves when the search has ended or was cancelled. */
  discover(): Promise<BluetoothEntry[]>
  cancelDiscovery(): Promise<unknown>
  pair(address: string): Promise<BluetoothEntry>
  connect(address: string, options?: BluetoothConnectOptions): Promise<BluetoothEntry>
  isConnected(address: string): Promise<boolean>
  disconnect(address: string): Promise<unknown>
  /** One byte per character. */
  write(address: string, bytes: string): Promise<unknown>
  /** What the device has said since the last read, one character per byte. */
  read(address: string): Promise<string>
}

function toEntry({ address, name, bonded, extra }: BluetoothDevice): BluetoothEntry {
  // `extra` alone has the signal strength. Its type says map, but it is a plain record.
  const { rssi } = (extra ?? {}) as { rssi?: number }
  return { address, name, rssi, bonded: Boolean(bonded) }
}

/** Without permission Android throws in the library, and the app would crash. */
async function permitted() {
  const isGranted =
    getApiLevel() < 31 ||
    ((await hasPermission('android.permission.BLUETOOTH_SCAN')) &&
      (await hasPermission('android.permission.BLUETOOTH_CONNECT')))
  if (!isGranted) throw new Error('Bluetooth permissions are not granted.')
  return Classic
}

/** A malformed address would crash the app too. */
function checked(address: string) {
  if (!/^([0-9A-F]{2}:){5}[0-9A-F]{2}$/.test(address)) throw new Error(`${address} is no Bluetooth address.`)
  return address
}

/** Otherwise the library waits for the end of a line, and reads only ASCII. */
const ANSWERS_AS_THEY_ARE = { delimiter: '', charset: 'ISO-8859-1' }

const bridge: BluetoothBridge = {
  isEnabled: () => Classic.isBluetoothEnabled(),
  requestEnabled: async () => (await permitted()).requestBluetoothEnabled(),
  listBonded: async () => (await (await permitted()).getBondedDevices()).map(toEntry),
  discover: async () => (await (await permitted()).startDiscovery()).map(toEntry),
  cancelDiscovery: async () => (await permitted()).cancelDiscovery(),
  pair: async (address) => toEntry(await (await permitted()).pairDevice(checked(address))),
  async connect(address, { secureSocket = true } = {}) {
    // The native side reads `secure`, not the name in the library's types.
    const options = { secureSocket, secure: secureSocket, ...ANSWERS_AS_THEY_ARE }
    return toEntry(await (await permitted()).connectToDevice(checked(address), options))
  },
  isConnected: (address) => Classic.isDeviceConnected(address),
  disconnect: (address) => Classic.disconnectFromDevice(address),
  write: (address, bytes) => Classic.writeToDevice(address, bytes, 'latin1'),
  read: async (address) => String((await Classic.readFromDevice(address)) ?? ''),
}

/** Null in a build without the native module. */
export const findBluetooth = (): BluetoothBridge | null => (NativeModules.RNBluetoothClassic ? bridge : null)
