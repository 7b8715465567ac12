import { countries } from '@/constants/countries'

// A file is written by one program or one hand: how some of its numbers are written tells how to read the others.

const SIGNS = ['.', ','] as const

type DecimalSign = (typeof SIGNS)[number]

/** "T.Shs." is as good as "tshs". */
const nameOf = (word: string) => word.replace(/[.\s]/g, '').toLowerCase()

/** Shillings are written in more ways than one: "Tshs 1,500/=". */
const SHILLINGS = ['', 't', 'k', 'u'].flatMap((country) => [`${country}sh`, `${country}shs`])

const CURRENCIES = new Set([
  ...countries.flatMap((country) => [nameOf(country.currency_code), nameOf(country.currency_symbol)]),
  '',
  '/=',
  '/-',
  '=',
  '=/',
  'shilling',
  'shillings',
  ...SHILLINGS,
])

/** In "Sh.500" and "S/.500" the point belongs to the word, in "$.50" to the number. */
const ABBREVIATION = /^(\D*\p{L}\D*[.,])(?=\d)/u

const PATTERNS: Record<DecimalSign, RegExp> = {
  // Lakhs are grouped by two digits.
  '.': /^-?(\d*|[1-9]\d{0,2}(,\d{2,3})*,\d{3})(\.\d*)?$/,
  ',': /^-?(\d*|[1-9]\d{0,2}(\.\d{3})+)(,\d*)?$/,
}

const SPACED = /^-?\d{1,3}([\s'’]\d{3})+([.,]\d*)?$/

/** The number in the text, without its currency and without signs that can only separate thousands. */
function digitsIn(text: string): string | null {
  const spaced = text.trim().replace(ABBREVIATION, '$1 ')
  const [, before = '', number, after = ''] = /^(\D*?)(-?[.,]?\d(?:.*\d)?[.,]?)(\D*)$/.exec(spaced) ?? []
  if (!number || ![before, after].every((word) => CURRENCIES.has(nameOf(word)))) return null
  return SPACED.test(number) ? number.replace(/[\s'’]/g, '') : number
}

function readWith(sign: DecimalSign, digits: string): number | null {
  if (!PATTERNS[sign].test(digits)) return null
  return Number(digits.replaceAll(sign === '.' ? ',' : '.', '').replace(',', '.'))
}

/** The sign that begins the decimals, if only one can. */
function findSign(digits: string): DecimalSign | undefined {
  const [sign, other] = SIGNS.filter((one) => readWith(one, digits) !== null)
  return other ? undefined : sign
}

/** One "15,00" among many "1,500" is a slip: taken for a proof, it would divide all others by 1000. */
function findProven(numbers: readonly string[]): DecimalSign[] {
  const found = numbers.map(findSign)
  return SIGNS.filter((sign) => {
    const hasThousandths = (digits: string) => digits.at(-4) === sign
    const proofs = numbers.filter((_, index) => found[index] === sign)
    return proofs.some(hasThousandths) || proofs.length >= Math.max(1, numbers.filter(hasThousandths).length)
  })
}

export type AmountReader = (text: string) => number

/**
 * Learns from all numbers of a file which sign begins their decimals. Without a proof, "1,500" is 1500, as everywhere
 * on the register. But a `separator` ";" comes from countries with a decimal comma. The reader throws what is wrong.
 */
export function learnAmounts(texts: readonly string[], separator?: string): AmountReader {
  const proven = findProven(texts.flatMap((text) => digitsIn(text) ?? []))
  const signs = proven.length === 1 ? proven : SIGNS
  return (text) => {
    const digits = digitsIn(text)
    if (digits === null) throw new Error('is not a number')
    const own = findSign(digits)
    if (own && !proven.includes(own)) throw new Error('is written unlike the others')
    const readings = new Set(signs.flatMap((sign) => readWith(sign, digits) ?? []))
    const [reading, other] = readings
    if (reading === undefined) throw new Error('is not a number')
    const isOwnStyle = proven.length === 0 && separator !== ';' && digits.includes(',')
    if (other === undefined || isOwnStyle) return reading
    throw new Error(`can be ${reading} or ${other}`)
  }
}
