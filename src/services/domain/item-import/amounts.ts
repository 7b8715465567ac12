import { countries } from '@/constants/countries'

// A file is written by one program or one hand: how some of its numbers are written tells how to read the others.

const SIGNS = ['.', ','] as const

type DecimalSign = (typeof SIGNS)[number]

/** The second are how shillings are written: "1,500/=". */
const CURRENCIES = new Set([
  ...countries.flatMap((country) => [country.currency_code, country.currency_symbol]),
  ...['', '/=', '/-'],
])

const PATTERNS: Record<DecimalSign, RegExp> = {
  // Lakhs are grouped by two digits.
  '.': /^-?(\d*|[1-9]\d{0,2}(,\d{2,3})*,\d{3})(\.\d*)?$/,
  ',': /^-?(\d*|[1-9]\d{0,2}(\.\d{3})+)(,\d*)?$/,
}

const SPACED = /^-?\d{1,3}([\s'’]\d{3})+([.,]\d*)?$/

/** The digits and their signs. A currency is no part of a number, nor is what can only separate thousands. */
function digitsIn(text: string): string | null {
  const [, before = '', number, after = ''] = /^(\D*?)(-?[.,]?\d(?:.*\d)?[.,]?)(\D*)$/.exec(text.trim()) ?? []
  if (!number || ![before, after].every((word) => CURRENCIES.has(word.trim()))) return null
  return SPACED.test(number) ? number.replace(/[\s'’]/g, '') : number
}

function readWith(sign: DecimalSign, digits: string): number | null {
  if (!PATTERNS[sign].test(digits)) return null
  return Number(digits.replaceAll(sign === '.' ? ',' : '.', '').replace(',', '.'))
}

export type AmountReader = (text: string) => number

/**
 * Learns from all numbers of a file which sign begins their decimals. Without a proof, "1,500" is what the register
 * itself means by it, unless `separator` is that of countries with a decimal comma. The reader throws what is wrong.
 */
export function learnAmounts(texts: readonly string[], separator?: string): AmountReader {
  const proofs = texts.flatMap((text) => {
    const digits = digitsIn(text)
    const fitting = digits === null ? [] : SIGNS.filter((sign) => readWith(sign, digits) !== null)
    return fitting.length === 1 ? fitting : []
  })
  const proven = SIGNS.filter((sign) => proofs.includes(sign))
  const signs = proven.length === 1 ? proven : SIGNS
  return (text) => {
    const digits = digitsIn(text)
    if (digits === null) throw new Error('is not a number')
    const readings = new Set(signs.flatMap((sign) => readWith(sign, digits) ?? []))
    const [reading, other] = readings
    if (reading === undefined) throw new Error('is not a number')
    const isOwnStyle = proven.length === 0 && separator !== ';' && digits.includes(',')
    if (other === undefined || isOwnStyle) return reading
    throw new Error(`can be ${reading} or ${other}`)
  }
}
