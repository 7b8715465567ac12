import { format } from 'date-fns/format'

import { useAppStore } from '@/store/useAppStore'
import { DEFAULT_CURRENCY_SYMBOL, plainMoney, toCents } from '@/utils/money'

import { printable } from '../printable-text'

export const LINE_WIDTH = 42

/** Cuts nothing: texts that do not fit make a longer line. */
export const padLine = (left: string, right: string, width = LINE_WIDTH): string =>
  left + ' '.repeat(Math.max(1, width - left.length - right.length)) + right

/** A symbol that the printer lacks gives way to the currency's code: "EUR25" rather than "?25". */
export function getDemoCurrencySymbol(): string {
  const { currencySymbol, currencyCode } = useAppStore.getState()
  const symbol = printable(currencySymbol || DEFAULT_CURRENCY_SYMBOL)
  return symbol.includes('?') ? printable(currencyCode) : symbol
}

/** "$4.50", but "$5": most prices in shillings have no cents, and paper is narrow. */
export function formatPrice(amount: number): string {
  const cents = toCents(amount) || 0
  return plainMoney(cents / 100, getDemoCurrencySymbol(), { decimalPlaces: cents % 100 === 0 ? 0 : 2 })
}

export const formatDemoAmount = (amount: number): string => getDemoCurrencySymbol() + amount.toFixed(2)

/** Printers know no other digits. */
const LATIN_DIGITS = { numberingSystem: 'latn' }

export const localeDate = (date: Date): string => printable(date.toLocaleDateString(undefined, LATIN_DIGITS))

export const localeTime = (date: Date): string =>
  printable(date.toLocaleTimeString(undefined, { ...LATIN_DIGITS, hour: '2-digit', minute: '2-digit' }))

export const footerTime = (date: Date): string => format(date, 'dd/MM/yyyy HH:mm')

export const ticketTime = (date: Date): string => `${format(date, 'dd/MM/yyyy')} ${localeTime(date)}`

/** A note tells the kitchen several things, parted by commas or line ends. */
export const notePieces = (note: string | null | undefined): string[] =>
  (note ?? '')
    .split(/[,\r\n]/)
    .map((piece) => printable(piece).trim())
    .filter(Boolean)
