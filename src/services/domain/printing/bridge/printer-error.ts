/**
 * Why a text did not print, in words that follow the printer's name.
 * - "busy": not reached, but it may be in a moment.
 * - "absent" and "unready": nothing of the text was sent.
 * - "unclear": some or all of it may be on paper.
 */
export class PrinterError extends Error {
  constructor(
    message: string,
    readonly kind: 'busy' | 'absent' | 'unready' | 'unclear',
    cause?: unknown,
  ) {
    super(message, { cause })
  }
}

/** Thrown by `onSending`, by a caller who no longer wants the text. It says nothing of the printer. */
export class PrintWithdrawn extends Error {}

export const isUnclear = (error: unknown): boolean =>
  error instanceof PrinterError && error.kind === 'unclear'

export const isBusy = (error: unknown): boolean => error instanceof PrinterError && error.kind === 'busy'

export const isAbsent = (error: unknown): boolean => error instanceof PrinterError && error.kind === 'absent'
