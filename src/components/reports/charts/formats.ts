import { numberFormat } from '@/utils/number-format'

const UNITS = [
  { size: 1e9, letter: 'B' },
  { size: 1e6, letter: 'M' },
  { size: 1e3, letter: 'K' },
]

/** "1.5K", "2.5M". Null for an amount below a thousand, which is written in full. */
export function abbreviated(amount: number): string | null {
  const unit = UNITS.find(({ size }) => amount >= size)
  if (!unit) return null
  const oneDecimal = numberFormat({ minimumFractionDigits: 1, maximumFractionDigits: 1 })
  return oneDecimal.format(amount / unit.size) + unit.letter
}

export const formatPercentage = (change: number): string =>
  Number.isFinite(change) ? `${change >= 0 ? '+' : '-'}${Math.abs(change).toFixed(1)}%` : ''
