import type { Scanner } from './scanner'

/** A column, or a place inside its JSON: `permissions->pos->>delete`. */
export interface Field {
  column: string
  path: { key: string; asText: boolean }[]
}

export function parseField(scanner: Scanner, column = scanner.name()): Field {
  const path: Field['path'] = []
  for (let arrow; (arrow = scanner.match(/->>?/y));) {
    path.push({ key: scanner.name(), asText: arrow[0] === '->>' })
  }
  return { column, path }
}
