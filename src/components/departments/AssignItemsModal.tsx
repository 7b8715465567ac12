import { useLocalSearchParams } from 'expo-router'
import { useMemo } from 'react'

import { EmptyState } from '@/components/ui/EmptyState'
import { Screen } from '@/components/ui/screen/Screen'
import { useCategories } from '@/hooks/queries/useCategories'
import { useBulkUpdateItemCategory } from '@/hooks/queries/useCategoryWrites'
import { useItems } from '@/hooks/queries/useItems'
import { handleBack } from '@/services/domain/app-functions'
import { withDescendants } from '@/services/domain/pos-service/category-tree'

import { Assignment } from './assign/Assignment'
import { useItemKind } from './assign/kinds'

interface AssignItemsProps {
  categoryId: string
  categoryName: string
  onClose: () => void
  onItemsAssigned?: () => void
}

/** Puts items into a category. It reads the register's own catalog, so it works offline too. */
export function AssignItemsModal({ isVisible, ...props }: AssignItemsProps & { isVisible: boolean }) {
  return isVisible ? <AssignItems key={props.categoryId} {...props} /> : null
}

export function AssignItemsScreen() {
  const { categoryId, categoryName } = useLocalSearchParams<{ categoryId?: string; categoryName?: string }>()
  if (!categoryId) {
    return (
      <Screen title="Assign items" onClose={handleBack}>
        <EmptyState iconName="help-circle-outline" title="Category not found" />
      </Screen>
    )
  }
  return (
    <AssignItems
      key={categoryId}
      isRoute
      categoryId={categoryId}
      categoryName={categoryName || 'this category'}
      onClose={handleBack}
    />
  )
}

function AssignItems(props: AssignItemsProps & { isRoute?: boolean }) {
  const { categoryId, categoryName, onItemsAssigned, ...frame } = props
  const items = useItems()
  const move = useBulkUpdateItemCategory()
  const kind = useItemKind()
  const categories = useCategories().data
  const candidates = useMemo(() => {
    const byId = new Map(withDescendants(categories ?? []).map((category) => [category.id, category]))
    return items.data
      ?.filter(({ category_id }) => category_id !== categoryId)
      .map((item) => ({ ...item, category: byId.get(item.category_id ?? '') }))
  }, [items.data, categories, categoryId])
  return (
    <Assignment
      {...frame}
      kind={{ ...kind, success: undefined }}
      target={categoryName}
      allAssigned={`All items are already assigned to ${categoryName}`}
      query={items}
      candidates={candidates}
      assign={(itemIds) => move.mutateAsync({ targetCategoryId: categoryId, itemIds })}
      onAssigned={onItemsAssigned}
    />
  )
}
