import { changeRecord } from '@/services/domain/shared/change-record'
import { supabase } from '@/services/platform/supabase'
import type { Location, LocationChanges } from '@/types/location'
import { changesBetween, type Edit } from '@/utils/changes'
import { logFailure } from '@/utils/errors'

import {
  clearDefaultMarks,
  LocationService,
  ownTimezone,
  locationFieldsOf,
  type PlaceOfBusiness,
} from './index'

export const updateLocation = (
  locationId: string,
  edit: Edit<LocationChanges>,
  userId: string,
): Promise<Location> =>
  logFailure('Failed to update location:', async () => {
    if (edit.changed.is_default) await clearDefaultMarks(userId, locationId)
    await supabase
      .from('pos_locations')
      .update({ report_timezone: ownTimezone() })
      .eq('id', locationId)
      .is('report_timezone', null)
      .throwOnError()
    return (await changeRecord('pos_locations', locationId, edit)).record
  })

/** For a business that was just set up: an earlier start may have created its location without an address. */
export async function createFirstLocation(userId: string, profile: PlaceOfBusiness): Promise<Location> {
  const found = await LocationService.getOrCreateDefaultLocation(userId, profile)
  const edit = changesBetween<LocationChanges>(found, locationFieldsOf(profile))
  return Object.keys(edit.changed).length > 0 ? updateLocation(found.id, edit, userId) : found
}
