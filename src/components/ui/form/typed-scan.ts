import { isRetailCode } from '@/services/domain/pos-service/barcodes'

interface Key {
  key: string
  /** The field's text when it came. */
  before: string
  /** Milliseconds since the key before it. */
  gap: number
}

/** What was typed into a field without a long pause, key by key. */
export interface TypedKeys {
  keys: Key[]
  text: string
  at: number
  /** Enter came after them. */
  isEnded: boolean
}

/** Between two keys of one code, where a cheap tablet draws a large form after each. */
export const LONGEST_GAP_MS = 500
/** On the average. Nobody types so fast for long. */
const SCANNER_GAP_MS = 120

/** The text by which `to` is longer than `from`. Null if they also differ in another place. */
function addedTo(from: string, to: string): string | null {
  let start = 0
  while (start < from.length && from[start] === to[start]) start++
  const added = to.slice(start, start + to.length - from.length)
  return added && from.slice(start) === to.slice(start + added.length) ? added : null
}

/** `fieldText` may lack a key that the field has refused. It is a part of the code all the same. */
export function addKey(
  typed: TypedKeys | null,
  fieldText: string,
  text: string,
  at: number,
): TypedKeys | null {
  const last = typed && at - typed.at <= LONGEST_GAP_MS ? typed : null
  // What was selected gives way to the first key.
  const added =
    (last && addedTo(last.text, text)) ?? addedTo(fieldText, text) ?? (text.length === 1 ? text : null)
  if (!added || (!last && added.length > 1)) return null
  // A busy device reports several keys at once.
  const reported = [...added.trimEnd()].map((key, place) => ({
    key,
    before: fieldText,
    gap: last && place === 0 ? at - last.at : 0,
  }))
  return { keys: [...(last?.keys ?? []), ...reported], text, at, isEnded: added.endsWith('\n') }
}

interface FieldUse {
  /** Eight digits must come as quickly as from a scanner: one typed price in ten has a right check digit. */
  isForNumbers?: boolean
  /** Nobody types a barcode there, but amounts and phone numbers: a code has to be long, quick and ended by Enter. */
  isForOtherThings?: boolean
}

const textOf = (keys: readonly Key[]) => keys.map(({ key }) => key).join('')

/** A price typed just before a scan is no part of the code: the longest pause lies between them. */
function withoutTyped(keys: Key[]): Key[] {
  if (isRetailCode(textOf(keys))) return keys
  const gaps = keys.slice(1).map(({ gap }) => gap)
  const pause = Math.max(...gaps)
  const scanned = keys.slice(gaps.indexOf(pause) + 1)
  const isApart = pause > SCANNER_GAP_MS && scanned.length >= 12 && isRetailCode(textOf(scanned))
  return isApart ? scanned : keys
}

/** The code that a scanner has typed, whole, and the field's text without it. */
export function findScan(
  { keys, isEnded }: TypedKeys,
  { isForNumbers, isForOtherThings }: FieldUse = {},
): { before: string; code: string } | null {
  const [possibleCode = ''] = /[A-Z\d]*$/.exec(textOf(keys)) ?? []
  if (!possibleCode) return null
  const codeKeys = withoutTyped(keys.slice(-possibleCode.length))
  const code = textOf(codeKeys)
  const [first, ...others] = codeKeys
  if (!first) return null
  const time = others.reduce((sum, { gap }) => sum + gap, 0)
  const isQuick =
    code.length >= (isEnded && !isForOtherThings ? 6 : 8) && time <= others.length * SCANNER_GAP_MS
  const isCertain = isRetailCode(code) && !(isForNumbers && code.length === 8)
  const isScan = isForOtherThings ? isQuick && isEnded : isQuick || isCertain
  return isScan ? { before: first.before, code } : null
}
