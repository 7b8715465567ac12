import { ESCPOSCommands } from '@/services/domain/printing/escpos-commands'
import { LINE_WIDTH } from '@/services/domain/printing/layouts/formats'
import { printable } from '@/services/domain/printing/printable-text'
import { numberFormat } from '@/utils/number-format'
import { toNumeric } from '@/utils/numbers'

const SHORTEST_LABEL = 8

/** What has no ASCII form is dropped; `printable` then disarms what would pass for the printer's markup. */
function sanitizeThermalText(text: string): string {
  const ascii = text.normalize('NFKD').replace(/[^ -~]/g, '')
  return printable(ascii.replace(/ +/g, ' ').trim())
}

function truncate(text: string, length: number): string {
  const folded = sanitizeThermalText(text)
  return folded.length > length ? `${folded.slice(0, length - 1).trimEnd()}.` : folded
}

/** How a line of so many characters is filled. */
export function linesOf(width = LINE_WIDTH) {
  const fullLine = new RegExp(`\\S.{0,${width - 1}}(?= |$)|\\S{${width}}`, 'g')
  return {
    separator: '-'.repeat(width),
    center(text: string): string {
      const line = truncate(text, width)
      return ' '.repeat(Math.floor((width - line.length) / 2)) + line
    },
    /** The label gives way. The value is never cut: the printer wraps a line that it makes too long. */
    pair(label: string, value: string | number): string {
      const right = sanitizeThermalText(String(value))
      const left = truncate(label, Math.max(SHORTEST_LABEL, width - right.length - 1))
      return ESCPOSCommands.padLine(left, right, width)
    },
    /** A sentence, broken between its words. */
    wrap: (text: string): string[] => sanitizeThermalText(text).match(fullLine) ?? [],
  }
}

export type Lines = ReturnType<typeof linesOf>

export type Money = (amount: number) => string

/** By default in the device's locale, but always with digits and a minus sign that the printer has. */
export function moneyIn(currencyCode: string, locale?: string): Money {
  const letters = sanitizeThermalText(currencyCode).replace(/[^a-z]/gi, '')
  const code = letters.toUpperCase() || 'USD'
  const digits = numberFormat({ maximumFractionDigits: 2, numberingSystem: 'latn' }, locale)
  return (amount) => `${code} ${digits.format(toNumeric(amount)).replace('\u2212', '-')}`
}
