export const INIT = '\x1b@'
const ALIGN = { L: '\x1ba\x00', C: '\x1ba\x01', R: '\x1ba\x02' }
const SPANS: Record<string, string> = {
  '<b>': '\x1bE\x01',
  '</b>': '\x1bE\x00',
  "<font size='big'>": '\x1d!\x11',
  '</font>': '\x1d!\x00',
}

export const containsThermalPrinterMarkup = (text: string): boolean => /\[[LCR]\]|<\/?b>|<\/?font/i.test(text)

/** A printer heeds an alignment only at the start of a line, and keeps it until the next one. */
const renderLine = (_match: string, tag: keyof typeof ALIGN, line: string) =>
  ALIGN[tag] + line + (tag !== 'L' && line.endsWith('\n') ? ALIGN.L : '')

/** Markup as ESC/POS. Command bytes pass through, and a text without markup is left as it is. */
export function renderMarkup(text: string): string {
  if (!containsThermalPrinterMarkup(text)) return text
  const aligned = text.replace(/^\[([LCR])\]([^\n]*\n?)/gm, renderLine)
  return INIT + aligned.replace(/<\/?b>|<\/?font[^>\n]*>/g, (tag) => SPANS[tag] ?? '')
}

/** The text without its markup, for a direct write. */
export function toBluetoothClassicPayload(text: string): string {
  if (!containsThermalPrinterMarkup(text)) return text
  return text.replace(/^\[[LCR]\]|<\/?(?:b|u|big|small)>|<\/?font[^>\n]*>/gm, '')
}

/** Cut down to its low byte, a letter above 255 could be a command: "ě" would be ESC. */
export const toSingleBytes = (text: string): string => text.replace(/[\u{100}-\u{10ffff}]/gu, '?')
