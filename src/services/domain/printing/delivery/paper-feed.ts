import { hasCutCommand } from '../bridge'
import type { PrinterInput } from '../types'
import { isGprinter } from './config'

/** Empty lines after a text that has no cut, so that it can be torn off below its last line. */
export function withTailFeed(text: string, printer: PrinterInput = {}): string {
  if (hasCutCommand(text)) return text
  return (text.endsWith('\n') ? text : `${text}\n`) + '\n'.repeat(isGprinter(printer) ? 2 : 5)
}

export const compactPrinterFeed = (text: string): string =>
  text
    .replace(/^(?:\r?\n)+/, '')
    .replace(/^((?:\x1b@)+)(?:\r?\n)+/, '$1')
    .replace(/(?:\r?\n){3,}(?=\x1dV\x01)/g, '\n\n\n\n')
    .replace(/\x1bd[\x05-\x09](?=\x1dV)/g, '\x1bd\x04')
    .replace(/(?:\r?\n){4,}$/, '\n\n\n\n\n')

export const preparePayloadForPrinter = (printer: PrinterInput, text: string): string =>
  isGprinter(printer) ? compactPrinterFeed(text) : text
