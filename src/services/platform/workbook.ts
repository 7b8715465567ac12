import type { CellObject } from '@e965/xlsx'

import type { Cell } from '@/utils/csv'

export type { Cell }

export type ReadCell = Cell | Date

export interface Sheet {
  /** At most 31 characters, none of \ / ? * [ ] : and unlike the other sheets' names. */
  name: string
  rows: readonly (readonly Cell[])[]
}

export const MIME_TYPES = {
  csv: 'text/csv',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
} as const

export type SheetFormat = keyof typeof MIME_TYPES

// Half a megabyte that most days never need.
const loadLibrary = () => import('@e965/xlsx')

function valueOf({ t, v, z }: CellObject = { t: 'z' }): ReadCell {
  // The value of a failed formula is the number of its error, which would pass for an amount.
  if (t === 'e') return '#ERROR'
  // A format of zeros shows the zeros that a barcode begins with.
  return Number.isInteger(v) && /^00+$/.test(String(z)) ? String(v).padStart(String(z).length, '0') : v
}

/**
 * The first sheet of an XLSX or XLS file from A1, with typed values. Throws when the file is broken. Goes by the cells
 * that are there: the size that a sheet claims may be a billion of them.
 */
export async function readWorkbook(bytes: Uint8Array): Promise<ReadCell[][]> {
  const { read } = await loadLibrary()
  const formats = { cellText: false, cellHTML: false, cellFormula: false, cellNF: true, cellDates: true }
  const { Sheets, SheetNames } = read(bytes, { type: 'array', ...formats, sheets: 0, dense: true, raw: true })
  const rows: (CellObject[] | undefined)[] = Sheets[SheetNames[0] ?? '']?.['!data'] ?? []
  return Array.from(rows, (row = []) => Array.from(row, valueOf))
}

/** An XLSX file. */
export async function writeWorkbook(sheets: readonly Sheet[]): Promise<Uint8Array> {
  const { utils, write } = await loadLibrary()
  const book = utils.book_new()
  for (const { name, rows } of sheets)
    utils.book_append_sheet(book, utils.aoa_to_sheet(rows as Cell[][]), name)
  return new Uint8Array(write(book, { type: 'array', bookType: 'xlsx', compression: true }))
}
