/** How a number is shown: 1,234.50 or 1,234. Its value stays exact. */
export type NumberFormat = 'amount' | 'count'

export interface Sheet {
  /** At most 31 characters, without \ / ? * [ ] : and not used by another sheet. */
  name: string
  rows: readonly (readonly (string | number | boolean | Date | null | undefined)[])[]
  /** The format of a cell, by line and column from 0. Without it numbers are shown as they are. */
  formatOf?: (line: number, column: number) => NumberFormat
}
