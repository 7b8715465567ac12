import type { PostgrestSingleResponse } from '@supabase/supabase-js'

import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import type { Location, NewLocation } from '@/types/location'
import type { BusinessProfile } from '@/types/profile'
import { logFailure } from '@/utils/errors'
import { createSingleFlight } from '@/utils/single-flight'

function dataOf<Data>(answer: PostgrestSingleResponse<Data>, failure: string): Data {
  if (!answer.error) return answer.data
  console.error(failure, answer.error)
  throw answer.error
}

const locationsOf = (userId: string) =>
  supabase.from('pos_locations').select('*').eq('user_id', userId).eq('is_active', true)

const now = () => new Date().toISOString()

/** Takes the mark from all locations but `exceptId`, which the caller marks next. */
export async function clearDefaultMarks(userId: string, exceptId?: string): Promise<void> {
  const marks = supabase.from('pos_locations').update({ is_default: false }).eq('user_id', userId)
  await (exceptId ? marks.neq('id', exceptId) : marks)
}

export type PlaceOfBusiness = Partial<
  Pick<
    BusinessProfile,
    | 'business_name'
    | 'location_type'
    | 'address_line_1'
    | 'address_line_2'
    | 'city'
    | 'postal_code'
    | 'country_id'
    | 'mobile_number'
  >
>

const describe = (locationType?: string | null) =>
  locationType === 'Physical location'
    ? 'Primary business location'
    : `Primary ${locationType?.toLowerCase() || 'location'}`

export const locationFieldsOf = (profile: PlaceOfBusiness | null) => ({
  name: profile?.business_name || 'Main Location',
  business_name: profile?.business_name || 'My Business',
  description: describe(profile?.location_type),
  address_line_1: profile?.address_line_1 || '',
  address_line_2: profile?.address_line_2 || '',
  city: profile?.city || '',
  postal_code: profile?.postal_code || '',
  country: profile?.country_id || '',
  phone: profile?.mobile_number || '',
})

const firstLocation = (profile: PlaceOfBusiness | null): NewLocation => ({
  ...locationFieldsOf(profile),
  nickname: 'Main',
  state_province: '',
  email: '',
  is_default: true,
  is_active: true,
})

/** The backend makes the mailed reports, and needs to know when a day begins at the shop. */
export const ownTimezone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

async function findOrCreateDefault(
  userId: string,
  loadedProfile: PlaceOfBusiness | null = null,
): Promise<Location> {
  const found = dataOf(
    await locationsOf(userId).order('is_default', { ascending: false }).limit(1).maybeSingle(),
    'Error fetching default location:',
  )
  if (found) return found
  const profile =
    loadedProfile ??
    dataOf(
      await supabase.from('profiles').select('*').eq('id', userId).maybeSingle(),
      'Error fetching profile:',
    )
  return LocationService.createLocation(firstLocation(profile), userId)
}

/** The start-up and a screen may both ask at once, which would create two default locations. */
const pendingDefaults = createSingleFlight<Location>()

/** The owner's places of business on the backend. Nothing of it works offline: the location store does. */
export const LocationService = {
  /** The default one first, then the oldest. */
  getLocations: (userId: string): Promise<Location[]> =>
    logFailure('Failed to get locations:', async () =>
      dataOf(
        await locationsOf(userId).order('is_default', { ascending: false }).order('created_at'),
        'Error fetching locations:',
      ),
    ),

  getLocationById: (locationId: string): Promise<Location> =>
    logFailure('Failed to get location:', async () =>
      dataOf(
        await supabase.from('pos_locations').select('*').eq('id', locationId).single(),
        'Error fetching location:',
      ),
    ),

  /** Pass an id, so that a second try after a lost answer does not create the location twice. */
  createLocation: (fields: NewLocation, userId: string): Promise<Location> =>
    logFailure('Failed to create location:', async () => {
      const [createdAt, id] = [now(), fields.id ?? randomUUID()]
      const own = { id, user_id: userId, created_at: createdAt, updated_at: createdAt }
      const row = { report_timezone: ownTimezone(), ...fields, ...own }
      const [answer] = await Promise.all([
        supabase.from('pos_locations').upsert(row).select().single(),
        fields.is_default && clearDefaultMarks(userId, id),
      ])
      return dataOf(answer, 'Error creating location:')
    }),

  /** Sales and reports still name it, so the row stays. */
  deleteLocation: (locationId: string): Promise<void> =>
    logFailure('Failed to delete location:', async () => {
      const row = { is_active: false, updated_at: now() }
      dataOf(
        await supabase.from('pos_locations').update(row).eq('id', locationId),
        'Error deleting location:',
      )
    }),

  /** Made from the business profile, which is read unless the caller has it. */
  getOrCreateDefaultLocation(userId: string, profile?: PlaceOfBusiness): Promise<Location> {
    return pendingDefaults.run(
      () =>
        logFailure('Failed to get or create default location:', () => findOrCreateDefault(userId, profile)),
      userId,
    )
  },

  setDefaultLocation: (locationId: string, userId: string): Promise<void> =>
    logFailure('Failed to set default location:', async () => {
      await clearDefaultMarks(userId, locationId)
      const row = { is_default: true, updated_at: now() }
      dataOf(
        await supabase.from('pos_locations').update(row).eq('id', locationId),
        'Error setting default location:',
      )
    }),

  /** Among the owner's active locations, but for the one that is being edited. */
  isNicknameUnique: (nickname: string, userId: string, editedId?: string): Promise<boolean> =>
    logFailure('Failed to check nickname uniqueness:', async () => {
      const namesakes = supabase
        .from('pos_locations')
        .select('id')
        .eq('user_id', userId)
        .eq('is_active', true)
        .eq('nickname', nickname)
      const found = dataOf(
        await (editedId ? namesakes.neq('id', editedId) : namesakes),
        'Error checking nickname uniqueness:',
      )
      return found.length === 0
    }),
}

export const locationService = LocationService
