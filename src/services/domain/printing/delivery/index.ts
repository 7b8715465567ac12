import { createTaskQueue } from '@/services/platform/device/task-queue'

import { printTcp } from '../bridge'
import { getSavedPrinters } from '../saved-printers'
import { normalizeBluetoothPrinter } from '../saved-printers/record'
import type { PrintConfig, SavedPrinter } from '../types'
import { withTailFeed } from './paper-feed'
import { generateTestReceipt } from './test-receipt'
import { printBluetoothEscpos, printNetworkEscpos } from './transports'

type Overrides = Partial<PrintConfig>

const queue = createTaskQueue()

/** The one print queue. A job that took it again would wait for itself. */
export const runSerial = <Result>(job: () => Promise<Result>): Promise<Result> =>
  queue(job).catch((error: unknown) => {
    console.error('[ThermalPrinter] Print failed:', error)
    throw error
  })

async function deliver(printer: SavedPrinter, text: string, overrides?: Overrides): Promise<true> {
  const payload = withTailFeed(text, printer)
  if (printer.connectionType === 'Bluetooth') await printBluetoothEscpos(printer, payload, overrides)
  else await printNetworkEscpos(printer, payload, overrides)
  return true
}

export const printRawTextWithPrinter = (printer: SavedPrinter, text: string, overrides?: Overrides) =>
  runSerial(() => deliver(printer, text, overrides))

/** On the first saved printer. */
export const printRawText = (text: string, overrides?: Overrides) =>
  runSerial(async () => {
    const [printer] = await getSavedPrinters()
    if (!printer) throw new Error('No saved printer found. Configure one in Settings.')
    return deliver(printer, withTailFeed(text), overrides)
  })

export const printCustomContentBluetooth = (text: string, overrides?: Overrides) =>
  runSerial(async () => {
    const printer = (await getSavedPrinters()).find((saved) => saved.connectionType === 'Bluetooth')
    if (!printer) throw new Error('No saved Bluetooth printer found.')
    await printBluetoothEscpos(printer, text, overrides)
  })

export const testBluetoothConnection = (bluetoothAddress: string, name?: string, deviceName?: string) =>
  runSerial(async () => {
    const printer = normalizeBluetoothPrinter({
      bluetoothAddress,
      name,
      deviceName,
      transportType: 'Classic',
    })
    await printBluetoothEscpos(printer, generateTestReceipt(printer.name, printer.bluetoothAddress))
    return true
  })

/** A single attempt, which leaves the saved printers as they are. */
export const testNetworkConnection = (ipAddress: string, port: string, name: string) =>
  runSerial(async () => {
    await printTcp(ipAddress, parseInt(port, 10), generateTestReceipt(name, `${ipAddress}:${port}`))
    return true
  })
