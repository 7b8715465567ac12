import { numberFormat } from './number-format'
import { withoutNoise } from './numbers'

export const DEFAULT_CURRENCY_CODE = 'USD'
export const DEFAULT_CURRENCY_SYMBOL = '$'

export interface MoneyOptions {
  showSymbol?: boolean
  decimalPlaces?: number
}

export interface Currency {
  code: string
  symbol: string
}

type Amount = number | null | undefined

const isAmount = (amount: Amount): amount is number => typeof amount === 'number' && !Number.isNaN(amount)

/** Compare and divide amounts in whole cents. With fractions a cent gets lost here and there. */
export const toCents = (amount: number): number => Math.round(withoutNoise(amount * 100))

/** Halves go up. */
export const roundToCents = (amount: number): number => toCents(amount) / 100

/** Phones pay whole units. Never more than the amount. */
export const toWholeUnits = (amount: number): number => Math.floor(roundToCents(amount))

/** Rounds to whole cents that add up to the total. Missing cents go to the amounts that lost most by rounding. */
export function shareOutCents(amounts: readonly number[], total: number): number[] {
  const exact = amounts.map((amount) => withoutNoise(amount * 100))
  const cents = exact.map(Math.floor)
  const missing = toCents(total) - cents.reduce((sum, part) => sum + part, 0)
  const byLoss = exact.map((_, index) => index).sort((a, b) => (exact[b]! % 1) - (exact[a]! % 1))
  if (missing < 0) byLoss.reverse()
  for (const index of byLoss.slice(0, Math.abs(missing))) cents[index]! += Math.sign(missing)
  return cents.map((part) => part / 100)
}

function formatNumber(
  amount: number,
  decimalPlaces: number,
  style: Intl.NumberFormatOptions,
  locale?: string,
) {
  const digits = { minimumFractionDigits: decimalPlaces, maximumFractionDigits: decimalPlaces }
  // A sum of fractions may be -1e-15, which would show as "-0.00".
  const settled = Math.abs(amount) < 0.5 * 10 ** -decimalPlaces ? 0 : amount
  return numberFormat({ ...style, ...digits }, locale).format(settled)
}

/** The same on every device, with the symbol always in front: $1,234.50. */
export function plainMoney(amount: Amount, symbol: string, options: MoneyOptions = {}): string {
  const { showSymbol = true, decimalPlaces = 2 } = options
  const shownSymbol = showSymbol ? symbol || DEFAULT_CURRENCY_SYMBOL : ''
  return shownSymbol + (isAmount(amount) ? formatNumber(amount, decimalPlaces, {}, 'en-US') : '0.00')
}

/** In the format of the device's locale. */
export function localeMoney(amount: Amount, { code, symbol }: Currency, options: MoneyOptions = {}): string {
  const { showSymbol = true, decimalPlaces = 2 } = options
  if (!isAmount(amount)) return plainMoney(amount, symbol, options)
  const currency = code || DEFAULT_CURRENCY_CODE
  try {
    return formatNumber(amount, decimalPlaces, showSymbol ? { style: 'currency', currency } : {})
  } catch (error) {
    console.warn(`Currency formatting failed for code ${currency}`, error)
    return plainMoney(amount, symbol, options)
  }
}
