import { BluetoothDeviceService } from '@/services/domain/printing/bluetooth'
import type { BluetoothBridge, BluetoothEntry } from '@/services/platform/device/bluetooth'
import { attachBluetooth } from '@/services/platform/device/bluetooth.node'

/** How long Android's search for devices always takes. */
const DISCOVERY_MS = 12_000
const QUESTIONS = '\x10\x04'

const reached = new Set<string>()
/** By itself the register lets go of an idle device after a while, and the test process would wait for that. */
afterAll(() => Promise.all([...reached].map(BluetoothDeviceService.disconnectFromDevice)))

/** Gives Node an adapter with these devices in range, none of which answers. `attachBluetooth(null)` takes it away again. */
export function attachRadio(inRange: BluetoothEntry[] = []) {
  const connected = new Set<string>()
  const printed: string[] = []
  let endDiscovery = () => {}
  const reach = (address: string) => {
    const device = inRange.find((entry) => entry.address === address)
    if (!device) throw new Error('Out of range.')
    return device
  }
  const bridge = {
    isEnabled: jest.fn(async (): Promise<boolean> => true),
    requestEnabled: jest.fn(async () => true),
    listBonded: jest.fn(async () => inRange.filter((entry) => entry.bonded)),
    discover: jest.fn(
      () =>
        new Promise<BluetoothEntry[]>((resolve) => {
          endDiscovery = () => resolve(inRange)
          setTimeout(endDiscovery, DISCOVERY_MS)
        }),
    ),
    cancelDiscovery: jest.fn(async () => endDiscovery()),
    pair: jest.fn(async (address: string) => Object.assign(reach(address), { bonded: true })),
    connect: jest.fn(async (address: string, _options?: object) => {
      const device = reach(address)
      connected.add(address)
      reached.add(address)
      return device
    }),
    isConnected: jest.fn(async (address: string) => connected.has(address)),
    disconnect: jest.fn(async (address: string) => connected.delete(address)),
    write: jest.fn(async (_address: string, bytes: string) => {
      if (!bytes.startsWith(QUESTIONS)) printed.push(bytes)
    }),
    read: jest.fn(async (_address: string) => ''),
  } satisfies BluetoothBridge
  attachBluetooth(bridge)
  return { ...bridge, inRange, printed }
}
