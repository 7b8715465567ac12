import type { CellObject, ParsingOptions } from '@e965/xlsx'

import type { Cell } from '@/utils/csv'

export type { Cell }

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

/** The value of a failed formula is the number of its error, which would pass for an amount. */
const valueOf = (cell?: CellObject): Cell => (cell?.t === 'e' ? '#ERROR' : (cell?.v as Cell))

/** Goes by the cells that are there: the size that a sheet claims may be a billion of them. */
async function readRows(content: string | Uint8Array, options: ParsingOptions): Promise<Cell[][]> {
  const { read } = await loadLibrary()
  const plain = { cellText: false, cellHTML: false, cellFormula: false }
  // Without `raw`, the text "007" of a CSV file would become 7.
  const { Sheets, SheetNames } = read(content, { ...options, ...plain, sheets: 0, dense: true, raw: true })
  const rows: (CellObject[] | undefined)[] = Sheets[SheetNames[0] ?? '']?.['!data'] ?? []
  return Array.from(rows, (row = []) => row.map(valueOf))
}

/** The first sheet of an XLSX or XLS file from A1, with typed values. Throws when the file is broken. */
export const readWorkbook = (bytes: Uint8Array): Promise<Cell[][]> => readRows(bytes, { type: 'array' })

/** UTF-8, every cell as its text. Where the comma is the decimal sign, spreadsheets separate by ";". */
export function readCsv(bytes: Uint8Array): Promise<Cell[][]> {
  const text = new TextDecoder().decode(bytes).replace(/^\ufeff/, '')
  return readRows(text, { type: 'string', FS: /[,;\t]/.exec(text)?.[0] ?? ',' })
}

/** An XLSX file. */
export async function writeWorkbook(sheets: readonly Sheet[]): Promise<Uint8Array> {
  const { utils, write } = await loadLibrary()
  const book = utils.book_new()
  for (const { name, rows } of sheets)
    utils.book_append_sheet(book, utils.aoa_to_sheet(rows as Cell[][]), name)
  return new Uint8Array(write(book, { type: 'array', bookType: 'xlsx', compression: true }))
}
