import type { VariationInput } from '@/services/domain/pos-service/variations'
import type { ReadCell } from '@/services/platform/workbook'
import { messageOf } from '@/utils/errors'
import { tidyName } from '@/utils/tidy-name'

import { type AmountReader, learnAmounts } from './amounts'
import { type CodeReader, learnCodes } from './codes'
import { TRACK_STOCK } from './template'

/** The cells of a line by the names of their columns. */
export type ImportRow = Record<string, ReadCell>

export interface RowFailure {
  name: string
  reason: string
  /** Nobody knows which item it means. */
  isUnread?: boolean
}

export type ImportedItem = NonNullable<ReturnType<typeof mapRowToItem>>

export type MappedRow = { item: ImportedItem; failure?: never } | { item?: never; failure: RowFailure }

/** How this file writes amounts and barcodes. */
export interface WrittenStyle {
  amount: AmountReader
  code: CodeReader
}

const textOf = (cell: ReadCell) => String(cell ?? '').trim() || undefined
const nameIn = (cell: ReadCell) => tidyName(String(cell ?? ''))
const isEmpty = (cell: ReadCell) => textOf(cell) === undefined
const isFilled = (cell: ReadCell) => Boolean(cell) && !isEmpty(cell)

/** Spreadsheets write their own words for true and false into a CSV file. */
const YES = 'true yes y 1 wahr ja vrai oui verdadero sí si verdadeiro sim vero sì waar ndiyo'.split(' ')
const NO = 'false no n 0 falsch nein faux non falso não onwaar nee hapana'.split(' ')

/** As much as the backend can store. */
const MOST_STOCK = 2 ** 31 - 1

const FAILED_FORMULA = /^(#{3,}|#[A-Z/\d]+[!?]|#N\/A|#NV|#ERROR|Err:\d+)$/

export function learnStyle(rows: readonly ImportRow[], separator?: string): WrittenStyle {
  const cellsIn = (columns: RegExp) =>
    rows.flatMap((row) => Object.keys(row).flatMap((column) => (columns.test(column) ? [row[column]] : [])))
  const numbers = cellsIn(/_(price|stock_quantity)$/).filter((cell) => typeof cell === 'string')
  return { amount: learnAmounts(numbers, separator), code: learnCodes(cellsIn(/_barcode$/)) }
}

/** Readers for the row's cells. Each gives undefined for an empty cell, and throws what is wrong with it. */
function openRow(row: ImportRow, { amount, code }: WrittenStyle) {
  function read<Value>(column: string, toValue: (cell: ReadCell) => Value): Value | undefined {
    if (isEmpty(row[column])) return undefined
    try {
      return toValue(row[column])
    } catch (error) {
      throw new Error(`${column} ${messageOf(error)}: ${String(row[column])}`)
    }
  }
  const numberOf = (cell: ReadCell) => (typeof cell === 'number' ? cell : amount(String(cell)))
  return {
    priceIn: (column: string) =>
      read(column, (cell) => {
        const price = numberOf(cell)
        if (price < 0) throw new Error('is negative')
        // As many digits as a spreadsheet shows: its formula 1100 * 1.1 is stored as 1210.0000000000002.
        return Number(price.toPrecision(15))
      }),
    stockIn: (column: string) =>
      read(column, (cell) => {
        const stock = numberOf(cell)
        if (!Number.isInteger(stock)) throw new Error('is not a whole number')
        if (stock > MOST_STOCK) throw new Error('is out of range')
        return Math.max(0, stock)
      }),
    codeIn: (column: string) => read(column, code),
    tracksStockIn: (column: string) =>
      read(column, (cell) => {
        const word = textOf(cell)!.toLowerCase()
        if (!YES.includes(word) && !NO.includes(word)) throw new Error('is neither true nor false')
        return YES.includes(word)
      }),
  }
}

/** The numbers of the variations that have a name, a price or a barcode, in order. */
function variationNumbersIn(row: ImportRow): number[] {
  const named = new Set(Object.keys(row).map((column) => Number(/^variation_(\d+)_/.exec(column)?.[1])))
  return [...named]
    .filter((number) => number >= 1)
    .filter(
      (number) =>
        isFilled(row[`variation_${number}_name`]) ||
        isFilled(row[`variation_${number}_barcode`]) ||
        !isEmpty(row[`variation_${number}_price`]),
    )
    .sort((one, other) => one - other)
}

function refuseSpoiled(row: ImportRow) {
  for (const [column, cell] of Object.entries(row)) {
    // Spreadsheets take "1.5" or "1/2" for a day.
    if (cell instanceof Date) throw new Error(`${column} is a date`)
    if (FAILED_FORMULA.test(String(cell))) throw new Error(`${column} is a failed formula: ${String(cell)}`)
  }
}

/** A scan finds neither of two variations with one code. */
function refuseSharedCode(variations: readonly VariationInput[]) {
  const codes = variations.flatMap(({ barcode }) => barcode ?? [])
  const shared = codes.find((code, index) => codes.indexOf(code) !== index)
  if (shared) throw new Error(`Two variations have the barcode ${shared}`)
}

/** Null without a name. Throws at what cannot be read, or in more than one way. */
export function mapRowToItem(row: ImportRow, userId: string, style = learnStyle([row])) {
  if (!isFilled(row.item_name)) return null
  refuseSpoiled(row)
  const { priceIn, stockIn, codeIn, tracksStockIn } = openRow(row, style)
  const ownPrice = priceIn('item_price')
  const variations = variationNumbersIn(row).map((number, index) => {
    const column = (field: string) => `variation_${number}_${field}`
    const price = priceIn(column('price'))
    if (price === undefined && ownPrice === undefined) throw new Error(`Missing ${column('price')}`)
    return {
      name: isFilled(row[column('name')]) ? nameIn(row[column('name')]) : `Variation ${number}`,
      price,
      barcode: codeIn(column('barcode')),
      stock_quantity: stockIn(column('stock_quantity')),
      track_stock: tracksStockIn(column(TRACK_STOCK)),
      is_default: index === 0,
    }
  })
  refuseSharedCode(variations)
  const price = ownPrice || (variations[0]?.price ?? ownPrice)
  if (price === undefined) throw new Error('Missing price')
  return {
    name: nameIn(row.item_name),
    description: textOf(row.item_description),
    price,
    barcode: codeIn('item_barcode'),
    stock_quantity: stockIn('item_stock_quantity'),
    track_stock: tracksStockIn(`item_${TRACK_STOCK}`),
    categoryName: nameIn(row.item_category) || undefined,
    departmentName: nameIn(row.item_department) || undefined,
    is_active: true,
    user_id: userId,
    variations,
  }
}

/** `index` counts the rows below the header from 0. */
export const rowName = (index: number) => `Row ${index + 2}`

export function mapRow(row: ImportRow, index: number, userId: string, style?: WrittenStyle): MappedRow {
  try {
    const item = mapRowToItem(row, userId, style)
    if (item) return { item }
    // A line of totals has no barcode.
    const isUnread = Object.keys(row).some((column) => column.endsWith('_barcode') && isFilled(row[column]))
    return { failure: { name: rowName(index), reason: 'Missing item name', isUnread } }
  } catch (error) {
    const reason = messageOf(error)
    const isUnread = row.item_name instanceof Date || FAILED_FORMULA.test(String(row.item_name))
    if (isUnread) return { failure: { name: rowName(index), reason, isUnread } }
    return { failure: { name: String(row.item_name).trim(), reason } }
  }
}
