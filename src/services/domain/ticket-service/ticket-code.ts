const prefixOf = (text: string | null | undefined) =>
  (text ?? '')
    .replace(/[^a-z0-9]/gi, '')
    .slice(0, 3)
    .toUpperCase()

const digitsOf = (ticketId: string) => ticketId.replace(/-/g, '').toUpperCase()

/** The first of the places (a location's name, its id, "ONL") that has a letter or digit gives the prefix. */
export const makeTicketCode = (ticketId: string, ...places: (string | null | undefined)[]): string =>
  (places.map(prefixOf).find(Boolean) ?? 'LOC') + digitsOf(ticketId)

/** Short enough to be called across a kitchen: ABC9F2. */
export function formatTicketCodeForDisplay(
  code: string | null | undefined,
  ticketId?: string | null,
  prefix = 'LOC',
): string {
  const text = (code ?? '').trim().replace(/^#/, '')
  if (!text) return prefix + (digitsOf(ticketId ?? '').slice(0, 3) || '???')
  const short = /^([a-z0-9]{1,3}[0-9a-f]{3})[0-9a-f]{29}$/i.exec(text)?.[1]
  return short?.toUpperCase() ?? text
}

/** What people call a ticket: its name, or else the code that its card shows. */
export const ticketNameOf = ({
  id,
  ticket_name,
  ticket_code,
}: {
  id: string | null
  ticket_name?: string | null
  ticket_code?: string | null
}): string => ticket_name || formatTicketCodeForDisplay(ticket_code, id)
