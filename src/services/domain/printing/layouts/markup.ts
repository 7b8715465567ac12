import { printable } from '../printable-text'
import { formatPrice, LINE_WIDTH, padLine } from './formats'

// Every text reaches a markup payload through these, so that none can be taken for a command or a tag.

/** What is not a text is an optional line that is left out. */
export type Line = string | false

export const BLANK = ''
export const DOUBLE_RULE = '='.repeat(LINE_WIDTH)
export const RULE = '-'.repeat(LINE_WIDTH)

export const left = (text: string): string => `[L]${printable(text)}`
export const centred = (text: string): string => `[C]${printable(text)}`
export const boldLeft = (text: string): string => `[L]<b>${printable(text)}</b>`
export const heading = (text: string): string => `[C]<b>${printable(text)}</b>`
export const bigHeading = (text: string): string => `[C]<font size='big'><b>${printable(text)}</b></font>`

/** "Label: value", when there is a value. */
export const labelled = (aligned: typeof left, label: string, value: string | null | undefined): Line =>
  !!value && aligned(`${label}: ${value}`)

/** Measured as it prints: making a text printable can change its length. */
export const clipped = (text: string, length: number): string => printable(text).slice(0, length)

export const priced = (label: string, amount: number): string =>
  padLine(printable(label), formatPrice(amount))

export const toPayload = (lines: Line[]): string =>
  lines.map((line) => (line === false ? '' : `${line}\n`)).join('')
