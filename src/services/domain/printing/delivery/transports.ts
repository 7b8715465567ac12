import { pause } from '@/utils/time'

import { BluetoothDeviceService } from '../bluetooth'
import { printBluetooth, printTcp } from '../bridge'
import { toBluetoothClassicPayload } from '../bridge/markup'
import { updatePrinterStatus } from '../saved-printers'
import type { BluetoothPrinter, NetworkPrinter, PrintConfig } from '../types'
import { getPrinterConfig, isGprinter } from './config'
import { preparePayloadForPrinter } from './paper-feed'

const ATTEMPTS = 3

/** The random share keeps two registers that met at one printer from meeting again. */
const retryWait = (failures: number) =>
  Math.min(500 * 2 ** (failures - 1), 4000) + Math.floor(Math.random() * 300)

/** Stores the outcome of every attempt as the printer's status. */
async function printWithRetries(printerId: string, print: () => Promise<void>, fallbackMessage: string) {
  for (let attempt = 1; ; attempt++) {
    try {
      await print()
      return await updatePrinterStatus(printerId, true)
    } catch (error) {
      await updatePrinterStatus(printerId, false)
      if (attempt === ATTEMPTS) throw error instanceof Error ? error : new Error(fallbackMessage)
      await pause(retryWait(attempt))
    }
  }
}

export async function printNetworkEscpos(
  printer: NetworkPrinter,
  text: string,
  overrides?: Partial<PrintConfig>,
) {
  if (!printer.ipAddress || !printer.port)
    throw new Error('Network printer IP address and port are required.')
  const payload = preparePayloadForPrinter(printer, text)
  await printWithRetries(
    printer.id,
    () =>
      printTcp(printer.ipAddress, parseInt(printer.port, 10), payload, getPrinterConfig(printer, overrides)),
    'Failed to print to network printer after retries.',
  )
}

export const printBluetoothClassicEscpos = (address: string, text: string): Promise<void> =>
  BluetoothDeviceService.writeToDevice(address, text)

async function tryDirectWrite(printer: BluetoothPrinter, payload: string): Promise<boolean> {
  try {
    await printBluetoothClassicEscpos(printer.bluetoothAddress, toBluetoothClassicPayload(payload))
  } catch (error) {
    console.warn('[ThermalPrinter] Direct Bluetooth write failed:', error)
    return false
  }
  await updatePrinterStatus(printer.id, true)
  return true
}

/** A direct write where the printer is known to take one, then the bridge, then a last direct write. */
export async function printBluetoothEscpos(
  printer: BluetoothPrinter,
  text: string,
  overrides?: Partial<PrintConfig>,
): Promise<void> {
  if (!printer.bluetoothAddress) throw new Error('Bluetooth printer address is missing.')
  const payload = preparePayloadForPrinter(printer, text)
  const isClassic = printer.transportType !== 'BLE' || isGprinter(printer)
  if (isClassic && (await tryDirectWrite(printer, payload))) return
  try {
    await printWithRetries(
      printer.id,
      () => printBluetooth(printer.bluetoothAddress, payload, getPrinterConfig(printer, overrides)),
      'Failed to print to bluetooth printer after retries.',
    )
  } catch (error) {
    if (!(await tryDirectWrite(printer, payload))) throw error
  }
}
