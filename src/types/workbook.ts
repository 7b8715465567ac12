/** How a number is shown: 1,234.50 or 1,234. Its value stays exact. */
export type NumberFormat = 'amount' | 'count'

export interface Sheet {
  /** At most 31 characters, none of \ / ? * [ ] : and unlike the other sheets' names. */
  name: string
  rows: readonly (readonly (string | number | boolean | Date | null | undefined)[])[]
  /** Of the number in a line and a column, both from 0. Without it numbers stand as they are. */
  formatOf?: (line: number, column: number) => NumberFormat
}
