export type Cell = string | number | boolean | null | undefined

function toField(cell: Cell): string {
  const text = typeof cell === 'number' && !Number.isFinite(cell) ? '' : String(cell ?? '')
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

/** With CR LF between the rows, and no byte order mark. */
export const writeCsv = (rows: readonly (readonly Cell[])[]): string =>
  rows.map((row) => row.map(toField).join(',')).join('\r\n')
