/** For the cashier, who has to tell these departments by word of mouth. The name is for one who has moved on. */
export const describePrintFailure = (departments: readonly string[], ticketName?: string): string =>
  [
    'Failed to print ticket',
    ticketName ? ` "${ticketName}"` : '',
    departments.length > 0 ? ` (${departments.join(', ')})` : '',
  ].join('')
