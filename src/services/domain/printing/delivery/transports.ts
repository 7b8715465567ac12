import { openTcp } from '@/services/platform/device/tcp'
import type { Wire } from '@/services/platform/device/wire'
import { messageOf } from '@/utils/errors'
import { pause } from '@/utils/time'

import { BluetoothDeviceService } from '../bluetooth'
import { outOfReach } from '../bluetooth/connections'
import { toPrinterBytes, withReset } from '../bridge'
import { toBluetoothClassicPayload, toSingleBytes } from '../bridge/markup'
import { updatePrinterStatus } from '../saved-printers'
import type { BluetoothPrinter, NetworkPrinter, PrintConfig } from '../types'
import { getPrinterConfig, isGprinter } from './config'
import {
  converse,
  createInbox,
  type Inbox,
  type PrinterHabits,
  type PrintHooks,
} from '../bridge/conversation'
import { preparePayloadForPrinter } from './paper-feed'
import { patience, startClock } from '../bridge/patience'
import { isAbsent, isBusy, PrinterError, PrintWithdrawn } from '../bridge/printer-error'

/** By the printer's id, since the start of the app. */
const habits = new Map<string, PrinterHabits>()

function habitsOf(printerId: string): PrinterHabits {
  const soFar = habits.get(printerId) ?? {}
  habits.set(printerId, soFar)
  return soFar
}

/** Another printer may have the address now: one that used to answer is asked as if it were new. */
export const forgetHabits = (printerId: string): void => void habits.delete(printerId)

/** The random share keeps two registers that met at one printer from meeting again. */
const retryWait = (failures: number) =>
  Math.min(patience.poll * 2 ** (failures - 1), 4000) + Math.floor(Math.random() * 300)

/** Stores the outcome as the printer's status. */
async function printWhenReady(printerId: string, print: () => Promise<void>, tries = 1): Promise<void> {
  const elapsed = startClock()
  for (let attempt = 1; ; attempt++) {
    try {
      await print()
      return await updatePrinterStatus(printerId, true)
    } catch (error) {
      if (isBusy(error) ? elapsed() < patience.busy : isAbsent(error) && attempt < tries) {
        await pause(retryWait(attempt))
        continue
      }
      await updatePrinterStatus(printerId, error instanceof PrintWithdrawn)
      throw error
    }
  }
}

// Network

async function overTcp<Result>(
  host: string,
  port: number,
  talk: (wire: Wire, inbox: Inbox) => Promise<Result>,
): Promise<Result> {
  const isPort = Number.isInteger(port) && port > 0 && port <= 65535
  if (!host || !isPort) throw new Error('Network printer IP address and port are required.')
  const inbox = createInbox()
  const wire = await openTcp({ host, port, timeout: patience.connect }, inbox).catch((error) => {
    // Most printers take one connection at a time.
    const isTaken = /refused|reset/i.test(messageOf(error))
    throw new PrinterError('cannot be reached', isTaken ? 'busy' : 'absent', error)
  })
  return talk(wire, inbox).finally(wire.close)
}

/** One attempt. */
export const printTcp = (
  { id, ipAddress, port }: Pick<NetworkPrinter, 'id' | 'ipAddress' | 'port'>,
  text: string,
  config: Partial<PrintConfig> = {},
  hooks?: PrintHooks,
) =>
  overTcp(ipAddress, parseInt(port, 10), (wire, inbox) =>
    converse(wire, inbox, toPrinterBytes(text, config), habitsOf(id), {
      holdFor: config.timeout,
      ...hooks,
    }),
  )

/** Opens a connection and closes it again: nothing is printed. */
export const answersOverTcp = (host: string, port: number): Promise<boolean> =>
  overTcp(host, port, async () => true).catch(() => false)

export async function printNetworkEscpos(
  printer: NetworkPrinter,
  text: string,
  overrides?: Partial<PrintConfig>,
  hooks?: PrintHooks,
): Promise<void> {
  if (!printer.ipAddress || !printer.port)
    throw new Error('Network printer IP address and port are required.')
  const payload = preparePayloadForPrinter(printer, text)
  const config = getPrinterConfig(printer, overrides)
  // It may be asleep. One that has failed before is probably off.
  const { tries = printer.isConnected ? 3 : 1 } = hooks ?? {}
  await printWhenReady(printer.id, () => printTcp(printer, payload, config, hooks), tries)
}

// Bluetooth

/**
 * Tries a direct write if the printer takes one, then the bridge, then a last direct write. Stops as soon as a try may
 * have printed, or has not found the printer.
 */
export async function printBluetoothEscpos(
  printer: BluetoothPrinter,
  text: string,
  overrides?: Partial<PrintConfig>,
  hooks?: PrintHooks,
): Promise<void> {
  const { id, bluetoothAddress } = printer
  if (!bluetoothAddress) throw new Error('Bluetooth printer address is missing.')
  const payload = preparePayloadForPrinter(printer, text)
  const config = getPrinterConfig(printer, overrides)
  const direct = withReset(toSingleBytes(toBluetoothClassicPayload(payload)))
  const bridged = toPrinterBytes(payload, config)
  const isClassic = printer.transportType !== 'BLE' || isGprinter(printer)
  const ways = [...(isClassic ? [direct] : []), bridged, bridged, bridged, direct]

  await printWhenReady(id, async () => {
    for (const [index, bytes] of ways.entries()) {
      try {
        return await BluetoothDeviceService.converse(bluetoothAddress, (wire, inbox) =>
          converse(wire, inbox, bytes, habitsOf(id), { holdFor: config.timeout, ...hooks }),
        )
      } catch (error) {
        // The printer's link had died unnoticed: the next way gets a new one.
        if (!isBusy(error)) throw error
        if (index === ways.length - 1) throw outOfReach(error)
        console.warn('[ThermalPrinter] Bluetooth write failed:', error)
      }
    }
  })
}
