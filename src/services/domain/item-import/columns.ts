import { TEMPLATE_COLUMNS } from './template'

const PRICE = /^(item|variation_\d+)_price$/

/** The template's columns, and the same ones for further variations. */
export const isTemplateColumn = (column: string): boolean =>
  TEMPLATE_COLUMNS.includes(column.replace(/^variation_\d+_/, 'variation_1_'))

/** "Item Price" and "price" are meant for `item_price`. */
const meaningOf = (column: string) =>
  column
    .toLowerCase()
    .replace(/\(.*\)|[^a-z\d]/g, '')
    .replace(/^item/, '')

/** What a header lacks, or has twice. A column under another name would be lost without a word. */
export function findColumnProblem(columns: readonly string[]): string | null {
  const named = columns.filter(Boolean)
  const double = named.find((column, index) => isTemplateColumn(column) && named.indexOf(column) !== index)
  if (double) return `The selected file has two "${double}" columns.`

  const strangers = named.filter((column) => !isTemplateColumn(column)).map(meaningOf)
  const missing =
    (!named.includes('item_name') && 'item_name') ||
    (!named.some((column) => PRICE.test(column)) && 'item_price') ||
    TEMPLATE_COLUMNS.find((column) => !named.includes(column) && strangers.includes(meaningOf(column)))
  // In a file that is no table, one name may be endless.
  const present = named.join(', ').slice(0, 1000)
  return missing ? `The selected file has no "${missing}" column. It has: ${present}.` : null
}
