import { messageOf } from '@/utils/errors'

const named = (words: string, departments: readonly string[], ticketName?: string): string =>
  [
    words,
    ticketName ? ` "${ticketName}"` : '',
    departments.length > 0 ? ` (${departments.join(', ')})` : '',
  ].join('')

/** For the cashier, who tells these departments by word of mouth. With the ticket's name if another one is in sight. */
export const describePrintFailure = (departments: readonly string[], ticketName?: string): string =>
  named('Failed to print ticket', departments, ticketName)

interface Unprinted {
  status: 'failed' | 'waiting'
  departments: readonly string[]
  message: string
}

/** A ticket that waits prints by itself: the cashier has to look after the printer, and to tell nobody. */
export const describeUnprinted = (
  { status, departments, message }: Unprinted,
  ticketName?: string,
): string =>
  status === 'failed'
    ? describePrintFailure(departments, ticketName)
    : `${named('Not printed yet: ticket', departments, ticketName)}. ${message}.`

/** For a print that throws. */
export const failedPrint = (logLine: string) => (error: unknown) => {
  console.error(logLine, error)
  return { status: 'failed', departments: [], message: messageOf(error) } satisfies Unprinted
}
