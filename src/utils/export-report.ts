import { format } from 'date-fns/format'

import type { ReportSheet } from '@/types/report'
import type { Sheet } from '@/types/workbook'

import { type Cell, writeCsv } from './csv'
import { roundToCents } from './money'
import { withoutNoise } from './numbers'

/** Without it, a spreadsheet does not read the file as UTF-8. */
const BYTE_ORDER_MARK = '\ufeff'
const FORMULA_START = /^(?:[\t\r]|\s*[=+\-@])/
const SHEET_NAME_LENGTH = 31

export const exportTimestamp = (date = new Date()): string => format(date, 'yyyy-MM-dd_HHmm')

export const sanitizeFileName = (name: string): string => name.replace(/[^A-Za-z0-9-]+/g, '_')

/** CSV has no types: a customer who calls himself "=…" would run as a formula in the owner's spreadsheet. */
function escapeCsvValue(cell: Cell | Date): Cell {
  if (cell instanceof Date) return format(cell, 'yyyy-MM-dd HH:mm')
  return typeof cell === 'string' && FORMULA_START.test(cell) ? `'${cell}` : cell
}

export const rowsToCsv = (rows: ReportSheet['rows']): string =>
  writeCsv(rows.map((row) => row.map(escapeCsvValue)))

/** Counts stand in columns or lines of their own. All other numbers are money. */
const isCount = ({ rows, counts = [] }: ReportSheet, line: number, column: number): boolean =>
  [rows[0]?.[column], rows[line]?.[0]].some((title) => counts.includes(String(title)))

/** A whole CSV file: each section under its name, with an empty line between two. */
export const sheetsToCsv = (sheets: readonly ReportSheet[]): string =>
  BYTE_ORDER_MARK +
  sheets
    .map((sheet) => {
      const rows = sheet.rows.map((row, line) =>
        row.map((cell, column) => {
          if (typeof cell !== 'number') return cell
          return isCount(sheet, line, column) ? withoutNoise(cell) : roundToCents(cell)
        }),
      )
      return rowsToCsv([[sheet.name], ...rows])
    })
    .join('\r\n\r\n')

function sanitizeSheetName(name: string, taken: Set<string>): string {
  const spaced = name.replace(/[\\/?*[\]:\s]+/g, ' ').trim()
  const cleaned = spaced.slice(0, SHEET_NAME_LENGTH) || 'Sheet'
  let chosen = cleaned
  for (let count = 2; taken.has(chosen.toLowerCase()); count++) {
    const suffix = ` ${count}`
    chosen = cleaned.slice(0, SHEET_NAME_LENGTH - suffix.length) + suffix
  }
  taken.add(chosen.toLowerCase())
  return chosen
}

/** The sections as a workbook accepts them: at least one, each with a valid name of its own. */
export function toWorksheets(sheets: readonly ReportSheet[]): Sheet[] {
  if (sheets.length === 0) return [{ name: 'Report', rows: [] }]
  const taken = new Set<string>()
  return sheets.map((sheet, index) => ({
    name: sanitizeSheetName(sheet.name || `Sheet ${index + 1}`, taken),
    rows: sheet.rows,
    formatOf: (line, column) => (isCount(sheet, line, column) ? 'count' : 'amount'),
  }))
}
