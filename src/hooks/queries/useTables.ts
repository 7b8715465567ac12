import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'

import { useOnReconnect } from '@/hooks/useOnReconnect'
import { refreshTables } from '@/services/domain/cart/ticket-caches'
import {
  createTable,
  deleteTable,
  getTables,
  getTablesWithStatus,
  updateTable,
  updateTableStatus,
} from '@/services/domain/table-service/tables'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { ManualTableStatus, Table } from '@/types/table'

import { useCatalogScope } from './catalog-list'
import { useFloorPlanList } from './floor-plan-list'
import { changeRows, dropFromLists, showInLists } from './shown-lists'
import { useTicketsByStatus } from './useTickets'
import { type RecordEdit, useWrite } from './useWrite'

const { floors, tables } = queryKeys

interface Options {
  locationId?: string | null
  enabled?: boolean
}

/** With the status that is stored. */
export function useTables(options: Options & { includeInactive?: boolean; floorId?: string | null } = {}) {
  const { includeInactive = false, floorId, enabled = true } = options
  const { locationId } = useCatalogScope(options.locationId)
  return useFloorPlanList(
    tables.list({ includeInactive, floorId: floorId || 'all', locationId }),
    () => getTables(includeInactive, floorId, locationId),
    enabled,
  )
}

/** "occupied" where an open ticket sits, whichever register has saved it. Polled only with a `refetchInterval`. */
export function useTablesWithStatus(options: Options & { refetchInterval?: number } = {}) {
  const { enabled = true, refetchInterval = false } = options
  const { locationId } = useCatalogScope(options.locationId)
  // The tables' status comes from this device's copies of the open tickets, which this list keeps up to date.
  const { isPending } = useTicketsByStatus('active')
  const query = useQuery({
    ...queryConfigs.realtime,
    // Not dropped after a minute: over a slow line, a waiter would wait for the tables at nearly every order.
    gcTime: Infinity,
    queryKey: tables.withStatus(locationId),
    queryFn: () => getTablesWithStatus(locationId),
    enabled,
    refetchInterval,
  })
  useOnReconnect(() => enabled && query.refetch())
  // Until the tickets are loaded, the status comes from older copies.
  const wasPending = useRef(isPending)
  useEffect(() => {
    if (wasPending.current && !isPending) refreshTables()
    wasPending.current = isPending
  })
  return query
}

export const useCreateTable = () =>
  useWrite({
    write: createTable,
    onDone: (table) => showInLists(tables.lists(), table),
    refresh: [tables.all(), floors.all()],
    success: 'Table created',
    failure: 'Failed to create table',
  })

/** A taken table stays taken, whatever its record says. */
function show(saved: Table) {
  queryClient.setQueryData(tables.detail(saved.id), saved)
  changeRows<Table>(tables.lists(), (row) => {
    if (row.id !== saved.id) return row
    return { ...row, ...saved, ...(row.status === 'occupied' && { status: row.status }) }
  })
}

export const useUpdateTable = () =>
  useWrite({
    write: ({ id, edit }: RecordEdit<typeof updateTable>) => updateTable(id, edit),
    isRepeatable: true,
    onDone: show,
    refresh: [tables.all()],
    success: 'Table updated',
    failure: 'Failed to update table',
  })

export const useUpdateTableStatus = () =>
  useWrite({
    write: ({ id, status }: { id: string; status: ManualTableStatus }) => updateTableStatus(id, status),
    isRepeatable: true,
    onDone: show,
    refresh: [tables.all()],
    failure: 'Failed to update table status',
  })

export const useDeleteTable = () =>
  useWrite({
    write: deleteTable,
    isRepeatable: true,
    onDone: (_, id) => dropFromLists(tables.lists(), id),
    refresh: [tables.all(), floors.all()],
    success: 'Table deleted',
    failure: 'Failed to delete table',
  })
