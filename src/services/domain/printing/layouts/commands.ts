// In a payload every character stands for one byte.

const ESC = '\x1b'
const GS = '\x1d'
const byte = String.fromCharCode

export const init = (): string => `${ESC}@`

export const align = (side: string): string =>
  `${ESC}a${byte(side === 'center' ? 1 : side === 'right' ? 2 : 0)}`

/** Whole multiples of the normal size. */
export const textSize = (width: number, height: number): string =>
  `${GS}!${byte((width - 1) * 16 + height - 1)}`

export const bold = (on: boolean): string => `${ESC}E${byte(on ? 1 : 0)}`

export const feed = (lines = 1): string => `${ESC}d${byte(lines)}`

/** Feeds to the cutting position first. */
export const cut = (): string => `${GS}VB\x00`

export const text = (content: string): string => content

export const newLine = (): string => '\n'

export const toBytes = (payload: string): Uint8Array =>
  Uint8Array.from(payload.split(''), (character) => character.charCodeAt(0))

export const KITCHEN_COMMANDS = {
  /** Also the way back to normal print. */
  INIT: init(),
  ALIGN_CENTER: align('center'),
  BOLD_ON: bold(true),
  SIZE_DOUBLE: textSize(2, 2),
  SIZE_WIDE: textSize(2, 1),
  COLOR_RED: `${ESC}r\x01`,
  /** Cuts where the paper stands. */
  PARTIAL_CUT: `${GS}V\x01`,
  DOTTED_RULE: '.'.repeat(42),
} as const

export const boldLine = (line: string): string => `${bold(true)}${line}\n${bold(false)}`

export const largeLine = (line: string): string =>
  `${bold(true)}${textSize(2, 2)}${line}\n${textSize(1, 1)}${bold(false)}`
