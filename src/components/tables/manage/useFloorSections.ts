import type { QueryState } from '@/components/ui/list/QueryView'
import { useFloors } from '@/hooks/queries/useFloors'
import { useTables } from '@/hooks/queries/useTables'
import type { Floor, Table } from '@/types/table'

import { tablesOn, UNASSIGNED } from '../table-rules'

export interface FloorWithTables {
  id: string
  /** Left out for the tables that stand on none. */
  floor?: Floor
  tables: Table[]
}

function toSections(floors: readonly Floor[], tables: readonly Table[]): FloorWithTables[] {
  const unassigned = tablesOn(UNASSIGNED, tables)
  return [
    ...floors.map((floor) => ({ id: floor.id, floor, tables: tablesOn(floor.id, tables) })),
    ...(unassigned.length > 0 ? [{ id: UNASSIGNED, tables: unassigned }] : []),
  ]
}

/** Both lists as one query: a floor whose tables could not be read must not look empty. */
export function useFloorSections(): QueryState<FloorWithTables[]> {
  const floors = useFloors()
  const tables = useTables()
  return {
    data: floors.data && tables.data && toSections(floors.data, tables.data),
    isPending: floors.isPending || tables.isPending,
    isError: floors.isError || tables.isError,
    error: floors.error ?? tables.error,
    refetch: () => Promise.all([floors.refetch(), tables.refetch()]),
  }
}
