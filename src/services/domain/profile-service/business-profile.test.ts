/*
 * Checks with small tables of cases when a profile counts as complete and which business types
 * keep tickets.
 */
import type { BusinessProfile } from '@/types/profile'

import { isProfileComplete, isRestaurantLike } from './business-profile'

/**
 * A complete profile with a physical location; a case overrides just the field it is about. The
 * second address line is null here, so it is not required.
 */
const aProfile = (over: Partial<BusinessProfile> = {}): BusinessProfile => ({
  id: 'a1b2',
  username: 'Olive Okoro',
  mobile_number: '712345678',
  business_name: 'Olive Kitchen',
  business_logo_path: null,
  business_type: 'Restaurant',
  location_type: 'Physical location',
  address_line_1: '1 Market Street',
  address_line_2: null,
  postal_code: '11101',
  city: 'Arusha',
  country_id: 'TZ',
  created_at: null,
  updated_at: null,
  ...over,
})

/**
 * Mixes null and an empty string, because both count as not filled in.
 */
const withoutAddress = { address_line_1: null, city: '', postal_code: null }

test.each([
  { why: 'everything is filled in', profile: aProfile(), complete: true },
  { why: 'there is none', profile: null, complete: false },
  { why: 'a country is missing', profile: aProfile({ country_id: null }), complete: false },
  { why: 'a shop has no city', profile: aProfile({ city: '' }), complete: false },
  {
    why: 'a mobile business needs no address',
    profile: aProfile({ location_type: 'Mobile location', ...withoutAddress }),
    complete: true,
  },
])('isProfileComplete is $complete when $why', ({ profile, complete }) => {
  expect(isProfileComplete(profile)).toBe(complete)
})

// Case and surrounding spaces do not matter, and a missing type counts as no restaurant.
test.each([
  [' Restaurant ', true],
  ['Fast food', true],
  ['FAST-FOOD', true],
  ['fastfood', true],
  ['Retail', false],
  [null, false],
])('a business of type %j keeps tickets: %s', (business_type, expected) => {
  expect(isRestaurantLike({ business_type })).toBe(expected)
})
