import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { readAll, requireUserId } from '@/services/domain/shared/backend-reads'
import { changeRecord } from '@/services/domain/shared/change-record'
import { countCopies, toFilters } from '@/services/domain/shared/scope'
import { randomUUID } from '@/services/platform/device/random'
import { mayDeviceBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { Floor, FloorInput, FloorWithCount } from '@/types/table'
import type { Edit } from '@/utils/changes'

import { changeCopies, findNewRowScope, cacheWritten, listRecords, stamped } from './records'

export const getFloors = (includeInactive = false, locationId?: string | null): Promise<Floor[]> =>
  listRecords('floors', { includeInactive, locationId })

async function countTables(floorIds: string[], locationId?: string | null) {
  if (!(await mayDeviceBeOnline())) return countCopies('pos_tables', 'floor_id', {})
  const filters = toFilters({ locationId: locationId || getCurrentLocationId() })
  const tables = await readAll(() =>
    supabase.from('pos_tables').select('id, floor_id').match(filters).in('floor_id', floorIds),
  )
  return new Map(floorIds.map((id) => [id, tables.filter(({ floor_id }) => floor_id === id).length]))
}

export async function getFloorsWithCounts(
  includeInactive = false,
  locationId?: string | null,
): Promise<FloorWithCount[]> {
  const floors = await getFloors(includeInactive, locationId)
  if (floors.length === 0) return []
  const ids = floors.map(({ id }) => id)
  const counts = await countTables(ids, locationId).catch((error) => {
    console.error('Failed to compute floor table counts', error)
    return null
  })
  return floors.map((floor) => ({ ...floor, tableCount: counts?.get(floor.id) ?? 0 }))
}

export async function createFloor(input: FloorInput): Promise<Floor> {
  const { name, description = null, sort_order = 0 } = input
  const row = { id: input.id ?? randomUUID(), name, description, sort_order, ...(await findNewRowScope()) }
  return cacheWritten('floors', supabase.from('pos_floors').upsert(row).select().single())
}

export const updateFloor = async (id: string, edit: Edit<Floor>): Promise<Floor> =>
  (await changeRecord('pos_floors', id, edit)).record

/** Its tables go first: were the second step to fail, they would stand on a floor that no list shows. */
export async function deleteFloor(id: string): Promise<true> {
  const user_id = await requireUserId()
  const unassigned = await supabase
    .from('pos_tables')
    .update(stamped({ floor_id: null }))
    .match({ floor_id: id, user_id })
  if (unassigned.error) throw unassigned.error
  await changeCopies('UPDATE pos_tables SET floor_id = NULL WHERE floor_id = ?', id)

  const { error } = await supabase
    .from('pos_floors')
    .update(stamped({ is_active: false }))
    .match({ id, user_id })
  if (error) throw error
  await changeCopies('UPDATE pos_floors SET is_active = 0 WHERE id = ?', id)
  return true
}
