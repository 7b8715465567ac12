import { isRetailCode } from '@/services/domain/pos-service/barcodes'

/** What is written where there is no code. */
const NO_CODE = /^(0+|[-–—./_]+|n\/?a|none)$/i
const SCIENTIFIC = /^\d([.,]\d+)?E\+\d+$/i
/** A code that was written so, and has become a number again. */
const ROUNDED = /^\d{7,8}0{5}$/
/** A spreadsheet takes a code for a number, and drops its leading zeros. */
const SHORTENED = /^\d{10,11}$/
/** More digits than a spreadsheet stores of a number. */
const TOO_LONG = 1e15

export type CodeReader = (cell: unknown) => string | undefined

/** A spreadsheet may show a code as a number with decimals. */
const wholeOf = (cell: unknown) =>
  String(cell)
    .trim()
    .replace(/^(\d+)[.,]0{1,2}$/, '$1')

function readCode(cell: unknown): string | undefined {
  const text = wholeOf(cell)
  if (NO_CODE.test(text)) return undefined
  // In groups, as it is printed below the bars: a scanner reads the digits alone.
  const digits = text.replace(/[\s.,'’-]/g, '')
  if (isRetailCode(digits)) return digits
  if (SCIENTIFIC.test(text) || ROUNDED.test(digits) || (typeof cell === 'number' && cell >= TOO_LONG)) {
    throw new Error('has lost digits, format it as text')
  }
  return text
}

/** Learns from all barcodes of a file whether the short ones have lost zeros. The reader throws what is wrong. */
export function learnCodes(cells: readonly unknown[]): CodeReader {
  const short = cells.map(wholeOf).filter((text) => SHORTENED.test(text))
  const restore = (code: string) => code.padStart(12, '0')
  const haveLostZeros = short.every((code) => isRetailCode(restore(code)))
  return (cell) => {
    const code = readCode(cell)
    return code && haveLostZeros && SHORTENED.test(code) ? restore(code) : code
  }
}
