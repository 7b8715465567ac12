import type { Location } from '@/types/location'
import type { BusinessProfile } from '@/types/profile'

const COUNTRY = 'United States'

export type LocationFormValues = ReturnType<typeof toLocationForm>

export const toLocationForm = (location: Partial<Location>) => ({
  business_name: location.business_name ?? '',
  nickname: location.nickname ?? '',
  description: location.description ?? '',
  address_line_1: location.address_line_1 ?? '',
  address_line_2: location.address_line_2 ?? '',
  city: location.city ?? '',
  state_province: location.state_province ?? '',
  postal_code: location.postal_code ?? '',
  country: location.country || COUNTRY,
  phone: location.phone ?? '',
  email: location.email ?? '',
  is_default: location.is_default ?? false,
  is_active: location.is_active ?? true,
})

export const toFields = (form: LocationFormValues) => ({ ...form, name: form.business_name })

/** A new location's first values, from its business. */
export const suggestLocation = (profile: BusinessProfile | null): Partial<Location> => ({
  business_name: profile?.business_name,
  address_line_1: profile?.address_line_1,
  address_line_2: profile?.address_line_2,
  city: profile?.city,
  postal_code: profile?.postal_code,
  phone: profile?.mobile_number,
})

/** Why the form cannot be saved yet. */
export function findMissing(businessName: string, nickname: string): string | null {
  if (!businessName.trim()) return 'Location business name is required'
  return nickname.trim() ? null : 'Location nickname is required'
}
