import type { CellObject } from '@e965/xlsx'

import type { NumberFormat, Sheet } from '@/types/workbook'
import type { Cell } from '@/utils/csv'
import { numberFormat } from '@/utils/number-format'

export type { Cell }

export type ReadCell = Cell | Date

export const MIME_TYPES = {
  csv: 'text/csv',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
} as const

export type SheetFormat = keyof typeof MIME_TYPES

// Loaded when it is first needed: it is half a megabyte.
const loadLibrary = () => import('@e965/xlsx')
type Utils = Awaited<ReturnType<typeof loadLibrary>>['utils']

function valueOf({ t, v, z }: CellObject = { t: 'z' }): ReadCell {
  // A failed formula has the number of its error as its value, which would look like an amount.
  if (t === 'e') return '#ERROR'
  // A barcode such as 00123 is the number 123 in a format of zeros.
  return Number.isInteger(v) && /^00+$/.test(String(z)) ? String(v).padStart(String(z).length, '0') : v
}

/**
 * The first sheet of an XLSX or XLS file from A1, with typed values. Throws when the file is broken. It goes by the
 * cells that are there, since a sheet may claim a billion of them.
 */
export async function readWorkbook(bytes: Uint8Array): Promise<ReadCell[][]> {
  const { read } = await loadLibrary()
  const formats = { cellText: false, cellHTML: false, cellFormula: false, cellNF: true, cellDates: true }
  const { Sheets, SheetNames } = read(bytes, { type: 'array', ...formats, sheets: 0, dense: true, raw: true })
  const rows: (CellObject[] | undefined)[] = Sheets[SheetNames[0] ?? '']?.['!data'] ?? []
  return Array.from(rows, (row = []) => Array.from(row, valueOf))
}

const DAY_MS = 86_400_000
/** 1 January 1970 in a spreadsheet, which counts days. */
const FIRST_DAY = 25_569

/** A spreadsheet's times have no zone, so this writes what the device's clock shows. */
const toSerial = (date: Date): number =>
  (date.getTime() - date.getTimezoneOffset() * 60_000) / DAY_MS + FIRST_DAY

function patternOf(value: number, format: NumberFormat): string {
  if (format === 'amount') return '#,##0.00'
  return Number.isInteger(value) ? '#,##0' : 'General'
}

function toCell(value: Cell | Date, format?: NumberFormat): CellObject | Cell {
  if (value instanceof Date) return { t: 'n', v: toSerial(value), z: 'yyyy-mm-dd hh:mm' }
  if (typeof value !== 'number' || !Number.isFinite(value) || !format) return value
  return { t: 'n', v: value, z: patternOf(value, format) }
}

/** The least and the most width of a column, in characters. */
const NARROWEST = 8
const WIDEST = 60

/** How many characters the cell takes. */
function widthOf(value: Cell | Date, format?: NumberFormat): number {
  if (value instanceof Date) return 'yyyy-mm-dd hh:mm'.length
  if (typeof value !== 'number' || !format) return String(value ?? '').length
  const digits = { minimumFractionDigits: format === 'amount' ? 2 : 0, maximumFractionDigits: 3 }
  return numberFormat(digits, 'en-US').format(value).length
}

function toWorksheet({ aoa_to_sheet }: Utils, { rows, formatOf }: Sheet) {
  const sheet = aoa_to_sheet(
    rows.map((row, line) => row.map((cell, at) => toCell(cell, formatOf?.(line, at)))),
  )
  const widths: number[] = []
  rows.forEach((row, line) =>
    row.forEach((cell, at) => {
      widths[at] = Math.max(widths[at] ?? NARROWEST, widthOf(cell, formatOf?.(line, at)) + 2)
    }),
  )
  sheet['!cols'] = widths.map((width) => ({ wch: Math.min(width, WIDEST) }))
  return sheet
}

/** An XLSX file. */
export async function writeWorkbook(sheets: readonly Sheet[]): Promise<Uint8Array> {
  const { utils, write } = await loadLibrary()
  const book = utils.book_new()
  for (const sheet of sheets) utils.book_append_sheet(book, toWorksheet(utils, sheet), sheet.name)
  return new Uint8Array(write(book, { type: 'array', bookType: 'xlsx', compression: true }))
}
