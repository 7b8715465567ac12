import { isSecret } from './mask-secrets'
import { numberFormat } from './number-format'

/** A column as the staff knows it: "category_id" is "Category". */
export function labelOfField(column: string): string {
  const words = column.replace(/_id$/, '').replaceAll('_', ' ')
  return words.charAt(0).toUpperCase() + words.slice(1)
}

/** Null for a secret, and for what would tell nobody anything: ids, addresses and records. */
export function wordsOfValue(field: string, value: unknown): string | null {
  if (isSecret(field)) return null
  if (value == null || value === '') return 'empty'
  if (typeof value === 'boolean') return value ? 'on' : 'off'
  if (typeof value === 'number') return numberFormat({ maximumFractionDigits: 5 }).format(value)
  return typeof value === 'string' && !/^[\da-f]{8}-|:\/\//i.test(value) ? value : null
}
