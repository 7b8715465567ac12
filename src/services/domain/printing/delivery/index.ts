import { printTcp } from '../bridge'
import { getSavedPrinters } from '../saved-printers'
import { normalizeBluetoothPrinter, normalizeNetworkPrinter } from '../saved-printers/record'
import type { PrintConfig, SavedPrinter } from '../types'
import { withTailFeed } from './paper-feed'
import { runSerial } from './queue'
import { generateTestReceipt } from './test-receipt'
import { printBluetoothEscpos, printNetworkEscpos } from './transports'

type Overrides = Partial<PrintConfig>

async function deliver(printer: SavedPrinter, text: string, overrides?: Overrides): Promise<true> {
  const payload = withTailFeed(text, printer)
  if (printer.connectionType === 'Bluetooth') await printBluetoothEscpos(printer, payload, overrides)
  else await printNetworkEscpos(printer, payload, overrides)
  return true
}

async function requireFirstPrinter() {
  const [printer] = await getSavedPrinters()
  if (!printer) throw new Error('No saved printer found. Configure one in Settings.')
  return printer
}

async function requireBluetoothPrinter() {
  const printer = (await getSavedPrinters()).find((saved) => saved.connectionType === 'Bluetooth')
  if (!printer) throw new Error('No saved Bluetooth printer found.')
  return printer
}

export const printRawTextWithPrinter = (printer: SavedPrinter, text: string, overrides?: Overrides) =>
  runSerial(
    () => printer,
    () => deliver(printer, text, overrides),
  )

export const printRawText = (text: string, overrides?: Overrides) =>
  runSerial(requireFirstPrinter, (printer) => deliver(printer, withTailFeed(text), overrides))

export const printCustomContentBluetooth = (text: string, overrides?: Overrides) =>
  runSerial(requireBluetoothPrinter, (printer) => printBluetoothEscpos(printer, text, overrides))

/** A single attempt, which leaves the saved printers as they are. Feed and cut are the bridge's own. */
export const printOnceOverNetwork = (ipAddress: string, port: string, text: string, config?: Overrides) =>
  runSerial(
    () => normalizeNetworkPrinter({ ipAddress, port }),
    () => printTcp(ipAddress, parseInt(port, 10), text, config),
  )

export async function testBluetoothConnection(bluetoothAddress: string, name?: string, deviceName?: string) {
  await runSerial(
    () => normalizeBluetoothPrinter({ bluetoothAddress, name, deviceName, transportType: 'Classic' }),
    (printer) => printBluetoothEscpos(printer, generateTestReceipt(printer.name, printer.bluetoothAddress)),
  )
  return true
}

export async function testNetworkConnection(ipAddress: string, port: string, name: string) {
  await printOnceOverNetwork(ipAddress, port, generateTestReceipt(name, `${ipAddress}:${port}`))
  return true
}
