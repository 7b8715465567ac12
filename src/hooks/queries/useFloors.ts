/*
 * Reads the floors of a location and creates, changes and deletes them. A successful write
 * corrects the cached floor lists at once and names the whole floor family for a refresh. Deleting
 * reaches into the cached tables as well, because a table refers to its floor.
 */
import {
  createFloor,
  deleteFloor,
  getFloors,
  getFloorsWithCounts,
  updateFloor,
} from '@/services/domain/table-service/floors'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Floor, FloorWithCount, Table } from '@/types/table'

import { useCatalogScope } from './catalog-list'
import { useFloorPlanList } from './floor-plan-list'
import { changeRows, dropFromLists, showInLists } from './shown-lists'
import { type RecordEdit, useWrite } from './useWrite'

const { floors, tables } = queryKeys

interface FloorsOptions {
  includeInactive?: boolean
  /** Gives each floor its `tableCount`. */
  withCounts?: boolean
  locationId?: string | null
  enabled?: boolean
  /** For a screen that follows what other registers do. */
  refetchInterval?: number
}

export function useFloors(options: FloorsOptions = {}) {
  const { includeInactive = false, withCounts = false, enabled = true } = options
  const { locationId } = useCatalogScope(options.locationId)
  // Both flags are part of the key, so floors with counts and floors without them are cached
  // apart. The row type therefore leaves the count optional.
  return useFloorPlanList<Floor & Partial<FloorWithCount>>(
    floors.list({ includeInactive, withCounts, locationId }),
    () => (withCounts ? getFloorsWithCounts : getFloors)(includeInactive, locationId),
    enabled,
    options.refetchInterval,
  )
}

export const useCreateFloor = () =>
  useWrite({
    write: createFloor,
    onDone: (floor) => showInLists(floors.lists(), floor),
    refresh: [floors.all()],
    success: 'Floor created',
    failure: 'Failed to create floor',
  })

export const useUpdateFloor = () =>
  useWrite({
    write: ({ id, edit }: RecordEdit<typeof updateFloor>) => updateFloor(id, edit),
    isRepeatable: true,
    onDone(floor) {
      // Written even if this floor was never opened, so the next reader of its detail finds the
      // saved version.
      queryClient.setQueryData(floors.detail(floor.id), floor)
      showInLists(floors.lists(), floor)
    },
    refresh: [floors.all()],
    success: 'Floor updated',
    failure: 'Failed to update floor',
  })

export const useDeleteFloor = () =>
  useWrite({
    // A delete that fails half-way has moved the tables, too.
    write: (id: string) =>
      deleteFloor(id).finally(() => void queryClient.invalidateQueries({ queryKey: tables.all() })),
    isRepeatable: true,
    onDone(_, id) {
      dropFromLists(floors.lists(), id)
      // Tables outlive their floor. When floor A is deleted, a cached table with `floor_id` A gets
      // null, while a table of floor B is returned as the same object.
      changeRows<Table>(tables.lists(), (row) => (row.floor_id === id ? { ...row, floor_id: null } : row))
    },
    refresh: [floors.all()],
    success: 'Floor deleted',
    failure: 'Failed to delete floor',
  })
