export type Cell = string | number | boolean | null | undefined

function toField(cell: Cell): string {
  const text = typeof cell === 'number' && !Number.isFinite(cell) ? '' : String(cell ?? '')
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

/** With CR LF between the rows, and no byte order mark. */
export const writeCsv = (rows: readonly (readonly Cell[])[]): string =>
  rows.map((row) => row.map(toField).join(',')).join('\r\n')

export interface CsvLine {
  cells: string[]
  /** A quote is missing, and so are the cells from there on. */
  isTorn: boolean
}

export interface CsvTable {
  lines: CsvLine[]
  separator: string
}

/** The index of the quote that closes a cell. A quote inside is doubled; any other one is a mistake. */
function findClosing(text: string, from: number, ends: RegExp): number | null {
  for (let at = text.indexOf('"', from); at >= 0; at = text.indexOf('"', at + 2)) {
    if (text[at + 1] !== '"') return at + 1 === text.length || ends.test(text[at + 1]!) ? at : null
  }
  return null
}

/** No value is converted. Where the comma is the decimal sign, spreadsheets separate by ";". */
export function readCsv(content: string): CsvTable {
  const separator = /[,;\t]/.exec(content)?.[0] ?? ','
  // Some programs write the separator in a line of its own.
  const text = content.replace(/^sep=.\r?\n/i, '')
  const ends = new RegExp(`[${separator}\r\n]`)
  const nextEnd = new RegExp(ends, 'g')
  const nextLine = /\r\n?|\n|$/g
  const findNext = (pattern: RegExp, from: number) => {
    pattern.lastIndex = from
    return pattern.exec(text)?.index ?? text.length
  }

  const lines: CsvLine[] = []
  let line: CsvLine = { cells: [], isTorn: false }
  for (let at = 0; at <= text.length;) {
    const isQuoted = text[at] === '"'
    const closing = isQuoted ? findClosing(text, at + 1, ends) : null
    line.isTorn = isQuoted && closing === null
    // Only the rest of this line is in doubt.
    const end = line.isTorn ? findNext(nextLine, at) : closing === null ? findNext(nextEnd, at) : closing + 1
    if (closing !== null) line.cells.push(text.slice(at + 1, closing).replaceAll('""', '"'))
    else if (!line.isTorn) line.cells.push(text.slice(at, end))
    at = end + (text.startsWith('\r\n', end) ? 2 : 1)
    if (text[end] === separator) continue
    lines.push(line)
    line = { cells: [], isTorn: false }
  }
  return { lines, separator }
}
