import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { CoveringDetail } from '@/components/ui/screen/MasterDetail'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { Tile } from '@/components/ui/Tile'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { usePrefetchCategoryDetails } from '@/hooks/queries/useCategories'
import { usePreloadedCategories } from '@/hooks/queries/usePreloadedCatalog'
import { useFilters, useSetSearchQuery } from '@/store/useAppStore'
import type { Category } from '@/types/catalog'
import { counted } from '@/utils/counted'

import { CreateCategoryModal } from './CreateCategoryModal'
import { CategoryDetailsModal } from './details/CategoryDetailsModal'
import { ViewOnlyBadge } from './ViewOnlyBadge'

const NONE_YET = {
  iconName: 'folder-outline',
  title: 'No Categories Yet',
  subtitle: 'Create your first category to organize your items and get started.',
} as const

const NO_MATCH = {
  iconName: 'folder-outline',
  title: 'No Categories Found',
  subtitle: 'No categories match your search criteria. Try adjusting your search or create a new category.',
} as const

const textsOf = ({ name, description }: Category) => [name, description]

export function CategoriesTab() {
  const { searchQuery, includeInactive } = useFilters()
  const setSearchQuery = useSetSearchQuery()
  const categories = usePreloadedCategories({ withCounts: true, includeInactive })
  const prefetch = usePrefetchCategoryDetails()
  const may = usePermissionGuard('inventory')
  const [chosen, setChosen] = useState<Category | null>(null)
  const [isCreating, setCreating] = useState(false)

  const list = (
    <Column fill gap={0}>
      <ScreenHeader
        title="Categories"
        actions={
          <>
            <ViewOnlyBadge />
            <Button compact icon="add" label="Create" onPress={() => may('create') && setCreating(true)} />
          </>
        }
      />
      <QueryList
        query={categories}
        keyOf={({ id }) => id}
        search={{
          placeholder: 'Search Categories',
          // What is searched for in the details must not move the list beneath them.
          value: chosen ? '' : searchQuery,
          onChange: setSearchQuery,
          textsOf,
          noMatch: NO_MATCH,
        }}
        empty={searchQuery ? NO_MATCH : NONE_YET}
        failedTitle="Error loading categories"
        retryLabel="Retry"
        renderRow={(category) => <CategoryCard category={category} onView={setChosen} onPressIn={prefetch} />}
      />
      <CreateCategoryModal isVisible={isCreating} onClose={() => setCreating(false)} />
    </Column>
  )
  const details = chosen && <CategoryDetailsModal category={chosen} onClose={() => setChosen(null)} />
  return <CoveringDetail master={list} detail={details} />
}

interface CategoryCardProps {
  category: Category & { itemCount?: number; subcategoryCount?: number }
  onView: (category: Category) => void
  onPressIn: (id: string) => void
}

function CategoryCard({ category, onView, onPressIn }: CategoryCardProps) {
  const { id, name, tile_color, itemCount = 0, subcategoryCount = 0 } = category
  return (
    <SettingRow
      title={name}
      subtitle={subcategoryCount === 1 ? '1 subcategory' : `${subcategoryCount} subcategories`}
      value={counted(itemCount, 'item')}
      leading={<Tile of={{ name, tile_color }} />}
      onPressIn={() => onPressIn(id)}
      onPress={() => onView(category)}
    />
  )
}
