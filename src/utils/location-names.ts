import type { Location } from '@/types/location'

export const addressOf = ({ address_line_1, city, state_province, postal_code }: Location): string | null =>
  address_line_1 || city
    ? [address_line_1, city, state_province, postal_code].filter(Boolean).join(', ')
    : null

/** The whole address, for receipts and bills. */
export const printedAddressOf = (location: Partial<Location> | null): string => {
  const { address_line_1, address_line_2, city, state_province, postal_code } = location ?? {}
  return [address_line_1, address_line_2, city, state_province, postal_code].filter(Boolean).join(', ')
}

const plain = (text: string | null) => text?.trim().toLowerCase()

/**
 * The location's name. If another location has the same, its nickname or address comes first, since a narrow line
 * cuts off the end.
 */
export function placeNameOf(location: Location, all: readonly Location[]): string {
  const { id, name } = location
  const namesakes = all.filter((other) => other.id !== id && plain(other.name) === plain(name))
  if (namesakes.length === 0) return name
  const details = [({ nickname }: Location) => nickname, addressOf]
  const tellsApart = details.find(
    (read) => read(location) && namesakes.every((other) => plain(read(other)) !== plain(read(location))),
  )
  return tellsApart ? `${tellsApart(location)} · ${name}` : name
}
