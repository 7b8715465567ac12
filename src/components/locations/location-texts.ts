import type { Location } from '@/types/location'

/** A location that was not made on a register may have no nickname. */
export const nicknameOf = ({ nickname, name }: Location): string => nickname || name

/** Spaces count, unless there is nothing else. */
export function searchLocations(locations: Location[], text: string): Location[] {
  if (!text.trim()) return locations
  const wanted = text.toLowerCase()
  return locations.filter(({ nickname, business_name, city }) =>
    [nickname, business_name, city].some((field) => field?.toLowerCase().includes(wanted)),
  )
}
