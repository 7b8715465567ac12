import { pickFile, readFileBytes } from '@/services/platform/device/files'
import { type Cell, MIME_TYPES, readCsv, readWorkbook } from '@/services/platform/workbook'
import type { PickedFile } from '@/types/files'
import { forEachInSlices } from '@/utils/in-slices'

import { type MappedRow, mapRow } from './row-mapping'

/** A file is parsed in one go and in memory. */
const MOST_MEGABYTES = 5
/** As many items as the register is made for. */
const MOST_ROWS = 10_000

/** The second is what many Android versions call a CSV file. */
export const pickImportFile = () =>
  pickFile([MIME_TYPES.csv, 'text/comma-separated-values', 'application/vnd.ms-excel', MIME_TYPES.xlsx])

const hasValues = (line: Cell[]) => line.some((cell) => (cell ?? '') !== '')

function refuseHuge(bytes = 0) {
  if (bytes <= MOST_MEGABYTES * 2 ** 20) return
  throw new Error(`The selected file is larger than ${MOST_MEGABYTES} MB. Split it into smaller files.`)
}

async function readLines({ uri, name, size }: PickedFile): Promise<Cell[][]> {
  refuseHuge(size)
  const bytes = await readFileBytes(uri)
  refuseHuge(bytes.length)
  try {
    if (!/\.csv$/i.test(name)) return (await readWorkbook(bytes)).filter(hasValues)
    const lines = await readCsv(bytes)
    return lines.slice(0, lines.map(hasValues).lastIndexOf(true) + 1)
  } catch (error) {
    console.error('[ItemImport] The file could not be parsed:', error)
    throw new Error('The selected file could not be read. Save it as CSV or Excel (.xlsx) and try again.')
  }
}

/** Every row of the file as an item or a failure. Throws, in words for the user, unless one of them is an item. */
export async function readImportFile(file: PickedFile, userId: string): Promise<MappedRow[]> {
  const [header = [], ...lines] = await readLines(file)
  const columns = header.map((cell) => String(cell ?? '').trim())
  if (lines.length === 0) throw new Error('The selected file contains no item rows.')
  if (!columns.includes('item_name')) {
    throw new Error('The selected file has no "item_name" column. Download a template to see the format.')
  }
  if (lines.length > MOST_ROWS) {
    const most = MOST_ROWS.toLocaleString('en')
    throw new Error(`The selected file has more than ${most} rows. Split it into smaller files.`)
  }

  const rows: MappedRow[] = []
  await forEachInSlices(lines, (line, index) => {
    const cells = line.flatMap((cell, column) => (columns[column] ? [[columns[column], cell] as const] : []))
    rows.push(mapRow(Object.fromEntries(cells), index, userId))
  })
  const first = rows[0]?.failure
  if (first && !rows.some(({ item }) => item)) {
    throw new Error(`No row of the selected file can be imported.\n${first.name}: ${first.reason}`)
  }
  return rows
}
