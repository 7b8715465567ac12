import type { BluetoothEntry } from '@/services/platform/device/bluetooth'

export interface BluetoothDevice {
  id: string
  address: string
  name: string
  type: 'Classic' | 'BLE'
  isConnectable: boolean
  rssi?: number
  bonded?: boolean
  services?: string[]
}

export interface DetectedDevice extends BluetoothDevice {
  detectionScore: number
  detectionReasons: string[]
  isLikelyThermalPrinter: boolean
}

export type BluetoothConnectResult =
  | { success: true; device?: BluetoothDevice; error?: undefined }
  | { success: false; device?: undefined; error: string }

// prettier-ignore
const PRINTER_NAME_KEYWORDS = [
  'printer', 'thermal', 'escpos', 'esc/pos', 'esc-pos', 'receipt', 'pos', 'pos-', 'gprinter', 'g-printer',
  'gp-', 'gp_', 'romeson', 'zj', 'zj-', 'zj80', 'zj80ub', 'xp-', 'xprinter',
]
const KNOWN_PRINTER_ADDRESS_PREFIXES = ['DC:1D:30']

export const normalizeBluetoothAddress = (address?: string | null): string =>
  (address ?? '').trim().toUpperCase()

const addressOf = ({ address, id }: BluetoothEntry) =>
  normalizeBluetoothAddress(address) || normalizeBluetoothAddress(id)

export function toDevice(entry: BluetoothEntry, requestedAddress = ''): BluetoothDevice {
  const { name, rssi, bonded, services } = entry
  const address = addressOf(entry) || requestedAddress
  return {
    id: address,
    address,
    name: name || 'Unknown device',
    type: 'Classic',
    isConnectable: true,
    rssi,
    bonded,
    services,
  }
}

/** Of two entries of one address, the later takes the place of the earlier. */
export function deduplicateDevices<Device extends BluetoothDevice>(devices: Device[]): Device[] {
  const byAddress = new Map<string, Device>()
  for (const device of devices) {
    const address = addressOf(device)
    if (address) byAddress.set(address, { ...device, id: address, address })
  }
  return [...byAddress.values()]
}

/** Such as "G58", "g 80" or "G-5890". */
export const hasGSeriesName = (name: string): boolean => /^g[\s_-]?\d/i.test(name.trim())

export const hasPrinterAddress = (address?: string): boolean =>
  KNOWN_PRINTER_ADDRESS_PREFIXES.some((prefix) => normalizeBluetoothAddress(address).startsWith(prefix))

function detect(device: BluetoothDevice): DetectedDevice {
  const hasKeyword = PRINTER_NAME_KEYWORDS.some((keyword) => device.name.toLowerCase().includes(keyword))
  const hasAddress = hasPrinterAddress(addressOf(device))
  const signs = [
    { reason: 'thermal_printer_name', score: 2, holds: hasKeyword || hasGSeriesName(device.name) },
    { reason: 'known_printer_address', score: 2, holds: hasAddress },
    {
      reason: 'classic_transport',
      score: 0.5,
      holds: device.type === 'Classic' && (hasKeyword || hasAddress),
    },
  ].filter((sign) => sign.holds)
  const detectionScore = signs.reduce((sum, sign) => sum + sign.score, 0)
  const detectionReasons = signs.map((sign) => sign.reason)
  return { ...device, detectionScore, detectionReasons, isLikelyThermalPrinter: detectionScore >= 2 }
}

export const annotateDevicesWithDetection = (devices: BluetoothDevice[]): DetectedDevice[] =>
  devices.map(detect)

export const filterThermalPrinters = (devices: BluetoothDevice[]): DetectedDevice[] =>
  annotateDevicesWithDetection(devices).filter((device) => device.isLikelyThermalPrinter)

export const isRomesonZJ80UB = ({ name }: { name?: string }): boolean =>
  /romeson|zj80ub|zj-80/i.test(name ?? '')
