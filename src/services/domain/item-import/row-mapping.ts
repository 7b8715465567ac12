import type { VariationInput } from '@/services/domain/pos-service/variations'
import type { Cell } from '@/services/platform/workbook'
import { parseAmount } from '@/utils/amount'
import { messageOf } from '@/utils/errors'

import { TRACK_STOCK } from './template'

/** The cells of a line by the names of their columns. */
export type ImportRow = Record<string, Cell>

export interface RowFailure {
  name: string
  reason: string
}

export type ImportedItem = NonNullable<ReturnType<typeof mapRowToItem>>

export type MappedRow = { item: ImportedItem; failure?: never } | { item?: never; failure: RowFailure }

const textOf = (cell: Cell) => String(cell ?? '').trim() || undefined
const isEmpty = (cell: Cell) => textOf(cell) === undefined
const isFilled = (cell: Cell) => Boolean(cell) && !isEmpty(cell)
const numberOf = (cell: Cell) => (typeof cell === 'number' ? cell : parseAmount(String(cell)))
const stockOf = (cell: Cell) => Math.max(0, numberOf(cell) ?? 0)
const tracksStock = (cell: Cell) => isEmpty(cell) || textOf(cell)?.toLowerCase() === 'true'

function priceIn(row: ImportRow, column: string): number | undefined {
  if (!isFilled(row[column])) return undefined
  const price = numberOf(row[column])
  if (price === null) throw new Error(`${column} is not a number: ${row[column]}`)
  if (price < 0) throw new Error(`${column} is negative: ${row[column]}`)
  // As many digits as a spreadsheet shows: its formula 1100 * 1.1 is stored as 1210.0000000000002.
  return Number(price.toPrecision(15))
}

/** Those that have a name or a price, rising. */
function variationNumbersIn(row: ImportRow): number[] {
  const named = new Set(Object.keys(row).map((column) => Number(/^variation_(\d+)_/.exec(column)?.[1])))
  return [...named]
    .filter((number) => number >= 1)
    .filter(
      (number) => isFilled(row[`variation_${number}_name`]) || !isEmpty(row[`variation_${number}_price`]),
    )
    .sort((one, other) => one - other)
}

function toVariation(row: ImportRow, number: number, is_default: boolean): VariationInput {
  const cell = (field: string) => row[`variation_${number}_${field}`]
  return {
    name: isFilled(cell('name')) ? String(cell('name')) : `Variation ${number}`,
    price: priceIn(row, `variation_${number}_price`) ?? 0,
    barcode: isFilled(cell('barcode')) ? textOf(cell('barcode')) : undefined,
    stock_quantity: isEmpty(cell('stock_quantity')) ? undefined : stockOf(cell('stock_quantity')),
    track_stock: tracksStock(cell(TRACK_STOCK)),
    is_default,
  }
}

/** Null without a name. Throws at a price that cannot be charged. */
export function mapRowToItem(row: ImportRow, userId: string) {
  if (!isFilled(row.item_name)) return null
  const variations = variationNumbersIn(row).map((number, index) => toVariation(row, number, index === 0))
  return {
    name: String(row.item_name).trim(),
    description: textOf(row.item_description),
    price: priceIn(row, 'item_price') ?? variations[0]?.price ?? 0,
    barcode: textOf(row.item_barcode),
    stock_quantity: stockOf(row.item_stock_quantity),
    track_stock: tracksStock(row[`item_${TRACK_STOCK}`]),
    categoryName: textOf(row.item_category),
    departmentName: textOf(row.item_department),
    is_active: true,
    user_id: userId,
    variations,
  }
}

/** `index` counts the rows below the header from 0. */
export function mapRow(row: ImportRow, index: number, userId: string): MappedRow {
  try {
    const item = mapRowToItem(row, userId)
    return item ? { item } : { failure: { name: `Row ${index + 2}`, reason: 'Missing item name' } }
  } catch (error) {
    return { failure: { name: String(row.item_name).trim(), reason: messageOf(error) } }
  }
}
