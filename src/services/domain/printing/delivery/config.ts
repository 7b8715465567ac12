import { hasGSeriesName, hasPrinterAddress } from '../bluetooth/devices'
import type { PrintConfig, PrinterInput } from '../types'

export const defaultConfig: Readonly<PrintConfig> = {
  autoCut: false,
  mmFeedPaper: 50,
  printerDpi: 203,
  printerWidthMM: 80,
  printerNbrCharactersPerLine: 42,
  timeout: 30_000,
}

export const getRomesonZJ80UBConfig = (): PrintConfig => ({ ...defaultConfig })

export const get58mmConfig = (): PrintConfig => ({
  ...defaultConfig,
  mmFeedPaper: 40,
  printerWidthMM: 58,
  printerNbrCharactersPerLine: 32,
})

const GPRINTER_NAMES = ['gprinter', 'g-printer', 'g printer', 'gp-', 'gp_', 'gp ', 'g_', 'g series']

const namesOf = ({ name = '', deviceName = '' }: PrinterInput) => `${name} ${deviceName}`.toLowerCase()

/** These models need far less paper fed to bring the last line past the cutter. */
export function isGprinter(printer: PrinterInput): boolean {
  const names = namesOf(printer)
  return (
    GPRINTER_NAMES.some((fragment) => names.includes(fragment)) ||
    hasGSeriesName(names) ||
    hasPrinterAddress(printer.bluetoothAddress)
  )
}

/** Printers are often named by their address, whose digits say nothing about the paper. */
const ADDRESSES = /\d+(\.\d+){3}(:\d+)?|([\da-f]{2}:)+[\da-f]{2}/g

/**
 * As in "GP-58" or "POS-5890", not as in "3582". What people have named the printer goes before its own name, which
 * nobody can change.
 */
const paperWidthOf = ({ name = '', deviceName = '' }: PrinterInput) =>
  [name, deviceName]
    .map((text) => /(?:^|\D)(58|80)/.exec(text.toLowerCase().replace(ADDRESSES, ''))?.[1])
    .find(Boolean)

/** Only the names tell how wide the paper is. */
export const getPrinterConfig = (printer: PrinterInput, overrides?: Partial<PrintConfig>): PrintConfig => ({
  ...(paperWidthOf(printer) === '58' ? get58mmConfig() : defaultConfig),
  ...(isGprinter(printer) && { mmFeedPaper: 14 }),
  ...overrides,
})
