import { ESCPOSCommands } from '@/services/domain/printing/escpos-commands'
import { printable } from '@/services/domain/printing/printable-text'
import { numberFormat } from '@/utils/number-format'
import { toNumeric } from '@/utils/numbers'

const WIDTH = 42
const SHORTEST_LABEL = 8

export const SEPARATOR = '-'.repeat(WIDTH)

/** What has no ASCII form is dropped; `printable` then disarms what would pass for the printer's markup. */
function sanitizeThermalText(text: string): string {
  const ascii = text.normalize('NFKD').replace(/[^ -~]/g, '')
  return printable(ascii.replace(/ +/g, ' ').trim())
}

function truncate(text: string, length: number): string {
  const folded = sanitizeThermalText(text)
  return folded.length > length ? `${folded.slice(0, length - 1).trimEnd()}.` : folded
}

export function center(text: string): string {
  const line = truncate(text, WIDTH)
  return ' '.repeat(Math.floor((WIDTH - line.length) / 2)) + line
}

/** The label gives way. The value is never cut: the printer wraps a line that it makes too long. */
export function pair(label: string, value: string | number): string {
  const right = sanitizeThermalText(String(value))
  const left = truncate(label, Math.max(SHORTEST_LABEL, WIDTH - right.length - 1))
  return ESCPOSCommands.padLine(left, right, WIDTH)
}

const FULL_LINE = new RegExp(`\\S.{0,${WIDTH - 1}}(?= |$)|\\S{${WIDTH}}`, 'g')

/** A sentence, broken between its words. */
export const wrap = (text: string): string[] => sanitizeThermalText(text).match(FULL_LINE) ?? []

export type Money = (amount: number) => string

/** In the device's locale unless one is given, but never with digits or a minus sign that folding would drop. */
export function moneyIn(currencyCode: string, locale?: string): Money {
  const letters = sanitizeThermalText(currencyCode).replace(/[^a-z]/gi, '')
  const code = letters.toUpperCase() || 'USD'
  const digits = numberFormat({ maximumFractionDigits: 2, numberingSystem: 'latn' }, locale)
  return (amount) => `${code} ${digits.format(toNumeric(amount)).replace('\u2212', '-')}`
}
