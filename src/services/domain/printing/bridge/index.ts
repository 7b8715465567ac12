import { sendOverTcp } from '@/services/platform/device/tcp'

import { BluetoothDeviceService } from '../bluetooth'
import type { PrintConfig } from '../types'
import { renderMarkup, toSingleBytes } from './markup'

const CUT = '\x1dV\x01'
const MM_PER_INCH = 25.4
const KNOCK_MS = 3000

/** ESC J feeds at most 255 dots at a time. */
function feed(dots: number): string {
  if (!(dots > 0)) return ''
  const step = Math.min(dots, 255)
  return `\x1bJ${String.fromCharCode(step)}${feed(dots - step)}`
}

/** All that a printer is sent for a text, one character per byte. Long lines are left to the printer to wrap. */
export function toPrinterBytes(
  text: string,
  { autoCut = true, mmFeedPaper = 20, printerDpi = 203 }: Partial<PrintConfig> = {},
): string {
  const dots = Math.round((mmFeedPaper * printerDpi) / MM_PER_INCH)
  return toSingleBytes(renderMarkup(text)) + feed(dots) + (autoCut ? CUT : '')
}

/** One attempt. */
export async function printTcp(host: string, port: number, text: string, config: Partial<PrintConfig> = {}) {
  const isPort = Number.isInteger(port) && port > 0 && port <= 65535
  if (!host || !isPort) throw new Error('Network printer IP address and port are required.')
  await sendOverTcp({ host, port, timeout: config.timeout ?? 30_000 }, toPrinterBytes(text, config))
}

/** Opens a connection and closes it again: nothing is printed. */
export const answersOverTcp = (host: string, port: number): Promise<boolean> =>
  printTcp(host, port, '', { autoCut: false, mmFeedPaper: 0, timeout: KNOCK_MS }).then(
    () => true,
    () => false,
  )

/** One attempt. */
export const printBluetooth = (address: string, text: string, config?: Partial<PrintConfig>) =>
  BluetoothDeviceService.writeOnce(address, toPrinterBytes(text, config))
