const named = (words: string, departments: readonly string[], ticketName?: string): string =>
  [
    words,
    ticketName ? ` "${ticketName}"` : '',
    departments.length > 0 ? ` (${departments.join(', ')})` : '',
  ].join('')

/** For the cashier, who has to tell these departments by word of mouth. The name is for one who has moved on. */
export const describePrintFailure = (departments: readonly string[], ticketName?: string): string =>
  named('Failed to print ticket', departments, ticketName)

interface Unprinted {
  status: 'failed' | 'waiting'
  departments: readonly string[]
  message: string
}

/** One that waits needs a look at the printer, and nobody's word. */
export const describeUnprinted = (
  { status, departments, message }: Unprinted,
  ticketName?: string,
): string =>
  status === 'failed'
    ? describePrintFailure(departments, ticketName)
    : `${named('Not printed yet: ticket', departments, ticketName)}. ${message}.`
