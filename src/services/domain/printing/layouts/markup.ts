import { printable } from '../printable-text'
import { formatPrice, LINE_WIDTH, padLine } from './formats'

// Every text reaches a markup payload through these, so that none can be taken for a command or a tag.

/** What is not a text is an optional line that is left out. */
export type Line = string | false

export const BLANK = ''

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

/** What fills a line of so many characters. */
export function columnsOf(width: number = LINE_WIDTH) {
  const roomBeside = (amount: number) => Math.max(0, width - formatPrice(amount).length - 1)
  return {
    width,
    doubleRule: '='.repeat(width),
    rule: '-'.repeat(width),
    pad: (label: string, value: string): string => padLine(label, value, width),
    roomBeside,
    /** The label gives way to a long amount, so that the row stays one line. */
    priced: (label: string, amount: number): string =>
      padLine(clipped(label, roomBeside(amount)), formatPrice(amount), width),
  }
}

export type Columns = ReturnType<typeof columnsOf>

const TAGS = /^\[[LCR]\]|<[^>]*>/g

/** Broken between its words: a printer would break it anywhere. */
export function wrapped(line: string, width: number): string[] {
  if (line.replace(TAGS, '').length <= width) return [line]
  const [, tag = '', indent = '', text = ''] = /^(\[[LCR]\])?( *)(.*)$/.exec(line) ?? []
  const lines = ['']
  for (const word of text.split(' ')) {
    const longer = [lines.at(-1), word].filter(Boolean).join(' ')
    if ((indent + longer).replace(TAGS, '').length <= width) lines[lines.length - 1] = longer
    else lines.push(word)
  }
  return lines.filter(Boolean).map((part) => tag + indent + part)
}

export const toPayload = (lines: Line[], width: number = LINE_WIDTH): string =>
  lines
    .flatMap((line) => (line === false ? [] : wrapped(line, width)))
    .map((line) => `${line}\n`)
    .join('')
