import { router, useLocalSearchParams } from 'expo-router'
import { useEffect } from 'react'

import { Screen } from '@/components/ui/screen/Screen'
import { PREFETCHED_DETAILS_MS } from '@/hooks/queries/catalog-list'
import { useCategoryDetails } from '@/hooks/queries/useCategories'
import { handleBack } from '@/services/domain/app-functions'
import { useSetSearchQuery } from '@/store/useAppStore'

import { CategoryContents } from './details/CategoryContents'
import { ViewOnlyBadge } from './ViewOnlyBadge'

/** A screen and no sheet: a sheet would lie above the routes that it leads to. */
export function CategoryDetailsScreen() {
  const { categoryId = '', categoryName } = useLocalSearchParams<{
    categoryId?: string
    categoryName?: string
  }>()
  const query = useCategoryDetails(categoryId, true, { staleTime: PREFETCHED_DETAILS_MS })
  const name = query.data?.category?.name ?? categoryName ?? ''
  const setSearchQuery = useSetSearchQuery()
  useEffect(() => () => setSearchQuery(''), [setSearchQuery])

  return (
    <Screen title={name || 'Category Details'} actions={<ViewOnlyBadge />} onClose={handleBack}>
      <CategoryContents
        kind="route"
        query={categoryId ? query : undefined}
        onOpenSubcategory={(subcategory) =>
          router.push({
            pathname: '/(auth)/(modals)/category-details',
            params: { categoryId: subcategory.id, categoryName: subcategory.name },
          })
        }
        onEditItem={({ id }) =>
          router.push({ pathname: '/(auth)/(modals)/edit-item', params: { itemId: id } })
        }
        onAssign={() =>
          router.push({
            pathname: '/(auth)/(modals)/assign-items',
            params: { categoryId, categoryName: name },
          })
        }
      />
    </Screen>
  )
}
