import { useState } from 'react'

import { ViewOnlyBadge } from '@/components/categories/ViewOnlyBadge'
import { Avatar } from '@/components/ui/Avatar'
import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { CoveringDetail } from '@/components/ui/screen/MasterDetail'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { usePrefetchDepartmentDetails } from '@/hooks/queries/useDepartments'
import { usePreloadedDepartments } from '@/hooks/queries/usePreloadedCatalog'
import { useFilters, useSetSearchQuery } from '@/store/useAppStore'
import type { Department } from '@/types/catalog'
import { counted } from '@/utils/counted'

import { DepartmentDetailsModal } from './details/DepartmentDetailsModal'
import { CreateDepartmentModal } from './form/CreateDepartmentModal'

const NONE_YET = {
  iconName: 'business-outline',
  title: 'No Departments Yet',
  subtitle: 'Create your first department to organize your operations (kitchen, bar, pastry, etc.).',
} as const

const NO_MATCH = {
  iconName: 'business-outline',
  title: 'No Departments Found',
  subtitle:
    'No departments match your search criteria. Try adjusting your search or create a new department.',
} as const

const textsOf = ({ name, description }: Department) => [name, description]

export function DepartmentsTab() {
  const { searchQuery, includeInactive } = useFilters()
  const setSearchQuery = useSetSearchQuery()
  const departments = usePreloadedDepartments({ withCounts: true, includeInactive })
  const prefetch = usePrefetchDepartmentDetails()
  const may = usePermissionGuard('inventory')
  const [chosen, setChosen] = useState<Department | null>(null)
  const [isCreating, setCreating] = useState(false)

  const list = (
    <Column fill gap={0}>
      <ScreenHeader
        title="Departments"
        actions={
          <>
            <ViewOnlyBadge />
            <Button compact icon="add" label="Create" onPress={() => may('create') && setCreating(true)} />
          </>
        }
      />
      <QueryList
        query={departments}
        keyOf={({ id }) => id}
        search={{
          placeholder: 'Search Departments',
          // What is searched for in the details must not move the list beneath them.
          value: chosen ? '' : searchQuery,
          onChange: setSearchQuery,
          textsOf,
          noMatch: NO_MATCH,
        }}
        empty={searchQuery ? NO_MATCH : NONE_YET}
        failedTitle="Error loading departments"
        retryLabel="Retry"
        renderRow={(item) => <DepartmentCard item={item} onView={setChosen} onPressIn={prefetch} />}
      />
      {isCreating && <CreateDepartmentModal onClose={() => setCreating(false)} />}
    </Column>
  )
  const details = chosen && <DepartmentDetailsModal department={chosen} onClose={() => setChosen(null)} />
  return <CoveringDetail master={list} detail={details} />
}

interface DepartmentCardProps {
  item: Department
  onView: (department: Department) => void
  onPressIn: (id: string) => void
}

function DepartmentCard({ item, onView, onPressIn }: DepartmentCardProps) {
  const { id, name, tile_color, itemCount = 0, teamMemberCount = 0 } = item
  return (
    <SettingRow
      title={name}
      subtitle={`${counted(itemCount, 'item')} • ${counted(teamMemberCount, 'team member')}`}
      leading={<Avatar square name={name} icon="business" color={tile_color || null} />}
      onPressIn={() => onPressIn(id)}
      onPress={() => onView(item)}
    />
  )
}
