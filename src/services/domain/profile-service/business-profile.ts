import type { BusinessProfile } from '@/types/profile'

const RESTAURANT_TYPES = ['restaurant', 'fast food', 'fast-food', 'fastfood']

/** Only these businesses keep tickets, tables and modifiers. */
export const isRestaurantLike = (profile: Pick<BusinessProfile, 'business_type'> | null): boolean =>
  RESTAURANT_TYPES.includes(profile?.business_type?.toLowerCase().trim() ?? '')

const REQUIRED = [
  'username',
  'mobile_number',
  'business_name',
  'business_type',
  'location_type',
  'country_id',
] as const
const ADDRESS = ['address_line_1', 'city', 'postal_code'] as const

/** Until it is, the profile wizard comes before the register. */
export function isProfileComplete(profile: BusinessProfile | null): boolean {
  if (!profile) return false
  const fields = profile.location_type === 'Physical location' ? [...REQUIRED, ...ADDRESS] : REQUIRED
  return fields.every((field) => Boolean(profile[field]))
}
