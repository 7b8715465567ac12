import { useState } from 'react'
import { StyleSheet, useWindowDimensions, View } from 'react-native'

import { Chips } from '@/components/ui/Chips'
import { QueryList } from '@/components/ui/list/QueryList'
import { SPACE } from '@/constants/layout'
import { useFloors } from '@/hooks/queries/useFloors'
import { useTablesWithStatus } from '@/hooks/queries/useTables'
import type { Floor, Table } from '@/types/table'

import { Legend } from './board/Legend'
import { TableSheet } from './board/TableSheet'
import { TableTile } from './board/TableTile'
import { tablesOn, UNASSIGNED } from './table-rules'

const ALL = '__all__'
const POLL_MS = 20_000
/** Wide enough for a sum in the millions on a round tile. */
const LEAST_TILE_WIDTH = 144

function listFilters(floors: readonly Floor[], tables: readonly Table[]) {
  const chip = (value: string, label: string) => ({ value, label, count: tablesOn(value, tables).length })
  const unassigned = chip(UNASSIGNED, 'Unassigned')
  return [
    { value: ALL, label: 'All Floors', count: tables.length },
    ...floors.map(({ id, name }) => chip(id, name)),
    ...(unassigned.count > 0 ? [unassigned] : []),
  ]
}

export function FloorPlanBoard({ onManage }: { onManage: () => void }) {
  const { data: floors = [] } = useFloors({ refetchInterval: POLL_MS })
  const query = useTablesWithStatus({ refetchInterval: POLL_MS })
  const [filter, setFilter] = useState(ALL)
  const [selectedId, setSelectedId] = useState<string | null>(null)
  const room = useWindowDimensions().width - 2 * SPACE.lg
  const columns = Math.max(1, Math.floor(room / LEAST_TILE_WIDTH))
  const tables = query.data ?? []
  const hasTables = tables.length > 0
  // The latest row: its guests may order at other registers.
  const selected = tables.find(({ id }) => id === selectedId)

  return (
    <>
      {hasTables && (
        <View style={styles.bar}>
          <Chips choices={listFilters(floors, tables)} value={filter} onChange={setFilter} />
        </View>
      )}
      <QueryList
        key={columns}
        query={query}
        rows={filter === ALL ? tables : tablesOn(filter, tables)}
        keyOf={({ id }) => id}
        look="cards"
        numColumns={columns}
        header={hasTables ? <Legend tables={tables} /> : null}
        renderRow={(table) => <TableTile table={table} onPress={() => setSelectedId(table.id)} />}
        empty={
          hasTables
            ? { iconName: 'funnel-outline', title: 'No tables found on this floor filter.' }
            : {
                iconName: 'grid-outline',
                title: 'No tables yet',
                subtitle: 'Create floors and tables to see your live floor plan here.',
                actionLabel: 'Manage floors & tables',
                onAction: onManage,
              }
        }
      />
      {selected && <TableSheet table={selected} onClose={() => setSelectedId(null)} />}
    </>
  )
}

const styles = StyleSheet.create({ bar: { paddingHorizontal: SPACE.lg, paddingTop: SPACE.md } })
