import { pickFile, readFileBytes } from '@/services/platform/device/files'
import { MIME_TYPES, type ReadCell, readWorkbook } from '@/services/platform/workbook'
import type { PickedFile } from '@/types/files'
import { readCsv } from '@/utils/csv'
import { decodeText } from '@/utils/decode-text'
import { forEachInSlices } from '@/utils/in-slices'

import { findColumnProblem, isTemplateColumn } from './columns'
import { type ImportRow, learnStyle, type MappedRow, mapRow, rowName } from './row-mapping'

/** A file is parsed in one go and in memory. */
const MOST_MEGABYTES = 5
/** As many items as the register is made for. */
const MOST_ROWS = 10_000

/** The second is what many Android versions call a CSV file, the others what spreadsheets save with tabs. */
const TEXT_TYPES = [MIME_TYPES.csv, 'text/comma-separated-values', 'text/tab-separated-values', 'text/plain']

export const pickImportFile = () => pickFile([...TEXT_TYPES, 'application/vnd.ms-excel', MIME_TYPES.xlsx])

interface Line {
  cells: ReadCell[]
  isTorn?: boolean
}

interface Table {
  lines: Line[]
  /** Of a text file. */
  separator?: string
}

const isValue = (cell: ReadCell) => (cell ?? '') !== ''
const hasValues = ({ cells, isTorn }: Line) => isTorn || cells.some(isValue)

function refuseHuge(bytes = 0) {
  if (bytes <= MOST_MEGABYTES * 2 ** 20) return
  throw new Error(`The selected file is larger than ${MOST_MEGABYTES} MB. Split it into smaller files.`)
}

/** By the first bytes of XLSX, old and new XLS, and XLS written as XML or HTML: file names often mislead. */
const isWorkbook = ([first = 0, second = 0]: Uint8Array) =>
  /^(PK|\xd0\xcf|\t[\0\x02\x04\x08]|<)/.test(String.fromCharCode(first, second))

async function readTable({ uri, size }: PickedFile): Promise<Table> {
  refuseHuge(size)
  const bytes = await readFileBytes(uri)
  refuseHuge(bytes.length)
  try {
    if (isWorkbook(bytes)) {
      return { lines: (await readWorkbook(bytes)).map((cells) => ({ cells })).filter(hasValues) }
    }
    const { lines, separator } = readCsv(decodeText(bytes))
    return { lines: lines.slice(0, lines.map(hasValues).lastIndexOf(true) + 1), separator }
  } catch (error) {
    console.error('[ItemImport] The file could not be parsed:', error)
    throw new Error('The selected file could not be read. Save it as CSV or Excel (.xlsx) and try again.')
  }
}

/** Why the cells of a text line do not belong to the columns in which they stand. */
function findShift({ cells, isTorn }: Line, columns: string[], width: number, separator: string) {
  const swallowsLine = cells.some(
    (cell, index) =>
      columns[index] !== 'item_description' &&
      /[\r\n]/.test(String(cell)) &&
      String(cell).includes(separator),
  )
  if (isTorn || swallowsLine) return 'A quote is not closed'
  if (cells.length > width || cells.slice(columns.length).some(isValue)) return 'More cells than columns'
  return undefined
}

/** Every row of the file as an item or a failure. Throws, in words for the user, unless one of them is an item. */
export async function readImportFile(file: PickedFile, userId: string) {
  const { lines: allLines, separator } = await readTable(file)
  const [header, ...lines] = allLines
  if (!header || lines.length === 0) throw new Error('The selected file contains no item rows.')
  if (header.isTorn) throw new Error('A quote in the first line of the selected file is not closed.')
  const columns = header.cells.map((cell) => String(cell ?? '').trim())
  const problem = findColumnProblem(columns)
  if (problem) throw new Error(`${problem} Download a template to see the format.`)
  if (lines.length > MOST_ROWS) {
    const most = MOST_ROWS.toLocaleString('en')
    throw new Error(`The selected file has more than ${most} rows. Split it into smaller files.`)
  }

  // Some programs end each line with a separator, but for the header.
  const whole = lines.filter((line) => hasValues(line) && !line.isTorn)
  const shortest = Math.min(...whole.map(({ cells }) => cells.length))
  const width = Math.max(columns.length, shortest)
  const shifts = lines.map((line) => separator && findShift(line, columns, width, separator))
  const rows = lines.map(({ cells }, index): ImportRow => {
    const named = shifts[index] ? [] : cells.map((cell, column) => [columns[column] ?? '', cell] as const)
    return Object.fromEntries(named.filter(([column]) => isTemplateColumn(column)))
  })
  const style = learnStyle(rows, separator)

  const mapped: MappedRow[] = []
  await forEachInSlices(rows, (row, index) => {
    const shift = shifts[index]
    mapped.push(
      shift
        ? { failure: { name: rowName(index), reason: shift, isUnread: true } }
        : mapRow(row, index, userId, style),
    )
  })
  const first = mapped[0]?.failure
  if (first && !mapped.some(({ item }) => item)) {
    throw new Error(`No row of the selected file can be imported.\n${first.name}: ${first.reason}`)
  }
  return { rows: mapped, unreadColumns: columns.filter((column) => column && !isTemplateColumn(column)) }
}
