import type { PrintHooks } from '../bridge/conversation'
import { getSavedPrinters } from '../saved-printers'
import { normalizeBluetoothPrinter, normalizeNetworkPrinter } from '../saved-printers/record'
import type { PrintConfig, SavedPrinter } from '../types'
import { getPrinterConfig } from './config'
import { withTailFeed } from './paper-feed'
import { runSerial } from './queue'
import { generateTestReceipt } from './test-receipt'
import { forgetHabits, printBluetoothEscpos, printNetworkEscpos, printTcp } from './transports'

type Overrides = Partial<PrintConfig>

/** A text, or how it is laid out in lines of so many characters. */
export type PrintText = string | ((charactersPerLine: number) => string)

export const layOut = (text: PrintText, printer: SavedPrinter, overrides?: Overrides): string =>
  typeof text === 'string' ? text : text(getPrinterConfig(printer, overrides).printerNbrCharactersPerLine)

/** Only for a job that has its turn in the printer's queue. */
export async function deliver(
  printer: SavedPrinter,
  text: PrintText,
  overrides?: Overrides,
  hooks?: PrintHooks,
): Promise<true> {
  const payload = withTailFeed(layOut(text, printer, overrides), printer)
  if (printer.connectionType === 'Bluetooth') await printBluetoothEscpos(printer, payload, overrides, hooks)
  else await printNetworkEscpos(printer, payload, overrides, hooks)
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

export const printRawTextWithPrinter = (printer: SavedPrinter, text: PrintText, overrides?: Overrides) =>
  runSerial(
    () => printer,
    (_, hooks) => deliver(printer, text, overrides, hooks),
  )

export const printRawText = (text: PrintText, overrides?: Overrides) =>
  runSerial(requireFirstPrinter, (printer, hooks) =>
    deliver(printer, withTailFeed(layOut(text, printer, overrides)), overrides, hooks),
  )

export const printCustomContentBluetooth = (text: string, overrides?: Overrides) =>
  runSerial(requireBluetoothPrinter, (printer, hooks) =>
    printBluetoothEscpos(printer, text, overrides, hooks),
  )

/** A single attempt, which leaves the saved printers as they are. Feed and cut are the bridge's own. */
export const printOnceOverNetwork = (
  { ipAddress = '', port = '', name }: { ipAddress?: string; port?: string; name?: string },
  text: PrintText,
  config?: Overrides,
) =>
  runSerial(
    () => normalizeNetworkPrinter({ ipAddress, port, name }),
    (printer, hooks) => printTcp(printer, layOut(text, printer, config), config, hooks),
  )

const testPage = (name: string, address: string) => (charactersPerLine: number) =>
  generateTestReceipt(name, address, charactersPerLine)

/** Forgets how the printer used to answer: a test page is often the first print on a new one. */
export async function testBluetoothConnection(bluetoothAddress: string, name?: string, deviceName?: string) {
  await runSerial(
    () => normalizeBluetoothPrinter({ bluetoothAddress, name, deviceName, transportType: 'Classic' }),
    (printer, hooks) => {
      forgetHabits(printer.id)
      const page = layOut(testPage(printer.name, printer.bluetoothAddress), printer)
      return printBluetoothEscpos(printer, page, undefined, hooks)
    },
  )
  return true
}

export async function testNetworkConnection(ipAddress: string, port: string, name: string) {
  forgetHabits(`net:${ipAddress}:${port}`)
  await printOnceOverNetwork({ ipAddress, port, name }, testPage(name, `${ipAddress}:${port}`))
  return true
}
