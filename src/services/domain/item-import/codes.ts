/** EAN-8, UPC-A, EAN-13 and GTIN-14, whose last digit proves the others. */
function isRetailCode(code: string): boolean {
  if (!/^(\d{8}|\d{12,14})$/.test(code)) return false
  const sum = Array.from(code)
    .reverse()
    .reduce((total, digit, index) => total + Number(digit) * (index % 2 === 0 ? 1 : 3), 0)
  return sum % 10 === 0
}

/** What is written where there is no code. */
const NO_CODE = /^(0+|[-–—./_]+|n\/?a|none)$/i
const SCIENTIFIC = /^\d([.,]\d+)?E\+\d+$/i
/** A spreadsheet takes a code for a number, and a number has no leading zeros. */
const SHORTENED = /^\d{10,11}$/
/** More digits than a spreadsheet keeps of a number. */
const TOO_LONG = 1e15

export type CodeReader = (cell: unknown) => string | undefined

function readCode(cell: unknown): string | undefined {
  const text = String(cell).trim()
  if (NO_CODE.test(text)) return undefined
  if (SCIENTIFIC.test(text) || (typeof cell === 'number' && cell >= TOO_LONG)) {
    throw new Error('has lost digits')
  }
  // As a number with decimals, or in groups as it is printed below the bars: a scanner reads the digits alone.
  const whole = text.replace(/^(\d+)[.,]0{1,2}$/, '$1')
  const digits = whole.replace(/[\s.,'’-]/g, '')
  return isRetailCode(digits) ? digits : whole
}

/** Learns from all barcodes of a file whether the short ones have lost zeros. The reader throws what is wrong. */
export function learnCodes(cells: readonly unknown[]): CodeReader {
  const short = cells.map((cell) => String(cell).trim()).filter((text) => SHORTENED.test(text))
  const restore = (code: string) => code.padStart(12, '0')
  const haveLostZeros = short.every((code) => isRetailCode(restore(code)))
  return (cell) => {
    const code = readCode(cell)
    return code && haveLostZeros && SHORTENED.test(code) ? restore(code) : code
  }
}
