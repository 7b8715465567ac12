import type { PrintConfig } from '../types'
import { INIT, renderMarkup, toSingleBytes } from './markup'

const CUT = '\x1dV\x01'
const MM_PER_INCH = 25.4

export const hasCutCommand = (text: string): boolean => text.includes(CUT) || text.includes('\x1dVB\x00')

/** ESC J feeds at most 255 dots at a time. */
function feed(dots: number): string {
  if (!(dots > 0)) return ''
  const step = Math.min(dots, 255)
  return `\x1bJ${String.fromCharCode(step)}${feed(dots - step)}`
}

/** What the job before has left switched on must not show in this one. */
export const withReset = (text: string): string => (text.startsWith(INIT) ? text : INIT + text)

/**
 * All bytes that a printer is sent for a text, as characters. A text that cuts by itself gets no feed after it, which
 * would only waste paper.
 */
export function toPrinterBytes(
  text: string,
  { autoCut = true, mmFeedPaper = 20, printerDpi = 203 }: Partial<PrintConfig> = {},
): string {
  const bytes = withReset(toSingleBytes(renderMarkup(text)))
  if (hasCutCommand(text)) return bytes
  return bytes + feed(Math.round((mmFeedPaper * printerDpi) / MM_PER_INCH)) + (autoCut ? CUT : '')
}
