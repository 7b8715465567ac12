const CODE_LENGTH = 6

export const EMPTY_CODE: string[] = Array.from({ length: CODE_LENGTH }, () => '')

/** The cells after one of them has got this text, and the cell that is next. A pasted code fills them all. */
export function enterCode(cells: string[], index: number, text: string): { cells: string[]; next: number } {
  const entered = text.replace(/\s/g, '')
  // The cell already had a character: the new one stands before or behind it.
  const isOvertyped = entered.length === 2 || entered.length === CODE_LENGTH + 1
  const typed = isOvertyped ? entered.replace(cells[index]!, '') : entered
  if (!typed) return { cells: cells.map((cell, at) => (at === index ? '' : cell)), next: index }
  const start = typed.length >= CODE_LENGTH ? 0 : index
  return {
    cells: cells.map((cell, at) => typed[at - start] ?? cell),
    next: Math.min(start + typed.length, CODE_LENGTH - 1),
  }
}
