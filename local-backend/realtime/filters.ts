export type Row = Record<string, unknown>

export interface Filter {
  column: string
  matches(row: Row): boolean
}

/** The condition of a feed, `column=eq.value`. Null when it is anything else. */
export function parseFilter(text: string): Filter | null {
  const [, column, value] = /^(\w+)=eq\.(.*)$/.exec(text) ?? []
  if (!column || value === undefined) return null
  return { column, matches: (row) => row[column] !== null && String(row[column]) === value }
}
