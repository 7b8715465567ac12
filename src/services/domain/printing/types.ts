interface PrinterBase {
  /** "bt:<ADDRESS>" or "net:<ip>:<port>". */
  id: string
  name: string
  /** After the last print or check. */
  isConnected: boolean
  savedAt?: Date
  updatedAt?: Date
  lastSeenAt?: Date
  lastConnected?: Date
}

export interface BluetoothPrinter extends PrinterBase {
  connectionType: 'Bluetooth'
  bluetoothAddress: string
  deviceName?: string
  /** Missing on older records, which count as "Classic". */
  transportType?: 'Classic' | 'BLE'
  rssi?: number
  isConnectable?: boolean
  services?: string[]
  detectionScore?: number
  detectionReasons?: string[]
}

export interface NetworkPrinter extends PrinterBase {
  connectionType: 'Network'
  ipAddress: string
  port: string
}

export type SavedPrinter = BluetoothPrinter | NetworkPrinter

/** A printer of either kind before it is normalised. */
export type PrinterInput = Partial<
  Omit<BluetoothPrinter, 'connectionType'> &
    Omit<NetworkPrinter, 'connectionType'> &
    Pick<SavedPrinter, 'connectionType'>
>

export interface PrintConfig {
  autoCut: boolean
  /** Fed after printing. */
  mmFeedPaper: number
  printerDpi: number
  printerWidthMM: number
  printerNbrCharactersPerLine: number
  /** Of one attempt over the network, in milliseconds. */
  timeout: number
}
